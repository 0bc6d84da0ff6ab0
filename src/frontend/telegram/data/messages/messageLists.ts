// Lists of messages, newest first. No function changes its arguments.
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../../shared/error-text';

export type Messages = readonly Td.message[];
/** Telegram's own lists may have empty slots. */
export type MessageSlot = Td.message | null;
export type MessageRef = Pick<Td.message, 'chat_id' | 'id'>;

/** Message ids are unique within a chat only, and a migrated history holds two chats. */
export function messageKey(message: MessageRef | null | undefined): string {
  return message ? `${message.chat_id}:${message.id}` : 'null';
}

export function messagesObject(list: MessageSlot[]): Td.messages {
  return { _: 'messages', messages: list, total_count: list.length };
}

/** Those of the candidates that the list does not hold. */
export function messagesNotIn(list: Messages, candidates: Messages): Messages {
  const keys = new Set(list.map(messageKey));
  return candidates.filter((message) => !keys.has(messageKey(message)));
}

/** Adds the candidates that are not present yet behind the list; with none, returns the list itself. */
export function appendUniqueMessages(list: Messages, candidates: Messages): Messages {
  const added = messagesNotIn(list, candidates);
  return added.length > 0 ? [...list, ...added] : list;
}

/** Replaces the message where it is listed, or puts it first. */
export function upsertNewMessage(list: Messages, message: Td.message): Messages {
  const index = list.findIndex(({ id, chat_id }) => id === message.id && chat_id === message.chat_id);
  return index < 0 ? [message, ...list] : list.with(index, message);
}

export function historyErrorText(error: unknown): string {
  if (typeof error === 'string') return error;
  return errorMessageOr(error, 'Unable to load messages.');
}
