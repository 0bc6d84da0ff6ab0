import { errorMessage } from '../../shared/error-text';
import { isRecord } from '../../shared/records';
import { INELIGIBLE_OWNER_TEXT, OWNERSHIP_TRANSFER_TARGET_INELIGIBLE } from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';

/** A mutation for one signed-in user; its refusal may mean that the local copy is out of date. */
export interface GuardedMutation {
  /** Whether the user who asked is still signed in. */
  isCurrent(): boolean;
  mutate(): Promise<OrgPatchBatch>;
  /** Stores and announces the answer. */
  apply(batch: OrgPatchBatch): void;
  /** Refreshes the local copy; may fail. */
  reconcile(): Promise<void>;
}

const ROLE_CONTEXT_CHANGED = 'Workspace role change account context changed';
const INVITATION_CONTEXT_CHANGED = 'Invitation account context changed';

export async function runRoleChange(
  change: GuardedMutation & { isOwnershipTransfer: boolean },
): Promise<OrgPatchBatch> {
  if (!change.isCurrent()) throw new Error(ROLE_CONTEXT_CHANGED);
  try {
    return await mutateAndApply(change, ROLE_CONTEXT_CHANGED);
  } catch (error) {
    if (!change.isOwnershipTransfer || !change.isCurrent() || !isOwnershipTransferIneligible(error)) {
      throw error;
    }
    // The backend refuses a member whom the page offered, so the local list of members is out of date.
    await change.reconcile().catch(() => console.warn('Ownership rejection membership refresh failed'));
    throw new Error(`${OWNERSHIP_TRANSFER_TARGET_INELIGIBLE}: ${INELIGIBLE_OWNER_TEXT}`, { cause: error });
  }
}

export async function runInvitationResponse(response: GuardedMutation): Promise<OrgPatchBatch> {
  try {
    return await mutateAndApply(response, INVITATION_CONTEXT_CHANGED);
  } catch (error) {
    if (!response.isCurrent()) throw error;
    await response.reconcile().catch((cause) => {
      throw new Error('Invitation status could not be refreshed. Reconnect and try again.', { cause });
    });
    if (!response.isCurrent()) throw new Error(INVITATION_CONTEXT_CHANGED);
    if (!isInvitationUnavailable(error)) throw error;
    throw new Error('INVITATION_UNAVAILABLE: This invitation is no longer available.', { cause: error });
  }
}

async function mutateAndApply(mutation: GuardedMutation, contextChanged: string): Promise<OrgPatchBatch> {
  const batch = await mutation.mutate();
  if (!mutation.isCurrent()) throw new Error(contextChanged);
  mutation.apply(batch);
  return batch;
}

function isOwnershipTransferIneligible(error: unknown): boolean {
  const text = errorMessage(error);
  return (
    reasonsOf(error).includes(OWNERSHIP_TRANSFER_TARGET_INELIGIBLE) ||
    text.includes(OWNERSHIP_TRANSFER_TARGET_INELIGIBLE) ||
    text.includes(INELIGIBLE_OWNER_TEXT)
  );
}

function isInvitationUnavailable(error: unknown): boolean {
  const [reason] = reasonsOf(error);
  return (
    reason === 'INVITATION_NOT_PENDING' ||
    reason === 'MEMBERSHIP_NOT_FOUND' ||
    /invitation is not pending|active workspace membership not found|INVITATION_UNAVAILABLE/i.test(
      errorMessage(error),
    )
  );
}

/** The reasons that the backend gave, in either of the two fields where it puts them. */
function reasonsOf(error: unknown): unknown[] {
  if (!isRecord(error)) return [];
  const details = isRecord(error.extensions) ? error.extensions.details : null;
  return [details, error.errorInfo].flatMap((place) =>
    isRecord(place) && place.reason ? [place.reason] : [],
  );
}
