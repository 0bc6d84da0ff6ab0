/** The warning that a lost password could not be reset. */
export { useRecoveryEmailSettingsBadge } from './useRecoveryEmailSettingsBadge';
