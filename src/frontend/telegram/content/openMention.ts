import { openChat, whileUserStays } from '../../foundation/routes';
import { invokeOrThrow } from '../data';

/**
 * Opens the target of a username, unless the user has gone on to something else meanwhile: a person through the
 * callback, a group or channel as a chat.
 */
export async function openMention(username: string, onPerson: (userId: number) => void): Promise<void> {
  const stays = whileUserStays();
  // Any word can follow an "@", so the username may not exist.
  const chat = await invokeOrThrow('searchPublicChat', { username }).catch(() => null);
  if (!chat || !stays()) return;
  if (chat.type._ === 'chatTypePrivate') onPerson(chat.type.user_id);
  else openChat(chat.id, stays);
}
