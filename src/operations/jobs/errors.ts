import { errorMessage } from '../../shared/error-text';
import { floodWaitDelayMs } from '../../telegram/runtime';

/** Failures of a chat, found before its job began, that another attempt in Telegram cannot mend. */
export const nonRetryableMembershipErrorCodes = [
  'supergroup_upgrade_failed',
  'managed_chat_not_supergroup',
  'legacy_repair_deferred',
  'legacy_repair_failed',
  'legacy_offboard_failed',
  'canonical_onboard_failed',
  'subgroup_restore_failed',
  'tdlib_unavailable',
  'chat_inaccessible',
  'unsupported_chat_type',
  'channel_not_supported',
  'upgrade_failed',
  'upgrade_alias_missing',
  'supergroup_resolution_failed',
] as const;

export const membershipErrorText = (error: unknown): string =>
  (error ? errorMessage(error) : '') || 'Telegram request failed.';

/** Telegram tells its failures apart only by their words. */
const says = (words: RegExp) => (error: unknown) => words.test(membershipErrorText(error));

export const isTransientTelegramError = says(
  /FLOOD|429|TIMEOUT|TOO MANY REQUESTS|TEMPORAR|NETWORK|CONNECTION| 500/i,
);
/** Among other things, what a basic group answers once it has been upgraded. */
export const isChatGone = says(/^(?=.*CHAT).*(NOT FOUND|INVALID|ACCESS|DEACTIVATED)/is);
/** The refusal is about somebody whom the request named, without saying whom. */
export const concernsUser = says(/USER|PRIVACY/i);
/** By action: the user already is where the request wants them. */
export const isAlreadyDone = {
  add: says(/USER_ALREADY_PARTICIPANT/i),
  remove: says(/USER_NOT_PARTICIPANT/i),
};

/** The first that applies names the failure. */
const classifications: ReadonlyArray<[applies: (error: unknown) => boolean, code: string, message: string]> =
  [
    [says(/PRIVACY/i), 'privacy_restricted', "The member's Telegram privacy settings prevented this change."],
    [
      says(/RIGHT|ADMIN|FORBIDDEN/i),
      'insufficient_rights',
      'Zulvo does not have permission to manage members in this chat.',
    ],
    [isChatGone, 'chat_unavailable', 'The chat is deleted or no longer accessible.'],
    [
      says(/^(?=.*USER).*(NOT FOUND|INVALID)/is),
      'user_unavailable',
      'The Telegram user is no longer accessible.',
    ],
    [(error) => floodWaitDelayMs(error) !== null, 'rate_limited', 'Telegram rate limited the request.'],
  ];

/** What the report says of a failure that is not tried again by itself. */
export function classifyMembershipError(error: unknown): { code: string; message: string } {
  const known = classifications.find(([applies]) => applies(error));
  return known
    ? { code: known[1], message: known[2] }
    : { code: 'telegram_error', message: membershipErrorText(error) };
}
