/*
 * Reads a chat's place in a given list from its `positions`. Sorting, pins and membership share
 * one comparison of lists, and all but `isInList` fall back to the main list.
 */
import type * as Td from 'tdlib-types';

export const MAIN_LIST: Td.ChatList = { _: 'chatListMain' };

const folderIdOf = (list: Td.ChatList) => (list._ === 'chatListFolder' ? list.chat_folder_id : null);
/**
 * Folders share one type, so their ids must match too; for other lists both ids are `null`.
 */
const isSameList = (a: Td.ChatList, b: Td.ChatList) => a._ === b._ && folderIdOf(a) === folderIdOf(b);
const positionIn = (chat: Td.chat, list: Td.ChatList) =>
  chat.positions.find((position) => isSameList(position.list, list));

/** Orders have 64 bits, too many for a number; 0 means that the chat is not in the list. */
function chatListOrder(chat: Td.chat, list = MAIN_LIST): bigint {
  return BigInt(positionIn(chat, list)?.order || 0);
}

/**
 * Subtracts before converting to a number, so neighbouring large orders still differ by 1. Ties go
 * to the newer last message, then the higher id.
 */
function compareChatsByListPosition(a: Td.chat, b: Td.chat, list = MAIN_LIST): number {
  return (
    Number(chatListOrder(b, list) - chatListOrder(a, list)) ||
    (b.last_message?.date ?? 0) - (a.last_message?.date ?? 0) ||
    b.id - a.id
  );
}

export function sortChatsByListPosition(chats: readonly Td.chat[], list = MAIN_LIST): Td.chat[] {
  return chats
    .filter((chat) => chatListOrder(chat, list) !== 0n)
    .sort((a, b) => compareChatsByListPosition(a, b, list));
}

/** Each list has its own pins. */
export function isPinnedInList(chat: Td.chat, list = MAIN_LIST): boolean {
  return positionIn(chat, list)?.is_pinned ?? false;
}

export function isInList(chat: Td.chat, list: Td.ChatList): boolean {
  return chat.chat_lists.some((held) => isSameList(held, list)) || positionIn(chat, list) !== undefined;
}
