import { memo } from 'react';
import type * as Td from 'tdlib-types';
import {
  isWorkspaceManagerRole,
  memberRoleAssignmentRules,
  teamLeadAssignmentBlocker,
} from '../../../shared/roles';
import { Delete, LogOut, MinusCircleIcon } from '../../foundation/icons';
import {
  type MembershipGridRow,
  useGridMembership,
  useGridUser,
  useSelectedWorkspaceStore,
  useUserStore,
} from '../../foundation/stores';
import type { BasicMenuItem } from '../../foundation/ui';
import { BusyCardOverlay } from '../common';
import { MemberCard } from './MemberCard';
import { ownershipTransferBlocker } from './ownership';
import type { RoleChoices } from './RoleDialog';
import { useShownRole } from './roles';
import { useTeamLeadBadge } from './teamLeadBadges';

/** The actions of a card in the workspace's list. The object is stable, to avoid re-rendering every card. */
export interface WorkspaceMemberActions {
  /** `shownRole` is the workspace role shown on the card, which may be newer than the stored one. */
  changeRole(row: MembershipGridRow, role: string, shownRole: string): void;
  remove(userId: string): void;
  askToRemoveFromAllChats(userId: string): void;
  openProfile(user: Td.user): void;
  message(userId: number): void;
}

interface OrganizationMemberItemProps {
  orgId: string;
  contextKey: string;
  userId: string;
  hasActiveSubgroups: boolean;
  isChangingRole: boolean;
  isWaitingForRemoval: boolean;
  isRemoved: boolean;
  actions: WorkspaceMemberActions;
}

export const OrganizationMemberItem = memo(function OrganizationMemberItem({
  orgId,
  contextKey,
  userId,
  hasActiveSubgroups,
  isChangingRole,
  isWaitingForRemoval,
  isRemoved,
  actions,
}: OrganizationMemberItemProps) {
  const row = useGridMembership(contextKey, userId);
  const user = useGridUser(userId);
  const badge = useTeamLeadBadge(orgId, userId);
  const actorRole = useSelectedWorkspaceStore((state) => state.myRole);
  const actorUserId = useUserStore((state) => state.user_id);
  const targetRole = useShownRole(orgId, contextKey, userId);
  if (!row) return null;

  const parties = { actorUserId, actorRole, targetUserId: userId, targetRole };
  const { assignableRoles, canRemove } = memberRoleAssignmentRules(parties);
  const teamLeadReason = teamLeadAssignmentBlocker({
    ...parties,
    targetStatus: row.status,
    invitationStatus: row.invitationStatus,
    hasActiveSubgroups,
  });
  const showsTeamLead = targetRole === 'member' && badge.isTeamLead;
  const roleChoices: RoleChoices = {
    assignable: teamLeadReason ? assignableRoles : [...assignableRoles, 'team_lead'],
    leadsToSubgroups: true,
    disabledReasons: { team_lead: teamLeadReason, owner: ownershipTransferBlocker(row) },
    isLoading: isChangingRole,
    onChoose: (role) => actions.changeRole(row, role, targetRole),
  };
  const remove = () => actions.remove(userId);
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
        role={showsTeamLead ? 'team_lead' : targetRole}
        roleTooltip={showsTeamLead ? badge.tooltip : undefined}
        roleChoices={
          isWorkspaceManagerRole(actorRole) && row.invitationStatus !== 'ignored' ? roleChoices : undefined
        }
        menuItems={canRemove ? removals : []}
        invitationStatus={row.invitationStatus}
        onOpenProfile={actions.openProfile}
        onMessage={actions.message}
      />
    </BusyCardOverlay>
  );
});
