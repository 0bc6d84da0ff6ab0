import { type MessageWithContent, messageTextOrCaption } from './messageText';

/**
 * The history of an upgraded group combines two chats, whose message ids may collide and can't be compared.
 */
interface Identified {
  id: number;
  chat_id?: number;
  date?: number;
}

const keyOf = ({ chat_id, id }: Identified) => `${chat_id}:${id}`;

export function sortMessagesById<Message extends Identified>(messages: readonly Message[]): Message[] {
  return messages.toSorted((first, second) =>
    first.chat_id === second.chat_id ? first.id - second.id : (first.date ?? 0) - (second.date ?? 0),
  );
}

/** The texts of the messages, oldest first, separated by an empty line. */
export function selectedMessagesText(messages: readonly (Identified & MessageWithContent)[]): string {
  return sortMessagesById(messages).map(messageTextOrCaption).filter(Boolean).join('\n\n');
}

/** Deselects a group that is fully selected; otherwise selects all of it. */
export function toggleMessagesInSelection<Message extends Identified>(
  selected: Message[],
  group: readonly Message[],
): Message[] {
  if (group.length === 0) return selected;
  const selectedIds = new Set(selected.map(keyOf));
  const missing = group.filter((message) => !selectedIds.has(keyOf(message)));
  if (missing.length > 0) return [...selected, ...missing];
  const groupIds = new Set(group.map(keyOf));
  return selected.filter((message) => !groupIds.has(keyOf(message)));
}
