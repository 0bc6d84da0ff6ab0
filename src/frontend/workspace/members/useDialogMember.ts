import type { Membership, Subgroup } from '../../../shared/workspace-records';
import { localDbClient } from '../../foundation/clients';
import { useGridUser, useOrganizationsStore } from '../../foundation/stores';
import { useCloseWhenGone, useWorkspaceRead } from '../common';
import { memberDisplayName } from './roles';

const REREAD_DELAY_MS = 100;

interface DialogMember {
  orgId: string;
  userId: string;
  /** The subgroup that the dialog is about; without it, the workspace. */
  subgroup?: Subgroup;
  onClose(): void;
}

/**
 * The stored memberships of the person whom a dialog is about: the list behind it may not hold them any more. Once they
 * have left, the dialog closes with a word.
 */
export function useDialogMember({ orgId, userId, subgroup, onClose }: DialogMember): {
  inWorkspace?: Membership;
  inSubgroup?: Membership;
} {
  const user = useGridUser(userId);
  const workspace = useOrganizationsStore(({ organizations }) =>
    organizations.find(({ id }) => id === orgId),
  );
  const place = subgroup ?? workspace;
  const { value } = useWorkspaceRead({
    orgId,
    key: userId,
    tables: ['memberships'],
    delayMs: REREAD_DELAY_MS,
    failure: 'Error reading a member:',
    read: () => localDbClient.memberships.listByUser(userId, orgId),
  });
  const membershipOf = (entityId?: string) => value?.find((membership) => membership.entityId === entityId);
  useCloseWhenGone(
    value !== undefined && place !== undefined && !membershipOf(place.id),
    `${memberDisplayName(user)} is no longer a member of “${place?.name}”.`,
    onClose,
  );
  return { inWorkspace: membershipOf(orgId), inSubgroup: membershipOf(subgroup?.id) };
}
