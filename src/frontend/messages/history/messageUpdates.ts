// Applies Telegram's updates to a list of messages, newest first. Returns the same list if nothing changes.
import type * as Td from 'tdlib-types';
import type { Messages, UpdateOf } from '../../telegram/data';
import { upsertNewMessage } from '../../telegram/data';

/** The updates that change fields of one message. */
export const MESSAGE_CHANGES = [
  'updateMessageInteractionInfo',
  'updateMessageContent',
  'updateMessageIsPinned',
  'updateMessageEdited',
] as const;

export const HISTORY_UPDATES = [
  ...MESSAGE_CHANGES,
  'updateNewMessage',
  'updateMessageSendSucceeded',
  'updateMessageSendFailed',
  'updateDeleteMessages',
] as const;

type MessageChange = UpdateOf<(typeof MESSAGE_CHANGES)[number]>;
export type HistoryUpdate = UpdateOf<(typeof HISTORY_UPDATES)[number]>;

export function changeMessage(message: Td.message, update: MessageChange): Td.message {
  switch (update._) {
    case 'updateMessageInteractionInfo':
      return { ...message, interaction_info: update.interaction_info };
    case 'updateMessageContent':
      return { ...message, content: update.new_content };
    case 'updateMessageIsPinned':
      return { ...message, is_pinned: update.is_pinned };
    case 'updateMessageEdited':
      // An update without buttons means that they were removed.
      return { ...message, edit_date: update.edit_date, reply_markup: update.reply_markup };
  }
}

export function indexOfMessage(list: Messages, chatId: number, messageId: number): number {
  return list.findIndex((message) => message.id === messageId && message.chat_id === chatId);
}

/** Replaces a pending message by the sent one, or, with `mayInsert`, inserts it. */
function replaceSentMessage(list: Messages, oldId: number, sent: Td.message, mayInsert: boolean): Messages {
  const pendingAt = indexOfMessage(list, sent.chat_id, oldId);
  const sentAt = indexOfMessage(list, sent.chat_id, sent.id);
  const previous = list[pendingAt] ?? list[sentAt];
  if (!previous) return mayInsert ? upsertNewMessage(list, sent) : list;

  const merged = { ...sent, reply_to: sent.reply_to ?? previous.reply_to };
  if (sentAt < 0) return list.with(pendingAt, merged);
  // A page has already added the sent message at its correct position.
  return list.with(sentAt, merged).filter((_, index) => index === sentAt || index !== pendingAt);
}

/** `mayInsert`: the list reaches the chat's newest message, so new messages belong in it. */
export function applyUpdate(list: Messages, update: HistoryUpdate, mayInsert: boolean): Messages {
  switch (update._) {
    case 'updateNewMessage':
      return mayInsert ? upsertNewMessage(list, update.message) : list;
    case 'updateMessageSendSucceeded':
    case 'updateMessageSendFailed':
      return replaceSentMessage(list, update.old_message_id, update.message, mayInsert);
    case 'updateDeleteMessages': {
      // Telegram only removed these messages from its own cache: they still exist.
      if (update.from_cache) return list;
      const ids = new Set(update.message_ids);
      const kept = list.filter((message) => message.chat_id !== update.chat_id || !ids.has(message.id));
      return kept.length === list.length ? list : kept;
    }
    default: {
      const index = indexOfMessage(list, update.chat_id, update.message_id);
      const message = list[index];
      return message ? list.with(index, changeMessage(message, update)) : list;
    }
  }
}
