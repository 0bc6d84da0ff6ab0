import { deleteChatHistoryWithOptions, invokeDeleteChat, invokeLeaveChat } from '../../telegram/data';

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
