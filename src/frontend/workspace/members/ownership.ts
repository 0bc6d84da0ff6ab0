/*
 * Decides whether a person may become owner and carries out the transfer. The password is verified
 * first, then the person's standing is read again, and only then is the role changed. Failures of
 * the password check and of the role change are logged in full and rethrown as text fit for the
 * user.
 */
import { errorMessage } from '../../../shared/error-text';
import {
  INELIGIBLE_OWNER_TEXT,
  OWNERSHIP_TRANSFER_TARGET_INELIGIBLE,
} from '../../../shared/workspace-commands';
import type { Membership } from '../../../shared/workspace-records';
import { logFailure } from '../../foundation/observability';
import { useUserStore } from '../../foundation/stores';
import { changeOrgMemberRole } from '../../workspace-kit/client';
import { privilegedFailureText, reauthenticateWithPassword } from '../../workspace-kit/privileged';

const FAILED_TEXT = 'Could not transfer ownership. Please try again.';

type Standing = Pick<Membership, 'status' | 'invitationStatus'> | null | undefined;

/** Why this person cannot become the owner; null when they can. */
export function ownershipTransferBlocker(membership: Standing): string | null {
  // Also catches a null or undefined membership, so the lines below can rely on one.
  if (membership?.status !== 'active') return INELIGIBLE_OWNER_TEXT;
  if (membership.invitationStatus === 'pending') return 'This person must accept the invitation first.';
  // An invitation status other than pending or accepted, or none at all, counts as ineligible.
  return membership.invitationStatus === 'accepted' ? null : INELIGIBLE_OWNER_TEXT;
}

/** Errors from the main process keep only their message. */
function isOwnershipTransferIneligibleError(error: unknown): boolean {
  // Searches within the message instead of comparing it, because the code or sentence may come
  // wrapped in other text.
  return [OWNERSHIP_TRANSFER_TARGET_INELIGIBLE, INELIGIBLE_OWNER_TEXT].some((text) =>
    errorMessage(error).includes(text),
  );
}

interface Transfer {
  orgId: string;
  userId: string;
  password: string;
  /** Reads the person's current membership. */
  readStanding(): Standing;
}

/** Checks the password and transfers the workspace. Rejects with a message for the user. */
export async function confirmOwnershipTransfer({
  orgId,
  userId,
  password,
  readStanding,
}: Transfer): Promise<void> {
  const viewerId = useUserStore.getState().user_id;
  try {
    await reauthenticateWithPassword(password);
  } catch (error) {
    logFailure('🔒 Password verification failed:', error);
    throw new Error(privilegedFailureText(error, FAILED_TEXT));
  }
  // The password was checked for the account signed in at the start. If another has taken its
  // place during the wait, no role change is sent.
  if (useUserStore.getState().user_id !== viewerId) return;
  // The person may have left or lost their standing while the password was typed and checked. The
  // throw is outside the try blocks, so its text reaches the user unchanged.
  const blocker = ownershipTransferBlocker(readStanding());
  if (blocker) throw new Error(blocker);
  try {
    await changeOrgMemberRole(orgId, { telegram_user_id: userId, role: 'owner' });
  } catch (error) {
    logFailure('Error transferring ownership:', error);
    throw new Error(isOwnershipTransferIneligibleError(error) ? INELIGIBLE_OWNER_TEXT : FAILED_TEXT);
  }
}
