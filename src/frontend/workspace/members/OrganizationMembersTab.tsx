/*
 * Assembles the members tab of a workspace: toolbar with search and invitations, the grid of
 * members, and the dialogs their cards open. The search text and the health filter go into the
 * directory, whose ids then drive the grid, the Team Lead badges and the contacts given to the
 * invitation flow. Cards call the shared actions, which answer through sets of marked ids and a
 * single dialog value. The tab turns these back into flags for each card and into the one dialog
 * to show.
 */
import { memo, useMemo } from 'react';
import { fullName } from '../../foundation/format';
import { AddUsersIcon } from '../../foundation/icons';
import { logFailure } from '../../foundation/observability';
import { activeSubgroupsOf, useDashboardTabsStore, useOrganizationsStore } from '../../foundation/stores';
import { Button, ConfirmDialog } from '../../foundation/ui';
import { AddMembersFlow } from '../../workspace-kit/add-members';
import { useWorkspacePermissions } from '../../workspace-kit/permissions';
import { HealthFilterPill, TabToolbar, useSearchField, useWorkspaceLoading } from '../common';
import { MemberGrid } from './MemberGrid';
import { MemberProfileDialog } from './MemberProfileDialog';
import { cachedUser, useAttempt, useMarks } from './memberCommands';
import { OrganizationMemberItem, WorkspaceRoleDialog } from './OrganizationMemberItem';
import { TeamLeadDialog } from './TeamLeadDialog';
import { TransferOwnershipDialog } from './TransferOwnershipDialog';
import { useTeamLeadBadges } from './teamLeadBadges';
import { useMembershipDirectory } from './useMembershipDirectory';
import { useUndiscoveredMembers } from './useUndiscoveredMembers';
import { useRoleReconciliation, useWorkspaceMemberActions } from './useWorkspaceMemberActions';

/**
 * The search takes precedence: with both a query and the filter in force, the text speaks of the
 * search.
 */
function emptyTextOf(searchQuery: string, isFiltered: boolean): string {
  if (searchQuery) return 'No members matched your search.';
  return isFiltered ? 'Every member belongs to a subgroup.' : 'No members found.';
}

/** All members of a workspace. */
export const OrganizationMembersTab = memo(function OrganizationMembersTab({ orgId }: { orgId: string }) {
  // While permissions are loading the invitation flow is not blocked, so the message about a lost
  // permission does not appear before the answer is known.
  const { canOnboardUser, permissionsLoading } = useWorkspacePermissions();
  const isFiltered = useDashboardTabsStore(
    (state) => state.healthFilters.users === 'members_without_subgroup',
  );
  const clearHealthFilter = useDashboardTabsStore((state) => state.clearHealthFilter);
  // Reduced to a boolean, so that a subgroup added to an existing two leaves the value, and with
  // it the props of the cards, unchanged.
  const hasActiveSubgroups = useOrganizationsStore((state) => activeSubgroupsOf(state, orgId).length > 0);
  // Matters most with the filter: before the subgroups have loaded, people who do belong to one
  // could be listed as having none, so the grid is then told to show nobody.
  const { isKnown } = useWorkspaceLoading(orgId);
  const { field, query: searchQuery } = useSearchField('Search members by name or username...');
  const directory = useMembershipDirectory({
    orgId,
    entityType: 'organization',
    entityId: orgId,
    searchQuery,
    filter: isFiltered ? 'without_subgroup' : null,
    collapseUndiscovered: true,
  });
  const { contextKey, orderedUserIds } = directory;
  // Called for the nearby ids instead of the whole list. The cards pick up their own badge through
  // useTeamLeadBadge.
  useTeamLeadBadges(orgId, directory.nearbyUserIds);
  useRoleReconciliation(orgId, contextKey);

  const attempt = useAttempt();
  // The three sets are looked up by user id and reach each card as plain booleans, so a change for
  // one person leaves the props of the other cards equal and their memo effective.
  const { actions, changing, waiting, removed, dialog, closeDialog } = useWorkspaceMemberActions(
    orgId,
    attempt,
  );
  // Uses the same attempt function as the member actions. Its card goes to the end of the grid,
  // and its question is rendered beside the dialogs.
  const undiscovered = useUndiscoveredMembers(orgId, directory, attempt);
  // Holds the ids of invitations under way. Success and failure must both clear the mark, or else
  // the button would stay busy and a placeholder would remain in the grid.
  const [invited, markInvited] = useMarks();
  // Ids without a cached account are dropped, because flatMap flattens the empty array to nothing:
  // three ids, one of them unknown, give two users.
  const listedUsers = useMemo(() => orderedUserIds.flatMap((id) => cachedUser(id) ?? []), [orderedUserIds]);
  const isInviting = invited.size > 0;

  // At most one of the dialogs that depend on the dialog value is open, since each tests for a
  // different kind. The closing card of the grid is left out during a search and while the
  // workspace is unknown.
  return (
    <>
      <TabToolbar
        actions={
          // Kept without the permission, so that an open dialog can explain why it is blocked.
          <AddMembersFlow
            submissionBlockedReason={
              canOnboardUser || permissionsLoading ? null : 'You no longer have permission to invite members.'
            }
            type="organization"
            entity_id={orgId}
            existingContacts={listedUsers}
            onUserAdding={(id) => markInvited(id, true)}
            onUserAdded={(id) => markInvited(id, false)}
            onUserAddError={(id, error) => {
              // Logged before the mark is cleared; clearing it removes the person's placeholder,
              // just as success does.
              logFailure('Error adding user:', error);
              markInvited(id, false);
            }}
          >
            <Button size="lg" icon={<AddUsersIcon />} busy={isInviting}>
              {isInviting ? 'Sending Invitations...' : 'Invite Member'}
            </Button>
          </AddMembersFlow>
        }
        search={field}
        trailing={
          isFiltered && (
            <HealthFilterPill onClear={() => clearHealthFilter('users')}>Without a subgroup</HealthFilterPill>
          )
        }
      />
      <MemberGrid
        orgId={orgId}
        directory={directory}
        isUncertain={isFiltered && !isKnown}
        lastCard={!searchQuery && isKnown && undiscovered.card}
        addingCount={invited.size}
        emptyText={emptyTextOf(searchQuery, isFiltered)}
        renderMember={(userId) => (
          <OrganizationMemberItem
            {...{ orgId, contextKey, userId, hasActiveSubgroups, actions }}
            isChangingRole={changing.has(userId)}
            isWaitingForRemoval={waiting.has(userId)}
            isRemoved={removed.has(userId)}
          />
        )}
      />
      {undiscovered.question}
      {dialog?.kind === 'profile' && <MemberProfileDialog user={dialog.user} onClose={closeDialog} />}
      {dialog?.kind === 'transfer' && (
        <TransferOwnershipDialog
          orgId={orgId}
          contextKey={contextKey}
          user={dialog.user}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === 'roles' && (
        <WorkspaceRoleDialog
          {...{ orgId, hasActiveSubgroups, actions }}
          userId={dialog.userId}
          isChangingRole={changing.has(dialog.userId)}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === 'team-lead' && (
        <TeamLeadDialog orgId={orgId} userId={dialog.userId} contextKey={contextKey} onClose={closeDialog} />
      )}
      {dialog?.kind === 'offboard' && (
        <ConfirmDialog
          isOpen
          title="Remove from workspace and all chats"
          message={
            <>
              Remove <strong>{fullName(cachedUser(dialog.userId)) || 'this member'}</strong> from this
              workspace and its chats? They are only removed from chats where you have admin rights over them
              in Telegram.
            </>
          }
          confirmLabel="Remove"
          confirmVariant="danger"
          onConfirm={() => void actions.removeFromAllChats(dialog.userId)}
          onClose={closeDialog}
        />
      )}
    </>
  );
});
