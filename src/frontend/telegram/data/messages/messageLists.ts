// Lists of messages in Telegram's form: newest first, and a slot may be empty. No function changes its arguments.
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../../shared/error-text';

export type MessageSlot = Td.message | null;
export type MessageRef = Pick<Td.message, 'chat_id' | 'id'>;

/** Message ids are unique within a chat only, and a migrated history holds two chats. */
export function messageKey(message: MessageRef | null | undefined): string {
  return message ? `${message.chat_id}:${message.id}` : 'null';
}

export function messagesObject(list: MessageSlot[]): Td.messages {
  return { _: 'messages', messages: list, total_count: list.length };
}

/** Adds those of the list that are not present yet, behind the present ones or in front of them. */
export function appendUniqueMessages(held: Td.messages, list: readonly MessageSlot[], atFront = false) {
  const keys = new Set(held.messages.map(messageKey));
  const added = list.filter((message) => !keys.has(messageKey(message)) && keys.add(messageKey(message)));
  const messages = atFront ? [...added, ...held.messages] : [...held.messages, ...added];
  return { ...held, messages, total_count: held.total_count + added.length };
}

export function sameMessageIds(a: readonly MessageSlot[], b: readonly MessageSlot[]): boolean {
  return a.length === b.length && a.every((message, index) => messageKey(message) === messageKey(b[index]));
}

/** Replaces the message where it is listed, or puts it first. */
export function upsertNewMessage(held: Td.messages, message: Td.message): Td.messages {
  const index = held.messages.findIndex(
    (slot) => slot?.id === message.id && slot.chat_id === message.chat_id,
  );
  return index >= 0
    ? { ...held, messages: held.messages.with(index, message) }
    : { ...held, messages: [message, ...held.messages], total_count: held.total_count + 1 };
}

/** Puts first those of the list that are newer than the newest present one; with none, returns `held` itself. */
export function prependNewerMessages(held: Td.messages, list: readonly MessageSlot[]): Td.messages {
  const newestId = held.messages.find(Boolean)?.id ?? 0;
  const newer = list.filter((message) => message && message.id > newestId);
  const merged = appendUniqueMessages(held, newer, true);
  return merged.messages.length === held.messages.length ? held : merged;
}

export function historyErrorText(error: unknown): string {
  if (typeof error === 'string') return error;
  return errorMessageOr(error, 'Unable to load messages.');
}
