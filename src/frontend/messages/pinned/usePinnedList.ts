import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import {
  fetchPinnedMessages,
  type Messages,
  messageForumTopicId,
  onTelegramUpdate,
  TelegramRefusal,
} from '../../telegram/data';
import { applyUpdate } from '../history';

async function loadPinnedMessages(chatId: number): Promise<Messages> {
  try {
    return await fetchPinnedMessages(chatId);
  } catch (error) {
    // A refusal is expected, for instance for a group that the user has not joined.
    if (!(error instanceof TelegramRefusal)) logFailure('Failed to load the pinned messages:', error);
    return [];
  }
}

/**
 * The pinned messages of a chat or of one of its topics, newest first; reloaded only when the pins change.
 */
export function usePinnedList(chatId: number, topicId?: number | null) {
  const { value = [], loading } = useFollow<Messages>(chatId || null, {
    read: () => loadPinnedMessages(chatId),
    subscribe: ({ refresh, patch }) =>
      onTelegramUpdate(
        ['updateMessageIsPinned', 'updateMessageContent', 'updateDeleteMessages'],
        { chatId },
        (update) =>
          update._ === 'updateMessageIsPinned'
            ? refresh()
            : patch((pins) => applyUpdate(pins, update, false)),
      ),
  });
  const isInTopic = (message: Td.message) => !topicId || messageForumTopicId(message) === topicId;
  return { pinned: value.filter(isInTopic), loading };
}
