import type { MembershipFailureCode } from '../../shared/bulk-membership';
import { CodedError } from '../../shared/coded-error';

/** Telegram tells failures only by their text, in changing words; the first rule that finds its words decides. */
const classifications: Array<{ found: RegExp; errorCode: MembershipFailureCode; errorMessage: string }> = [
  {
    found: /FLOOD|429|TOO MANY REQUESTS/,
    errorCode: 'rate_limited',
    errorMessage: 'Telegram rate limited this request.',
  },
  {
    found: /RIGHT|ADMIN|FORBIDDEN/,
    errorCode: 'insufficient_rights',
    errorMessage: 'You do not have permission to manage this chat.',
  },
  {
    found: /PRIVACY/,
    errorCode: 'privacy_restricted',
    errorMessage: "The user's privacy settings prevented this change.",
  },
  {
    found: /^(?=.*CHAT).*(NOT FOUND|INVALID|ACCESS)/s,
    errorCode: 'chat_unavailable',
    errorMessage: 'This chat is unavailable or inaccessible.',
  },
  {
    found: /^(?=.*USER).*(NOT FOUND|INVALID)/s,
    errorCode: 'user_unavailable',
    errorMessage: 'This user is unavailable.',
  },
];

export function classifyTelegramError(error: unknown): {
  errorCode: MembershipFailureCode;
  errorMessage: string;
} {
  // The account's own refusals keep their code: they say nothing about the user or the chat.
  if (error instanceof CodedError) {
    return { errorCode: error.code as MembershipFailureCode, errorMessage: error.message };
  }
  const message = messageOf(error);
  const known = classifications.find(({ found }) => found.test(message.toUpperCase()));
  if (known) return { errorCode: known.errorCode, errorMessage: known.errorMessage };
  return { errorCode: 'unknown', errorMessage: message || 'Unknown Telegram error.' };
}

/** How long Telegram wants to be left alone, in milliseconds; null when it does not say. */
export function floodWaitDelayMs(error: unknown): number | null {
  const text = messageOf(error);
  const seconds =
    /FLOOD_WAIT[_\s:=-]*(\d+)/i.exec(text)?.[1] ?? /RETRY\s+AFTER[_\s:=-]*(\d+)/i.exec(text)?.[1];
  return seconds === undefined ? null : Math.max(1, Number(seconds)) * 1_000;
}

export function isRetryableMembershipError(error: unknown): boolean {
  return /FLOOD|TOO MANY REQUESTS|TIMEOUT|429/i.test(messageOf(error));
}

export function mentions(error: unknown, telegramCode: string): boolean {
  return messageOf(error).toUpperCase().includes(telegramCode);
}

function messageOf(error: unknown): string {
  if (error === undefined || error === null) return 'Unknown error';
  const { message } = error as { message?: unknown };
  return typeof message === 'string' ? message : String(error);
}
