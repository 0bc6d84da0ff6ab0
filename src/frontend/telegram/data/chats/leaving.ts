// Leaving and deleting a group or channel, as the chat list, the header and the group's information all do it.
import type * as Td from 'tdlib-types';
import {
  deleteChatHistoryWithOptions,
  invokeDeleteChat,
  invokeGetMe,
  invokeLeaveChat,
} from '../calls/chatRequests';
import { lookupAllMembers } from '../calls/lookups';

/** Those who could take the chat over: Telegram accepts neither bots nor deleted accounts. */
export async function readPossibleOwners(chat: Pick<Td.chat, 'id'>): Promise<Td.user[]> {
  const [me, members] = await Promise.all([invokeGetMe(), lookupAllMembers(chat)]);
  return members.filter((member) => member?.type._ === 'userTypeRegular' && member.id !== me.id);
}

/** The group is gone for the user by now; a failure only leaves a row in the chat list. */
async function dropFromChatList(chatId: number, revoke: boolean): Promise<void> {
  await deleteChatHistoryWithOptions(chatId, { remove_from_chat_list: true, revoke }).catch(() => {});
}

export async function leaveGroup(chatId: number): Promise<void> {
  await invokeLeaveChat(chatId);
  await dropFromChatList(chatId, false);
}

/** The history goes last: erased first, a refusal would leave a living group without its past. */
export async function deleteGroup(chatId: number): Promise<void> {
  await invokeDeleteChat(chatId);
  await dropFromChatList(chatId, true);
}
