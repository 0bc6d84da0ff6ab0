// The requests of a row's menu. The list changes only when the local mirror does.
import type * as Td from 'tdlib-types';
import { showOutcome } from '../../foundation/ui';
import { invokeOrThrow, markTopicsRead } from '../../telegram/data';
import { isForum } from './chatTraits';

/**
 * Unarchiving is also an addition, to the main list; no separate removal is sent.
 */
export async function moveChatToArchive(chatId: number, toArchive: boolean): Promise<void> {
  await invokeOrThrow('addChatToList', {
    chat_id: chatId,
    chat_list: { _: toArchive ? 'chatListArchive' : 'chatListMain' },
  });
  showOutcome();
}

export const setMarkedAsUnread = (chatId: number, isMarked: boolean) =>
  invokeOrThrow('toggleChatIsMarkedAsUnread', { chat_id: chatId, is_marked_as_unread: isMarked });

/**
 * The manual mark and the message count are cleared by separate requests. A marked chat with a
 * count of 0 needs only the first. If that one fails, the second is not sent. Outside forums,
 * viewing the newest message is enough.
 */
export async function markChatRead(chat: Td.chat): Promise<void> {
  const { id, is_marked_as_unread, unread_count, last_message } = chat;
  if (is_marked_as_unread) await setMarkedAsUnread(id, false);
  if (unread_count === 0) return;
  if (isForum(chat)) await markTopicsRead(id);
  else if (last_message)
    await invokeOrThrow('viewMessages', { chat_id: id, message_ids: [last_message.id], force_read: true });
}
