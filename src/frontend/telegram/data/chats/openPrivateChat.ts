import { openChat, whileChatOpens } from '../../../foundation/routes';
import { invokeCreatePrivateChat } from '../calls/chatRequests';

/**
 * Takes the user to the chat with a person, unless they have gone on to something else meanwhile. Returns whether
 * it did; throws when Telegram refuses.
 */
export async function openPrivateChat(userId: number): Promise<boolean> {
  const request = invokeCreatePrivateChat(userId);
  const stays = whileChatOpens(request);
  const chat = await request;
  return openChat(chat.id, stays);
}
