// What a row's menu asks of Telegram. The list itself changes only when the mirror does.
import type * as Td from 'tdlib-types';
import type { ChatSummary } from '../../../shared/telegram-records';
import { invokeOrThrow, isStoredBot } from '../../telegram/data';

export async function moveChatToArchive(chatId: number, toArchive: boolean): Promise<void> {
  await invokeOrThrow('addChatToList', {
    chat_id: chatId,
    chat_list: { _: toArchive ? 'chatListArchive' : 'chatListMain' },
  });
}

export function countPinnedMainChats(summariesById: Record<string, ChatSummary>): number {
  return Object.values(summariesById).filter(({ positions }) =>
    positions.some(({ listKey, isPinned }) => listKey === 'main' && isPinned === 1),
  ).length;
}

export const setMarkedAsUnread = (chatId: number, isMarked: boolean) =>
  invokeOrThrow('toggleChatIsMarkedAsUnread', { chat_id: chatId, is_marked_as_unread: isMarked });

export async function markChatRead({
  id,
  is_marked_as_unread,
  unread_count,
  last_message,
}: Td.chat): Promise<void> {
  if (is_marked_as_unread) await setMarkedAsUnread(id, false);
  if (unread_count > 0 && last_message)
    await invokeOrThrow('viewMessages', { chat_id: id, message_ids: [last_message.id], force_read: true });
}

export async function isChatWithBot({ type }: Td.chat): Promise<boolean> {
  return type._ === 'chatTypePrivate' && isStoredBot(type.user_id);
}
