import { type MessageWithContent, messageTextOrCaption } from './messageText';

interface Identified {
  id: number;
}

export function sortMessagesById<Message extends Identified>(messages: readonly Message[]): Message[] {
  return messages.toSorted((first, second) => first.id - second.id);
}

/** The words of the messages, oldest first, with an empty line between them. */
export function selectedMessagesText(messages: readonly (Identified & MessageWithContent)[]): string {
  return sortMessagesById(messages).map(messageTextOrCaption).filter(Boolean).join('\n\n');
}

/** Removes a group that is wholly selected, and completes any other. */
export function toggleMessagesInSelection<Message extends Identified>(
  selected: Message[],
  group: readonly Message[],
): Message[] {
  if (group.length === 0) return selected;
  const selectedIds = new Set(selected.map(({ id }) => id));
  const missing = group.filter(({ id }) => !selectedIds.has(id));
  if (missing.length > 0) return [...selected, ...missing];
  const groupIds = new Set(group.map(({ id }) => id));
  return selected.filter(({ id }) => !groupIds.has(id));
}
