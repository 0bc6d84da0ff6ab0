import { useCallback, useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { messageForumTopicId } from '../../telegram/data';

interface TopicMessageJumpInput {
  chatId: number;
  selectedThreadId: number | null;
  isHistoryLoading: boolean;
  onSelectTopic(threadId: number): void;
  onJumpToMessage(message: Td.message): void;
}

interface PendingJump {
  chatId: number;
  threadId: number;
  message: Td.message;
  /** One pass has gone by, so the loading flag is that of the new topic. */
  armed: boolean;
}

/** Returns a function that opens a message's topic and goes to the message once that history has loaded. */
export function useTopicMessageJump(input: TopicMessageJumpInput): (message: Td.message) => void {
  const { chatId, selectedThreadId, isHistoryLoading, onSelectTopic, onJumpToMessage } = input;
  const [pending, setPending] = useState<PendingJump | null>(null);

  useEffect(() => {
    if (!pending) return;
    if (pending.chatId !== chatId || pending.threadId !== selectedThreadId) setPending(null);
    else if (!pending.armed) setPending({ ...pending, armed: true });
    else if (!isHistoryLoading) {
      setPending(null);
      onJumpToMessage(pending.message);
    }
  }, [pending, chatId, selectedThreadId, isHistoryLoading, onJumpToMessage]);

  return useCallback(
    (message) => {
      const threadId = messageForumTopicId(message);
      if (!threadId) return;
      setPending({ chatId, threadId, message, armed: false });
      onSelectTopic(threadId);
    },
    [chatId, onSelectTopic],
  );
}
