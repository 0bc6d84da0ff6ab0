/*
 * Shows the members of one subgroup and carries out what the viewer does to them. The panel builds
 * one actions object and passes it to the cards and the role dialog; questions and dialogs open
 * through the panel's own state. Removals share one path that hides the card first, waits for the
 * outcome and then refreshes the directory. Cards and role dialog take their rights from the same
 * rules, fed from the grid's row in one case and from the dialog's own records in the other.
 */
import { memo, useCallback, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { subgroupMemberActions } from '../../../shared/roles';
import type { Subgroup } from '../../../shared/workspace-records';
import { localDbClient } from '../../foundation/clients';
import { fullName } from '../../foundation/format';
import { Delete, MinusCircleIcon } from '../../foundation/icons';
import { useLatest } from '../../foundation/kit';
import {
  setGridTombstone,
  useGridMembership,
  useGridUser,
  useSelectedWorkspaceStore,
  useUserStore,
} from '../../foundation/stores';
import { ConfirmDialog } from '../../foundation/ui';
import { openPrivateChat } from '../../telegram/data';
import {
  changeMemberships,
  changeSubgroupMemberRole,
  removeMemberFromEntity,
} from '../../workspace-kit/client';
import { useSubgroupRoleMap } from '../../workspace-kit/permissions';
import { useCloseWhenGone } from '../common';
import { MemberCard } from './MemberCard';
import { MemberGrid } from './MemberGrid';
import { MemberProfileDialog } from './MemberProfileDialog';
import { cachedUser, useAttempt, useMarks } from './memberCommands';
import { CANNOT_MANAGE_ROLES, RoleDialog } from './RoleDialog';
import { useDialogMember } from './useDialogMember';
import { useMembershipDirectory } from './useMembershipDirectory';

/**
 * The promises settle when the attempt is over. The components here discard them with void, since
 * progress shows through marks and hidden cards instead.
 */
interface SubgroupMemberActions {
  manageRoles(userId: string): void;
  changeRole(userId: string, role: string): Promise<void>;
  remove(userId: string): Promise<void>;
  askToRemoveFromAllChats(userId: string): void;
  openProfile(user: Td.user): void;
  message(userId: number): Promise<void>;
}

interface SubgroupMembersPanelProps {
  subgroup: Subgroup;
  /** Called after the user was taken to a chat. */
  onNavigateToChat(): void;
}

/** The members of one subgroup. A removed person's card disappears at once, and returns on failure. */
export function SubgroupMembersPanel({ subgroup, onNavigateToChat }: SubgroupMembersPanelProps) {
  const { id: subgroupId, organizationId } = subgroup;
  const directory = useMembershipDirectory({
    orgId: organizationId,
    entityType: 'subgroup',
    entityId: subgroupId,
    searchQuery: '',
    filter: null,
    collapseUndiscovered: false,
  });
  const { contextKey, refreshLoadedWindow } = directory;
  const attempt = useAttempt();
  const [changing, markChanging] = useMarks();
  // Each of the three dialogs has a state of its own, and null means that it is closed.
  const [profile, setProfile] = useState<Td.user | null>(null);
  const [leaverId, setLeaverId] = useState<string | null>(null);
  const [roleUserId, setRoleUserId] = useState<string | null>(null);
  // Read through a ref, so that a new callback from the parent does not rebuild the actions and
  // re-render the memoized cards.
  const afterNavigation = useLatest(onNavigateToChat);

  // Wraps a removal so that the card is hidden before the request starts. The removal must report
  // failure by resolving to false: a rejection would skip both the return of the card and the
  // refresh.
  const hideDuring = useCallback(
    async (userId: string, removal: () => Promise<boolean>) => {
      setGridTombstone(contextKey, userId, true);
      if (!(await removal())) setGridTombstone(contextKey, userId, false);
      // Runs after either outcome. After a success the tombstone is left in place, so the card
      // does not come back while the list is still being refreshed.
      refreshLoadedWindow();
    },
    [contextKey, refreshLoadedWindow],
  );

  // One object for all cards, rebuilt only when a dependency changes; a fresh one on every render
  // would defeat their memo.
  const actions = useMemo(
    (): SubgroupMemberActions => ({
      manageRoles: setRoleUserId,
      // The mark spans the whole attempt and is cleared without looking at the result, so the role
      // can be changed again after a failure.
      async changeRole(userId, role) {
        markChanging(userId, true);
        await attempt('role', userId, () =>
          changeSubgroupMemberRole(organizationId, subgroupId, { telegram_user_id: userId, role }),
        );
        markChanging(userId, false);
      },
      // The boolean that hideDuring waits for is the result of attempt, not that of the request
      // itself.
      remove: (userId) =>
        hideDuring(userId, () =>
          attempt('remove', userId, () =>
            removeMemberFromEntity({ organizationId, subgroupId, targetUserTelegramId: userId }),
          ),
        ),
      askToRemoveFromAllChats: setLeaverId,
      openProfile: setProfile,
      // The parent hears of a navigation only if a chat was really opened; otherwise the panel
      // stays as it is.
      async message(userId) {
        await attempt('message', userId, async () => {
          if (await openPrivateChat(userId)) afterNavigation.current();
        });
      },
    }),
    [organizationId, subgroupId, attempt, hideDuring, markChanging, afterNavigation],
  );

  // Closes the question at once, while hiding the card and the request go on without it.
  const removeFromAllChats = (userId: string) => {
    setLeaverId(null);
    void hideDuring(userId, () =>
      attempt('offboardFromSubgroup', userId, () => offboardFromSubgroup(subgroup, userId)),
    );
  };

  return (
    <>
      <MemberGrid
        orgId={organizationId}
        directory={directory}
        emptyText="No members found."
        renderMember={(userId) => (
          <SubgroupMemberItem
            {...{ subgroup, contextKey, userId, actions }}
            isChangingRole={changing.has(userId)}
          />
        )}
      />
      {roleUserId && (
        <SubgroupRoleDialog
          {...{ subgroup, actions }}
          userId={roleUserId}
          isChangingRole={changing.has(roleUserId)}
          onClose={() => setRoleUserId(null)}
        />
      )}
      {profile && (
        <MemberProfileDialog
          user={profile}
          onClose={() => setProfile(null)}
          onNavigateToChat={onNavigateToChat}
        />
      )}
      {leaverId && (
        <ConfirmDialog
          isOpen
          heading="Remove from subgroup and all chats"
          message={
            <>
              <strong>{fullName(cachedUser(leaverId))}</strong>
              <br />
              This user will only be removed from chats you own or administer over them in Telegram
            </>
          }
          confirmLabel="Okay"
          confirmVariant="danger"
          onConfirm={() => removeFromAllChats(leaverId)}
          onClose={() => setLeaverId(null)}
        />
      )}
    </>
  );
}

/** Resolves when the membership has ended; the removals in Telegram continue in the background. */
async function offboardFromSubgroup(
  { id: subgroupId, organizationId }: Subgroup,
  userId: string,
): Promise<void> {
  // Read before anything is changed, because the chats go along in the same request. If this read
  // fails, the membership is left untouched.
  const chats = await localDbClient.groupChats.list(organizationId, subgroupId);
  // Chats with any other status are left out: of three chats with one not active, two ids are
  // sent. With no active chat the list is empty, and the membership is still ended.
  const chatIds = chats.filter(({ status }) => status === 'active').map((chat) => chat.telegramChatId);
  await changeMemberships({ organizationId, subgroupId, action: 'remove', userIds: [userId], chatIds });
}

interface MemberProps {
  subgroup: Subgroup;
  userId: string;
  isChangingRole: boolean;
  actions: SubgroupMemberActions;
}

/** What the viewer may do to a member with these roles. */
function useMemberRules(
  { subgroup, userId }: MemberProps,
  targetWorkspaceRole?: string | null,
  targetSubgroupRole?: string,
) {
  // The viewer's side is read here and the member's roles come from the caller, which lets the
  // card and the dialog use different records under the same rules.
  const actorRole = useSelectedWorkspaceStore((state) => state.myRole);
  const actorUserId = useUserStore((state) => state.user_id);
  // Undefined if the map has no entry for this subgroup.
  const actorSubgroupRole = useSubgroupRoleMap(subgroup.organizationId)[subgroup.id];
  return subgroupMemberActions({
    actorRole,
    actorSubgroupRole,
    actorUserId,
    targetUserId: userId,
    targetWorkspaceRole,
    targetSubgroupRole,
  });
}

const SubgroupMemberItem = memo(function SubgroupMemberItem({
  contextKey,
  ...member
}: MemberProps & { contextKey: string }) {
  const { userId, isChangingRole, actions } = member;
  const row = useGridMembership(contextKey, userId);
  const user = useGridUser(userId);
  // The rules get the workspace role and the subgroup role separately, although the card shows
  // just one of them.
  const { assignableRoles, canRemove } = useMemberRules(member, row?.effectiveOrganizationRole, row?.role);
  // Has to follow the hooks, so that their number stays the same when the row comes or goes.
  if (!row) return null;

  const removals = [
    { label: 'Remove from subgroup', icon: <MinusCircleIcon />, onClick: () => void actions.remove(userId) },
    {
      label: 'Remove from subgroup and all chats',
      icon: <Delete />,
      destructive: true,
      onClick: () => actions.askToRemoveFromAllChats(userId),
    },
  ];
  // The effective workspace role, where there is one, is shown ahead of the role in the subgroup.
  // Managing roles is offered only if at least one role can be assigned, which differs from the
  // workspace's card.
  return (
    <MemberCard
      userId={userId}
      user={user}
      role={row.effectiveOrganizationRole ?? row.role}
      isChangingRole={isChangingRole}
      onManageRoles={assignableRoles.length > 0 ? () => actions.manageRoles(userId) : undefined}
      menuItems={canRemove ? removals : []}
      onOpenProfile={actions.openProfile}
      onMessage={(id) => void actions.message(id)}
    />
  );
});

/** The choice of a member's role in the subgroup. */
function SubgroupRoleDialog({ onClose, ...member }: MemberProps & { onClose(): void }) {
  const { subgroup, userId, isChangingRole, actions } = member;
  const user = useGridUser(userId);
  const orgId = subgroup.organizationId;
  // The subgroup is passed along so that the member's record in it comes back beside the one in
  // the workspace.
  const { inWorkspace, inSubgroup } = useDialogMember({ orgId, userId, subgroup, onClose });
  const { assignableRoles } = useMemberRules(member, inWorkspace?.role, inSubgroup?.role);
  // Waits for the subgroup record, since without it an empty list of roles might only mean that
  // the record is absent, and the notice about lost rights would mislead.
  useCloseWhenGone(Boolean(inSubgroup) && assignableRoles.length === 0, CANNOT_MANAGE_ROLES, onClose);
  if (!inSubgroup) return null;
  // Without leadsToSubgroups the dialog lists exactly the assignable roles. The role it checks is
  // the one held in the subgroup, which may differ from the workspace role on the card.
  const choices = {
    assignable: assignableRoles,
    isLoading: isChangingRole,
    onChoose: (role: string) => void actions.changeRole(userId, role),
  };
  return (
    <RoleDialog userId={userId} user={user} shownRole={inSubgroup.role} choices={choices} onClose={onClose} />
  );
}
