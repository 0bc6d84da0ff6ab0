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
    // Every forum has a topic, so without any they are not known yet. A topic that is gone leaves the "All" view.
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

/** Null for any other kind of chat, and until it has been read. */
function useSupergroupOfChat(chatId: number): ForumFacts | null {
  const { value: supergroupId } = useFollow(chatId, {
    subscribe: ({ refresh }) => onProjectionChange({ chatsChanged: chatId }, refresh),
    async read() {
      const [summary] = (await chatProjectionClient.getChatSummaries({ chatIds: [String(chatId)] })).items;
      return summary?.chatType === 'chatTypeSupergroup' ? summary.chatTypeMeta?.supergroupId : undefined;
    },
  });
  // Followed as text, so that a record in which nothing of this has changed redraws nothing.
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
