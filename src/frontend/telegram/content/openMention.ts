import { openChat } from '../../foundation/routes';
import { invokeOrThrow } from '../data';

/** Opens what a username stands for: a person through the callback, a group or channel as a chat. */
export async function openMention(username: string, onPerson: (userId: number) => void): Promise<void> {
  // Anybody can type an "@", so the name may be nobody's.
  const chat = await invokeOrThrow('searchPublicChat', { username }).catch(() => null);
  if (chat?.type._ === 'chatTypePrivate') onPerson(chat.type.user_id);
  else if (chat) openChat(chat.id);
}
