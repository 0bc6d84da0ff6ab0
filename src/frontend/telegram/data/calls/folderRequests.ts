// Requests about folders and chat lists. Each throws when it is refused.
import type * as Td from 'tdlib-types';
import { invokeOrThrow, throwIfRefused, workflow } from './invoke';
import type { ChatRef } from './lookups';

/**
 * Drops the workflow's result, so callers can't learn from the `ok` whether the chat was in the
 * folder already. A failure arrives as a `WorkflowError`.
 */
export async function includeChatInFolder(chatId: number, folderId: number): Promise<Td.ok> {
  await workflow('folderMembership', { folderId, chatId, included: true });
  return { _: 'ok' };
}

/** Returns whether the folder had to be changed. */
export async function excludeChatFromFolder(folderId: number, chat: ChatRef): Promise<boolean> {
  // `changed` may be missing, which is taken as no change.
  const { changed } = await workflow('folderMembership', { folderId, chatId: chat.id, included: false });
  return changed ?? false;
}

/**
 * By default no chat is left. If a step fails, those completed before it are not undone.
 */
export async function deleteChatFolder(folderId: number, leaveChatIds: number[] = []): Promise<Td.ok> {
  await workflow('deleteFolder', { folderId, leaveChatIds });
  return { _: 'ok' };
}

export const invokeGetChatFolder = (folderId: number) =>
  invokeOrThrow('getChatFolder', { chat_folder_id: folderId });

/**
 * Sends a complete folder, so start from the present one to keep its other settings.
 */
export const invokeEditChatFolder = (folderId: number, folder: Td.chatFolder$Input) =>
  invokeOrThrow('editChatFolder', { chat_folder_id: folderId, folder });

export const invokeCreateChatFolder = (folder: Td.chatFolder$Input) =>
  invokeOrThrow('createChatFolder', { folder });

/**
 * A chat is pinned per list: pinning it in a folder doesn't pin it in the main list.
 */
export const invokeToggleChatIsPinned = (chatList: Td.ChatList$Input, chatId: number, isPinned: boolean) =>
  invokeOrThrow('toggleChatIsPinned', { chat_list: chatList, chat_id: chatId, is_pinned: isPinned });

/**
 * The order of `chatIds` becomes the order of the pinned chats.
 */
export async function setPinnedChatsOfList(chatList: Td.ChatList$Input, chatIds: number[]) {
  return throwIfRefused(
    'setPinnedChats',
    await window.zulvo.chats.actions.setPinnedChats({ chatList, chatIds }),
  );
}

export async function markChatListRead({ chatList }: { chatList: Td.ChatList$Input }) {
  return throwIfRefused('readChatList', await window.zulvo.chats.actions.readChatList({ chatList }));
}
