import type { ChatListCursor, ChatListKey, ChatListPage } from '../../../shared/telegram-records';
import { chatListPageSize, chatProjectionClient } from '../../foundation/clients';

/** All pinned chats of a list in their order, including those that the current view hides. */
export async function readPinnedChatIds(listKey: ChatListKey): Promise<number[]> {
  const ids: number[] = [];
  let cursor: ChatListCursor | null = null;
  do {
    const request = { listKey, cursor, limit: chatListPageSize };
    const page: ChatListPage = await chatProjectionClient.listChats(request);
    for (const { chatId, positions } of page.items)
      if (positions.some((position) => position.listKey === listKey && position.isPinned))
        ids.push(Number(chatId));
    cursor = page.nextCursor;
  } while (cursor?.isPinned);
  return ids;
}
