import { openChat } from '../../foundation/routes';
import { invokeOrThrow } from '../data';

/** Opens the target of a username: a person through the callback, a group or channel as a chat. */
export async function openMention(username: string, onPerson: (userId: number) => void): Promise<void> {
  // Any word can follow an "@", so the username may not exist.
  const chat = await invokeOrThrow('searchPublicChat', { username }).catch(() => null);
  if (chat?.type._ === 'chatTypePrivate') onPerson(chat.type.user_id);
  else if (chat) openChat(chat.id);
}
