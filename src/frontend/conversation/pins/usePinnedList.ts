import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { fetchPinnedMessages, onTelegramUpdate, TelegramRefusal } from '../../telegram/data';

/** A chat's pinned messages, newest first; read again only when the chat or its pins change. */
export function usePinnedList(chatId: number): Td.message[] {
  const { value = [] } = useFollow<Td.message[]>(chatId || null, {
    read: () => loadPinnedMessages(chatId),
    subscribe: ({ refresh, patch }) =>
      onTelegramUpdate(
        ['updateMessageIsPinned', 'updateMessageContent', 'updateDeleteMessages'],
        { chatId },
        (update) => {
          if (update._ === 'updateMessageIsPinned') refresh();
          else if (update._ === 'updateMessageContent') {
            const { message_id: id, new_content: content } = update;
            patch((pins) => pins.map((pin) => (pin.id === id ? { ...pin, content } : pin)));
          } else if (update.is_permanent) {
            patch((pins) => pins.filter((pin) => !update.message_ids.includes(pin.id)));
          }
        },
      ),
  });
  return value;
}

async function loadPinnedMessages(chatId: number): Promise<Td.message[]> {
  try {
    return await fetchPinnedMessages(chatId);
  } catch (error) {
    // A refusal is ordinary here, as for a group that the user has not joined.
    if (!(error instanceof TelegramRefusal)) logFailure('PinBar: loadPinnedMessages failed', error);
    return [];
  }
}
