import { useCallback, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { onProjectionChange, parseRawJson, useForumTopics } from '../../telegram/data';
import { topicThreadId } from './topicRules';

/** The topics of the open chat and the user's choice among them. Empty for a chat that is no forum. */
export interface Forum {
  chatId: number;
  isForum: boolean;
  /** The topics are tabs above the messages, not a list beside them. */
  hasForumTabs: boolean;
  /** The user's own standing in the group; null until it is known. */
  ownStatus: Td.ChatMemberStatus | null;
  topics: readonly ForumTopicRow[];
  /** Null for the "All" view. */
  selectedThreadId: number | null;
  selectedTopic: ForumTopicRow | null;
  selectTopic(threadId: number | null): void;
  /** Returns to the "All" view if that topic is the open one. */
  leaveTopic(threadId: number): void;
}

export function useForum(chatId: number): Forum {
  const supergroup = useSupergroupOfChat(chatId);
  const isForum = supergroup?.is_forum === true;
  const { topics } = useForumTopics(chatId, isForum);

  const [choice, setChoice] = useState({ chatId, threadId: null as number | null });
  if (choice.chatId !== chatId) setChoice({ chatId, threadId: null });
  const selectedThreadId = isForum && choice.chatId === chatId ? choice.threadId : null;

  const selectTopic = useCallback((threadId: number | null) => setChoice({ chatId, threadId }), [chatId]);
  const leaveTopic = useCallback(
    (threadId: number) =>
      setChoice((last) =>
        last.chatId === chatId && last.threadId === threadId ? { chatId, threadId: null } : last,
      ),
    [chatId],
  );

  return useMemo(
    () => ({
      chatId,
      isForum,
      hasForumTabs: supergroup ? Boolean(supergroup.has_forum_tabs) : true,
      ownStatus: supergroup?.status ?? null,
      topics,
      selectedThreadId,
      selectedTopic: topics.find((topic) => topicThreadId(topic) === selectedThreadId) ?? null,
      selectTopic,
      leaveTopic,
    }),
    [chatId, isForum, supergroup, topics, selectedThreadId, selectTopic, leaveTopic],
  );
}

/** Null for any other kind of chat, and until it has been read. */
function useSupergroupOfChat(chatId: number): Td.supergroup | null {
  const { value: supergroupId } = useFollow(chatId, {
    subscribe: ({ refresh }) => onProjectionChange({ chatsChanged: chatId }, refresh),
    async read() {
      const [summary] = (await chatProjectionClient.getChatSummaries({ chatIds: [String(chatId)] })).items;
      return summary?.chatType === 'chatTypeSupergroup' ? summary.chatTypeMeta?.supergroupId : undefined;
    },
  });
  // Followed as text, so that an unchanged record redraws nothing.
  const { value: rawJson } = useFollow(supergroupId, {
    subscribe: ({ refresh }) => onProjectionChange({ supergroupsChanged: String(supergroupId) }, refresh),
    read: async () =>
      (await chatProjectionClient.getSupergroup({ supergroupId: String(supergroupId) }))?.rawJson,
  });
  return useMemo(() => parseRawJson<Td.supergroup>(rawJson), [rawJson]);
}
