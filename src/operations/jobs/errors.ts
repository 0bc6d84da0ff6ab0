import {
  ACCOUNT_RESTRICTED_TEXT,
  type TelegramFailure,
  telegramErrorText,
  telegramFailure,
} from '../../shared/telegram-failures';

/** After a request without an answer, when Telegram could not be asked what became of it either. */
export const OUTCOME_UNKNOWN = {
  errorCode: 'outcome_unknown',
  errorMessage: 'Telegram has not answered. This may have been done nevertheless.',
};

export const membershipErrorText = (error: unknown): string =>
  telegramErrorText(error) || 'Telegram request failed.';

const failureTexts: Partial<Record<TelegramFailure, string>> = {
  account_restricted: ACCOUNT_RESTRICTED_TEXT,
  privacy_restricted: "The member's Telegram privacy settings prevented this change.",
  insufficient_rights: 'Zulvo does not have permission to manage members in this chat.',
  chat_unavailable: 'The chat is deleted or no longer accessible.',
  user_unavailable: 'Telegram does not know this person on this device yet.',
  rate_limited: 'Telegram rate limited the request.',
};

/** The code and message that the report shows for a failure that is not retried automatically. */
export function classifyMembershipError(error: unknown): { code: string; message: string } {
  const failure = telegramFailure(error);
  const message = failureTexts[failure];
  return message
    ? { code: failure, message }
    : { code: 'telegram_error', message: membershipErrorText(error) };
}
