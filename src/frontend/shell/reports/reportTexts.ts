/*
 * Turns job records and codes into the words and numbers shown on the cards, without state or side
 * effects.
 */
import type { BulkMembershipJobRecord as Job } from '../../../shared/membership-jobs';

/** Failures that retrying the job can't fix. */
const MANUAL_RERUN_CODES = new Set([
  'supergroup_upgrade_failed',
  'managed_chat_not_supergroup',
  'legacy_repair_deferred',
  'legacy_repair_failed',
  'legacy_offboard_failed',
  'canonical_onboard_failed',
  'subgroup_restore_failed',
]);

export const needsManualRerun = (errorCode: string) => MANUAL_RERUN_CODES.has(errorCode);

export const humanizeCode = (code: string) => code.replaceAll('_', ' ');

/**
 * The divisor is at least 1, so a total of 0 gives 0 instead of NaN. 3 of 8 is 37.5 and rounds to
 * 38; 9 of 8 is capped at 100.
 */
export const percentOf = (done: number, total: number) =>
  Math.min(100, Math.round((done / Math.max(1, total)) * 100));

/**
 * A paused job has not ended: it can still be resumed.
 */
export const hasEnded = ({ status }: Job) =>
  status === 'completed' || status === 'cancelled' || status === 'failed';
export const isPaused = ({ status }: Job) => status === 'paused';

export const titleOfJob = ({ action }: Job) =>
  action === 'add' ? 'Add members to chats' : 'Offboard member from chats';
