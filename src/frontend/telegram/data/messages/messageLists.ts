// Lists of messages, newest first. No function changes its arguments.
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../../shared/error-text';

export type Messages = readonly Td.message[];
/** Telegram's own lists may have empty slots. */
type MessageSlot = Td.message | null;
export type MessageRef = Pick<Td.message, 'chat_id' | 'id'>;

/** Message ids are unique only within a chat, and a migrated history combines two chats. */
export function messageKey(message: MessageRef | null | undefined): string {
  return message ? `${message.chat_id}:${message.id}` : 'null';
}

export function messagesObject(list: MessageSlot[]): Td.messages {
  return { _: 'messages', messages: list, total_count: list.length };
}

/** The candidates that are not in the list. */
export function messagesNotIn(list: Messages, candidates: Messages): Messages {
  const keys = new Set(list.map(messageKey));
  return candidates.filter((message) => !keys.has(messageKey(message)));
}

/** Appends the candidates that are not in the list yet; returns the same list if there are none. */
export function appendUniqueMessages(list: Messages, candidates: Messages): Messages {
  const added = messagesNotIn(list, candidates);
  return added.length > 0 ? [...list, ...added] : list;
}

/**
 * Replaces the message if it is in the list, or else inserts it, mostly at the start. One that is older than the
 * whole list belongs to a page that is not loaded.
 */
export function upsertNewMessage(list: Messages, message: Td.message): Messages {
  const index = list.findIndex(({ id, chat_id }) => id <= message.id || chat_id !== message.chat_id);
  if (index < 0) return list.length > 0 ? list : [message];
  return list.toSpliced(index, messageKey(list[index]) === messageKey(message) ? 1 : 0, message);
}

export function historyErrorText(error: unknown): string {
  if (typeof error === 'string') return error;
  return errorMessageOr(error, 'Unable to load messages.');
}
