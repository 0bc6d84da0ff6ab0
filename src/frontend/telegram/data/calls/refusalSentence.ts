/*
 * Turns a refusal by Telegram into a sentence for the user. Codes are sorted into a kind of
 * failure, whose sentence is looked up; other texts pass through.
 */
import { errorMessage } from '../../../../shared/error-text';
import { type TelegramFailure, telegramFailure } from '../../../../shared/telegram-failures';

/**
 * The Record type demands a sentence for each kind of failure, so a new kind does not compile
 * until it has one here.
 */
export const refusalSentences: Readonly<Record<TelegramFailure, string>> = {
  account_restricted: 'Telegram has restricted this account for spam.',
  rate_limited: 'Telegram asks to wait a while. Try again later.',
  already_member: 'They are a member already.',
  not_member: 'They are no longer a member.',
  join_requested: 'The administrators have been asked.',
  privacy_restricted: 'Their privacy settings do not allow this.',
  not_mutual_contact: 'They have left before: they can return by a link, or be added by a mutual contact.',
  banned: 'They are banned here. Lift the ban first.',
  in_too_many_chats: 'They are in too many groups and channels already.',
  chat_full: 'There is no room for more members.',
  emoji_refused: 'Emoji are not allowed here.',
  insufficient_rights: "You don't have the right to do this.",
  chat_unavailable: 'Telegram does not give access to this chat.',
  user_unavailable: 'Telegram does not know this person.',
  bot_silent: "The bot hasn't answered.",
  unknown: 'Telegram did not accept the change. Try again.',
};

/** Telegram returns a code for some refusals and an explanation for others, which is shown unchanged. */
export function refusalSentence(error: unknown): string {
  const text = errorMessage(error);
  // A code is capitals and digits with at least one underscore: CHAT_ADMIN_REQUIRED is looked up,
  // while "Chat not found" and a single word like FORBIDDEN are shown as they are.
  return /^[A-Z][A-Z0-9]*(_[A-Z0-9%]+)+$/.test(text) ? refusalSentences[telegramFailure(error)] : text;
}
