import { isRecord } from '../../../shared/records';

function mentions(error: unknown, code: string): boolean {
  return String((isRecord(error) && error.message) || error).includes(code);
}

/** Another account's data is still on this device. */
export function isAccountSwitchRequired(error: unknown): boolean {
  return mentions(error, 'ACCOUNT_SWITCH_REQUIRES_LOGOUT');
}

/** The account is not active yet, or no longer. Not an error: the read is repeated once it is active. */
export function isAccountIdentityPending(error: unknown): boolean {
  return mentions(error, 'ACCOUNT_IDENTITY_PENDING');
}
