import { useCallback, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { onProjectionChange, parseRawJson, useForumTopics } from '../../telegram/data';
import { topicThreadId } from './topicRules';

/** The topics of the open chat, and the selected one. Empty if the chat is not a forum. */
export interface Forum {
  chatId: number;
  isForum: boolean;
  /** Whether the topics are tabs above the messages instead of a list beside them. */
  hasForumTabs: boolean;
  /** The user's membership in the group; null until it is known. */
  ownStatus: Td.ChatMemberStatus | null;
  topics: readonly ForumTopicRow[];
  /** Null for the "All" view. */
  selectedThreadId: number | null;
  selectedTopic: ForumTopicRow | null;
  selectTopic(threadId: number | null): void;
}

export function useForum(chatId: number): Forum {
  const supergroup = useSupergroupOfChat(chatId);
  const isForum = supergroup?.is_forum === true;
  const { topics } = useForumTopics(chatId, isForum);

  const [choice, setChoice] = useState({ chatId, threadId: null as number | null });
  if (choice.chatId !== chatId) setChoice({ chatId, threadId: null });
  const selectTopic = useCallback((threadId: number | null) => setChoice({ chatId, threadId }), [chatId]);
  const chosenThreadId = isForum && choice.chatId === chatId ? choice.threadId : null;

  return useMemo(() => {
    const selectedTopic = topics.find((topic) => topicThreadId(topic) === chosenThreadId) ?? null;
    // Every forum has topics, so an empty list is still loading. "All" replaces a deleted topic.
    const isGone = topics.length > 0 && selectedTopic === null;
    return {
      chatId,
      isForum,
      hasForumTabs: supergroup?.has_forum_tabs ?? true,
      ownStatus: supergroup?.status ?? null,
      topics,
      selectedThreadId: isGone ? null : chosenThreadId,
      selectedTopic,
      selectTopic,
    };
  }, [chatId, isForum, supergroup, topics, chosenThreadId, selectTopic]);
}

type ForumFacts = Pick<Td.supergroup, 'is_forum' | 'has_forum_tabs' | 'status'>;

/** Null for any other type of chat, and while loading. */
function useSupergroupOfChat(chatId: number): ForumFacts | null {
  const { value: supergroupId } = useFollow(chatId, {
    subscribe: ({ refresh }) => onProjectionChange({ chatsChanged: chatId }, refresh),
    async read() {
      const [summary] = (await chatProjectionClient.getChatSummaries({ chatIds: [String(chatId)] })).items;
      return summary?.chatType === 'chatTypeSupergroup' ? summary.chatTypeMeta?.supergroupId : undefined;
    },
  });
  // Compared as text, so that a record without relevant changes causes no re-render.
  const { value: facts } = useFollow(supergroupId, {
    subscribe: ({ refresh }) => onProjectionChange({ supergroupsChanged: String(supergroupId) }, refresh),
    async read() {
      const row = await chatProjectionClient.getSupergroup({ supergroupId: String(supergroupId) });
      const supergroup = parseRawJson<Td.supergroup>(row?.rawJson);
      if (!supergroup) return null;
      const { is_forum, has_forum_tabs = false, status } = supergroup;
      return JSON.stringify({ is_forum, has_forum_tabs, status } satisfies ForumFacts);
    },
  });
  return useMemo(() => (facts ? JSON.parse(facts) : null), [facts]);
}
