import { isRecord } from '../../shared/records';
import type { ChatListKey } from '../../shared/telegram-records';
import { typeName } from './td';

export type ChatListKind = 'main' | 'archive' | 'folder';

/** A Telegram chat list, parsed; only a folder's list has a folder id. */
export interface ParsedChatList {
  listKind: ChatListKind;
  folderId: number | null;
}

/** A chat list as the tables name it. */
export interface StoredChatList {
  listKind: ChatListKind;
  folderId: number;
}

/** The `folder_id` of the main list and the archive. */
const NO_FOLDER = -1;

/** Null for anything that is no chat list, or a folder's list without its folder. */
export function parseChatList(list: unknown): ParsedChatList | null {
  switch (typeName(list)) {
    case 'chatListMain':
      return { listKind: 'main', folderId: null };
    case 'chatListArchive':
      return { listKind: 'archive', folderId: null };
    case 'chatListFolder': {
      const folderId = isRecord(list)
        ? (list.chat_folder_id ?? list.chatFolderId ?? list.chatFolderID)
        : null;
      return typeof folderId === 'number' && Number.isFinite(folderId)
        ? { listKind: 'folder', folderId }
        : null;
    }
    default:
      return null;
  }
}

export function storedFolderId(list: ParsedChatList): number {
  return list.folderId ?? NO_FOLDER;
}

export function chatListKeyOf(list: unknown): ChatListKey | null {
  const parsed = parseChatList(list);
  return parsed && formatChatListKey(parsed.listKind, parsed.folderId);
}

/** The Telegram object of a key; an unknown key names the main list. */
export function chatListObject(
  key: string,
): { _: 'chatListMain' | 'chatListArchive' } | { _: 'chatListFolder'; chat_folder_id: number } {
  const { listKind, folderId } = parseChatListKey(key);
  if (listKind === 'folder') return { _: 'chatListFolder', chat_folder_id: folderId };
  return { _: listKind === 'archive' ? 'chatListArchive' : 'chatListMain' };
}

/** The stored list of a key; an unknown key names the main list, a folder without a number folder 0. */
export function parseChatListKey(key: unknown): StoredChatList {
  if (key === 'archive') return { listKind: 'archive', folderId: NO_FOLDER };
  if (typeof key !== 'string' || !key.startsWith('folder:')) return { listKind: 'main', folderId: NO_FOLDER };
  const folderId = Number(key.slice('folder:'.length));
  return { listKind: 'folder', folderId: Number.isFinite(folderId) ? folderId : 0 };
}

export function formatChatListKey(listKind: ChatListKind, folderId: number | null): ChatListKey {
  return listKind === 'folder' ? `folder:${folderId ?? 0}` : listKind;
}
