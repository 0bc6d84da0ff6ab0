// Leaving and deleting groups and channels, shared by the chat list, the header and the group's information.
import type * as Td from 'tdlib-types';
import {
  deleteChatHistoryWithOptions,
  invokeDeleteChat,
  invokeGetMe,
  invokeLeaveChat,
} from '../calls/chatRequests';
import { lookupAllMembers } from '../calls/lookups';

/** Members who could become the owner: Telegram accepts neither bots nor deleted accounts. */
export async function readPossibleOwners(chat: Pick<Td.chat, 'id'>): Promise<Td.user[]> {
  const [me, members] = await Promise.all([invokeGetMe(), lookupAllMembers(chat)]);
  return members.filter((member) => member?.type._ === 'userTypeRegular' && member.id !== me.id);
}

/** The user has already left by now; a failure only leaves a row in the chat list. */
async function dropFromChatList(chatId: number, revoke: boolean): Promise<void> {
  await deleteChatHistoryWithOptions(chatId, { remove_from_chat_list: true, revoke }).catch(() => {});
}

export async function leaveGroup(chatId: number): Promise<void> {
  await invokeLeaveChat(chatId);
  await dropFromChatList(chatId, false);
}

/** The history is deleted last: otherwise a refusal would leave an existing group without its history. */
export async function deleteGroup(chatId: number): Promise<void> {
  await invokeDeleteChat(chatId);
  await dropFromChatList(chatId, true);
}
