/** The warning that the account's password could not be recovered. */
export { useRecoveryEmailSettingsBadge } from './useRecoveryEmailSettingsBadge';
