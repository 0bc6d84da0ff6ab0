/*
 * Sends the commands that concern people's places in a workspace or a subgroup: invitations and
 * the answers to them, removals and role changes. The functions turn their arguments into the
 * fields of `workspaceClient` and return its promise. Removing oneself through `removeOrgMember`
 * also passes through `depart`, which shares its record with `settleDeparture`.
 */
import { isSubgroupRole, isWorkspaceRole, type WorkspaceRole } from '../../../shared/roles';
import type { TelegramId, WorkspaceMemberRequest } from '../../../shared/workspace-commands';
import { logged } from '../../foundation/observability';
import { useUserStore } from '../../foundation/stores';
import { depart } from './departures';
import { workspaceClient } from './workspaceClient';

interface MemberRoleChange {
  telegram_user_id: TelegramId;
  role: string;
}

interface InvitationRequest {
  organization_id: string;
  telegram_user_ids: readonly TelegramId[];
  role?: WorkspaceRole;
  invitationNote?: string | null;
  suppressBulkProgress?: boolean;
}

export function inviteUsersToOrganization({
  organization_id,
  telegram_user_ids,
  invitationNote = null,
  ...rest
}: InvitationRequest) {
  // The role is passed on only if the caller gave one; no default is chosen here.
  return workspaceClient.addUsersToOrg({
    organizationId: organization_id,
    targetUserTelegramIds: telegram_user_ids,
    invitationNote,
    ...rest,
  });
}

export function acceptOrgInvitation(organizationId: string) {
  return workspaceClient.acceptWorkspaceInvitation({ organizationId });
}

export function ignoreOrgInvitation(organizationId: string) {
  return workspaceClient.ignoreWorkspaceInvitation({ organizationId });
}

export function removeOrgMember(organizationId: string, targetUserTelegramId: TelegramId) {
  const send = () => workspaceClient.removeUserFromOrg({ organizationId, targetUserTelegramId });
  // Compared as text, so that both 42 and '42' match the user id '42'. Only one's own removal is
  // recorded as a departure, and `depart` takes it back if the request fails.
  const isSelf = String(targetUserTelegramId) === useUserStore.getState().user_id;
  return isSelf ? depart(organizationId, send) : send();
}

/** Removes a member from the subgroup or, without one, from the workspace. */
export function removeMemberFromEntity({
  subgroupId,
  ...member
}: WorkspaceMemberRequest & { subgroupId?: string | null }) {
  // An empty subgroup id counts as none, so the member is then removed from the whole workspace.
  return subgroupId
    ? workspaceClient.removeUserFromSubgroup({ ...member, subgroupId })
    : workspaceClient.removeUserFromOrg(member);
}

export function changeOrgMemberRole(organizationId: string, { telegram_user_id, role }: MemberRoleChange) {
  return logged('Error updating membership role:', () => {
    // The role comes in as any string. The check narrows it to the type that the request takes,
    // and an unknown role throws before anything is sent.
    if (!isWorkspaceRole(role)) throw new Error(`Invalid role: ${role}`);
    return workspaceClient.updateOrgMemberRole({
      organizationId,
      targetUserTelegramId: telegram_user_id,
      newRole: role,
    });
  });
}

export function changeSubgroupMemberRole(
  organizationId: string,
  subgroupId: string,
  { telegram_user_id, role }: MemberRoleChange,
) {
  return logged('Error updating subgroup member role:', () => {
    // Subgroups have their own set of roles, so the workspace check cannot stand in for this one.
    if (!isSubgroupRole(role)) throw new Error(`Invalid role: ${role}`);
    return workspaceClient.updateSubgroupMemberRole({
      organizationId,
      subgroupId,
      targetUserTelegramId: telegram_user_id,
      newRole: role,
    });
  });
}
