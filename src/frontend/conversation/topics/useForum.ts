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
  /** The selected topic was deleted. It stays selected with what was written in it, until the user leaves it. */
  isTopicDeleted: boolean;
  /** The topic that was selected when the group's topics were turned off; null while they are on. */
  endedThreadId: number | null;
  selectTopic(threadId: number | null): void;
  /** Shows the "All" view if this topic is still selected. */
  leaveTopic(threadId: number): void;
}

interface Choice {
  chatId: number;
  threadId: number | null;
  /** Whether the topic has been among the forum's topics since it was selected. */
  wasListed: boolean;
}

const NO_TOPIC = { threadId: null, wasListed: false };

export function useForum(chatId: number): Forum {
  const supergroup = useSupergroupOfChat(chatId);
  const isForum = supergroup?.is_forum === true;
  const { topics } = useForumTopics(chatId, isForum);

  const [choice, setChoice] = useState<Choice>({ chatId, ...NO_TOPIC });
  if (choice.chatId !== chatId) setChoice({ chatId, ...NO_TOPIC });
  const selectTopic = useCallback(
    (threadId: number | null) => setChoice({ chatId, threadId, wasListed: false }),
    [chatId],
  );
  const leaveTopic = useCallback(
    (threadId: number) => setChoice((last) => (last.threadId === threadId ? { ...last, ...NO_TOPIC } : last)),
    [],
  );
  const chosenThreadId = isForum && choice.chatId === chatId ? choice.threadId : null;
  const selectedTopic = topics.find((topic) => topicThreadId(topic) === chosenThreadId) ?? null;
  if (selectedTopic && !choice.wasListed) setChoice({ ...choice, wasListed: true });
  const hasEnded = supergroup?.is_forum === false && choice.chatId === chatId && choice.wasListed;
  const endedThreadId = hasEnded ? choice.threadId : null;

  return useMemo(() => {
    // Every forum has topics, so an empty list is still loading.
    const isMissing = topics.length > 0 && chosenThreadId !== null && selectedTopic === null;
    const isTopicDeleted = isMissing && choice.wasListed;
    return {
      chatId,
      isForum,
      hasForumTabs: supergroup?.has_forum_tabs ?? true,
      ownStatus: supergroup?.status ?? null,
      topics,
      selectedThreadId: isMissing && !isTopicDeleted ? null : chosenThreadId,
      selectedTopic,
      isTopicDeleted,
      endedThreadId,
      selectTopic,
      leaveTopic,
    };
  }, [
    chatId,
    isForum,
    supergroup,
    topics,
    chosenThreadId,
    selectedTopic,
    choice.wasListed,
    endedThreadId,
    selectTopic,
    leaveTopic,
  ]);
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
