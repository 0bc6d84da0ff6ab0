export type InvitationStatus = 'accepted' | 'ignored' | 'pending';

/** Any unknown value counts as not answered yet. */
export function normalizeInvitationStatus(value: unknown): InvitationStatus {
  return value === 'accepted' || value === 'ignored' ? value : 'pending';
}

const readableStatuses: ReadonlySet<unknown> = new Set([
  'SYNCED',
  'CATCHING_UP',
  'BASELINE_READY',
  'DEGRADED',
]);

/** True when the local rows of a workspace can be taken for the whole workspace. */
export function isSyncStateReadable(
  state: { status: unknown; cursor: string | null } | null | undefined,
): boolean {
  return Boolean(state?.cursor) && readableStatuses.has(state?.status);
}
