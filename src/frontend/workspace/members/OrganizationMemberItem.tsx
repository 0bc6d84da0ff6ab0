/*
 * Works out which role a workspace member is shown with and what the viewer may do about it, for
 * the member's card and for the role dialog. Both go through useMemberRoles and so follow the same
 * rules; the card feeds it the grid's row, the dialog the record from useDialogMember. Neither
 * carries out a change: they call the actions handed down to them, and the flags for work in
 * progress come from above as well.
 */
import { memo } from 'react';
import type * as Td from 'tdlib-types';
import {
  isWorkspaceManagerRole,
  memberRoleAssignmentRules,
  teamLeadAssignmentBlocker,
} from '../../../shared/roles';
import type { Membership } from '../../../shared/workspace-records';
import { Delete, LogOut, MinusCircleIcon } from '../../foundation/icons';
import {
  useGridMembership,
  useGridUser,
  useSelectedWorkspaceStore,
  useUserStore,
} from '../../foundation/stores';
import type { BasicMenuItem } from '../../foundation/ui';
import { BusyCardOverlay, useCloseWhenGone } from '../common';
import { MemberCard } from './MemberCard';
import { ownershipTransferBlocker } from './ownership';
import { CANNOT_MANAGE_ROLES, type RoleChoices, RoleDialog } from './RoleDialog';
import { useShownRole } from './roles';
import { useTeamLeadBadge } from './teamLeadBadges';
import { useDialogMember } from './useDialogMember';

/** The actions of a card in the workspace's list. The object is stable, to avoid re-rendering every card. */
export interface WorkspaceMemberActions {
  manageRoles(userId: string): void;
  /** `shownRole` is the workspace role shown for the person, which may be newer than the stored one. */
  changeRole(userId: string, role: string, shownRole: string): void;
  remove(userId: string): void;
  askToRemoveFromAllChats(userId: string): void;
  openProfile(user: Td.user): void;
  message(userId: number): void;
}

interface MemberRolesProps {
  orgId: string;
  userId: string;
  hasActiveSubgroups: boolean;
  isChangingRole: boolean;
  actions: WorkspaceMemberActions;
}

/**
 * Just the fields that the rules read, so that a grid row and a dialog's record both fit. Null or
 * undefined means that there is no membership at hand.
 */
type Standing = Pick<Membership, 'role' | 'status' | 'invitationStatus'> | null | undefined;

/** The role shown for a member, and what the viewer may make of it. */
function useMemberRoles(
  { orgId, userId, hasActiveSubgroups, isChangingRole, actions }: MemberRolesProps,
  standing: Standing,
) {
  const badge = useTeamLeadBadge(orgId, userId);
  const actorRole = useSelectedWorkspaceStore((state) => state.myRole);
  const actorUserId = useUserStore((state) => state.user_id);
  // The rules below are given this role and not the stored one, so that the choices offered agree
  // with what the viewer sees.
  const targetRole = useShownRole(orgId, userId, standing?.role);
  const parties = { actorUserId, actorRole, targetUserId: userId, targetRole };
  const { assignableRoles, canRemove } = memberRoleAssignmentRules(parties);
  // A reason here keeps Team Lead from being assignable; an empty result allows it.
  const teamLeadReason = teamLeadAssignmentBlocker({
    ...parties,
    targetStatus: standing?.status,
    invitationStatus: standing?.invitationStatus,
    hasActiveSubgroups,
  });
  // Team Lead takes the place of plain member only. Someone with another workspace role who also
  // leads a subgroup keeps the mark of that workspace role.
  const showsTeamLead = targetRole === 'member' && badge.isTeamLead;
  // With a reason against it, team_lead is left out of the assignable roles, but leadsToSubgroups
  // keeps it listed, so that the reason can be read.
  const choices: RoleChoices = {
    assignable: teamLeadReason ? assignableRoles : [...assignableRoles, 'team_lead'],
    leadsToSubgroups: true,
    disabledReasons: { team_lead: teamLeadReason, owner: ownershipTransferBlocker(standing) },
    isLoading: isChangingRole,
    // Passes targetRole, not the displayed role: for a member shown as Team Lead, the action
    // receives member.
    onChoose: (role) => actions.changeRole(userId, role, targetRole),
  };
  // The right to manage roles depends on the viewer's role and the invitation, not on how many
  // roles are assignable, so the dialog can also open just to explain why choices are blocked.
  return {
    role: showsTeamLead ? 'team_lead' : targetRole,
    roleTooltip: showsTeamLead ? badge.tooltip : undefined,
    canRemove,
    canManageRoles: isWorkspaceManagerRole(actorRole) && standing?.invitationStatus !== 'ignored',
    choices,
  };
}

interface OrganizationMemberItemProps extends MemberRolesProps {
  contextKey: string;
  isWaitingForRemoval: boolean;
  isRemoved: boolean;
}

/**
 * Memoized, which pays off only while the actions object and the other props keep their identity
 * between renders.
 */
export const OrganizationMemberItem = memo(function OrganizationMemberItem({
  contextKey,
  isWaitingForRemoval,
  isRemoved,
  ...member
}: OrganizationMemberItemProps) {
  const { userId, isChangingRole, actions } = member;
  const row = useGridMembership(contextKey, userId);
  const user = useGridUser(userId);
  const actorUserId = useUserStore((state) => state.user_id);
  const { role, roleTooltip, canRemove, canManageRoles } = useMemberRoles(member, row);
  // Must stay below the hooks, which React needs to run in the same order on every render. A
  // person without a row draws nothing.
  if (!row) return null;

  const remove = () => actions.remove(userId);
  // On the viewer's own card the same remove action is presented as leaving, and there is no entry
  // for the chats. The entries reach the card only if canRemove holds.
  const removals: BasicMenuItem[] =
    userId === actorUserId
      ? [{ label: 'Leave workspace', icon: <LogOut />, destructive: true, onClick: remove }]
      : [
          { label: 'Remove from workspace', icon: <MinusCircleIcon />, onClick: remove },
          {
            label: 'Remove from workspace and all chats',
            icon: <Delete />,
            destructive: true,
            onClick: () => actions.askToRemoveFromAllChats(userId),
          },
        ];

  return (
    <BusyCardOverlay isWaitingForServer={isWaitingForRemoval} isDeleting={isRemoved}>
      <MemberCard
        userId={userId}
        user={user}
        role={role}
        roleTooltip={roleTooltip}
        isChangingRole={isChangingRole}
        onManageRoles={canManageRoles ? () => actions.manageRoles(userId) : undefined}
        menuItems={canRemove ? removals : []}
        invitationStatus={row.invitationStatus}
        onOpenProfile={actions.openProfile}
        onMessage={actions.message}
      />
    </BusyCardOverlay>
  );
});

/** The choice of a member's role in the workspace. */
export function WorkspaceRoleDialog({ onClose, ...member }: MemberRolesProps & { onClose(): void }) {
  const { orgId, userId } = member;
  const user = useGridUser(userId);
  const { inWorkspace } = useDialogMember({ orgId, userId, onClose });
  const { role, choices, canManageRoles } = useMemberRoles(member, inWorkspace);
  // Closes the dialog with a notice when the viewer loses the right while it is open. A record
  // that is absent does not set this off by itself, since only the viewer's role or an ignored
  // invitation can.
  useCloseWhenGone(!canManageRoles, CANNOT_MANAGE_ROLES, onClose);
  return (
    inWorkspace && (
      <RoleDialog userId={userId} user={user} shownRole={role} choices={choices} onClose={onClose} />
    )
  );
}
