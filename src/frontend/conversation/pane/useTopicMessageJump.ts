import { useCallback, useEffect, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { messageForumTopicId } from '../../telegram/data';
import type { Forum } from '../topics';

/** Returns a function that opens a message's topic and scrolls to the message. */
export function useTopicMessageJump(
  { selectedThreadId, selectTopic }: Forum,
  jumpToMessage: (message: Td.message) => Promise<void>,
): (message: Td.message) => void {
  const awaited = useRef<Td.message | null>(null);

  // At this point, the history is that of the newly selected topic.
  useEffect(() => {
    const message = awaited.current;
    awaited.current = null;
    if (message && messageForumTopicId(message) === selectedThreadId) void jumpToMessage(message);
  }, [selectedThreadId, jumpToMessage]);

  return useCallback(
    (message) => {
      const threadId = messageForumTopicId(message);
      if (!threadId) return;
      awaited.current = message;
      selectTopic(threadId);
    },
    [selectTopic],
  );
}
