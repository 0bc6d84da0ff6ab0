import { isRecord } from '../../../shared/records';

function mentions(error: unknown, code: string): boolean {
  return String((isRecord(error) && error.message) || error).includes(code);
}

/** Another account's data is still on this device. */
export function isAccountSwitchRequired(error: unknown): boolean {
  return mentions(error, 'ACCOUNT_SWITCH_REQUIRES_LOGOUT');
}

/** The account is not active yet, or no longer: nothing is wrong, and the read is made again once it is. */
export function isAccountIdentityPending(error: unknown): boolean {
  return mentions(error, 'ACCOUNT_IDENTITY_PENDING');
}
