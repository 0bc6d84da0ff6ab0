/** What a refusal by Telegram means. */
export type TelegramFailure =
  /** Restricted for spam until Telegram lifts it: no waiting time is given, and every further request makes it worse. */
  | 'account_restricted'
  | 'rate_limited'
  | 'already_member'
  | 'not_member'
  /** The administrators have been asked to let the user in. */
  | 'join_requested'
  | 'privacy_restricted'
  /** Somebody who has left a group can return by a link, or be added by a mutual contact. */
  | 'not_mutual_contact'
  | 'banned'
  | 'in_too_many_chats'
  | 'chat_full'
  | 'emoji_refused'
  | 'insufficient_rights'
  | 'chat_unavailable'
  | 'user_unavailable'
  | 'bot_silent'
  | 'unknown';

interface FailureRule {
  failure: TelegramFailure;
  words: RegExp;
  /** The same request may succeed later by itself. */
  isTransient?: true;
}

/** Telegram's refusals differ only in their text. The first rule that applies decides. */
const rules: readonly FailureRule[] = [
  { failure: 'account_restricted', words: /PEER_FLOOD/i },
  { failure: 'rate_limited', words: /FLOOD|429|TOO MANY REQUESTS/i, isTransient: true },
  { failure: 'already_member', words: /USER_ALREADY_PARTICIPANT/i },
  { failure: 'not_member', words: /USER_NOT_PARTICIPANT/i },
  { failure: 'join_requested', words: /INVITE_REQUEST_SENT/i },
  { failure: 'privacy_restricted', words: /PRIVACY/i },
  { failure: 'not_mutual_contact', words: /USER_NOT_MUTUAL_CONTACT/i },
  { failure: 'banned', words: /USER_KICKED/i },
  { failure: 'in_too_many_chats', words: /USER_CHANNELS_TOO_MUCH/i },
  { failure: 'chat_full', words: /USERS_TOO_MUCH/i },
  { failure: 'emoji_refused', words: /EMOJI_NOT_ALLOWED/i },
  { failure: 'insufficient_rights', words: /RIGHT|ADMIN|FORBIDDEN/i },
  {
    failure: 'chat_unavailable',
    words: /CHANNEL_PRIVATE|^(?=.*CHAT).*(NOT FOUND|INVALID|ACCESS|DEACTIVATED)/is,
  },
  { failure: 'user_unavailable', words: /^(?=.*USER).*(NOT FOUND|INVALID)/is },
  // Told by its number alone.
  { failure: 'bot_silent', words: /^502$/ },
  { failure: 'unknown', words: /TIMEOUT|TEMPORAR|NETWORK|CONNECTION| 500/i, isTransient: true },
  { failure: 'rate_limited', words: /RETRY\s+AFTER\W*\d/i },
];

const ruleFor = (error: unknown): FailureRule | undefined => {
  const code = refusalCode(error);
  return rules.find(({ words }) => words.test(code));
};

export const telegramFailure = (error: unknown): TelegramFailure => ruleFor(error)?.failure ?? 'unknown';

export const isTransientTelegramError = (error: unknown): boolean => ruleFor(error)?.isTransient ?? false;

export const ACCOUNT_RESTRICTED_TEXT = 'Telegram has restricted this account for spam.';

/** Whether the refusal is about somebody whom the request named. It does not say whom. */
export const concernsUser = (error: unknown): boolean => /USER|PRIVACY/i.test(refusalCode(error));

/** How long Telegram wants no further requests, in milliseconds; null when it does not say. */
export function floodWaitDelayMs(error: unknown): number | null {
  const text = refusalCode(error);
  const seconds =
    /FLOOD_WAIT[_\s:=-]*(\d+)/i.exec(text)?.[1] ?? /RETRY\s+AFTER[_\s:=-]*(\d+)/i.exec(text)?.[1];
  return seconds === undefined ? null : Math.max(1, Number(seconds)) * 1_000;
}

/** An error whose message is Telegram's explanation for the user, beside the code that it explains. */
export class ExplainedRefusal extends Error {
  override readonly name = 'ExplainedRefusal';

  constructor(
    explanation: string,
    readonly refusal: string,
  ) {
    super(explanation);
  }
}

/** What rules go by: Telegram's code, also where the message explains it. */
function refusalCode(error: unknown): string {
  const { refusal } = (error ?? {}) as Partial<ExplainedRefusal>;
  return refusal ?? telegramErrorText(error);
}

/** The words of a refusal, which may be an error, a plain record or text; empty when there are none. */
export function telegramErrorText(error: unknown): string {
  const { message } = (error ?? {}) as { message?: unknown };
  return typeof message === 'string' ? message : String(error ?? '');
}
