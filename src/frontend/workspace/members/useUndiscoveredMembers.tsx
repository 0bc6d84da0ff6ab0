/*
 * Builds two elements for a member list: a card that counts the undiscovered members, and a dialog
 * that confirms their removal. The menu item stores the removable ids, which opens the dialog;
 * confirming removes them one after another through `attempt` and then reloads the list.
 */
import { useMemo, useState } from 'react';
import { memberRoleAssignmentRules } from '../../../shared/roles';
import { Delete } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { ConfirmDialog } from '../../foundation/ui';
import { removeOrgMember } from '../../workspace-kit/client';
import { BusyCardOverlay } from '../common';
import { UndiscoveredUsersCard } from './MemberCard';
import { type Attempt, cachedUser } from './memberCommands';
import type { MembershipDirectory } from './useMembershipDirectory';

/** The card for members whose Telegram accounts are unknown here, and the confirmation of their removal. */
export function useUndiscoveredMembers(orgId: string, directory: MembershipDirectory, attempt: Attempt) {
  const { initialized, hasMore, undiscoveredCount, undiscoveredMembers, refreshLoadedWindow } = directory;
  const actorRole = useSelectedWorkspaceStore((state) => state.myRole);
  const actorUserId = useUserStore((state) => state.user_id);
  const [asked, setAsked] = useState<readonly string[] | null>(null);
  // The card waits until the last page is loaded, so it does not appear in a list that still
  // grows.
  const isShown = initialized && !hasMore && undiscoveredCount > 0;

  // Leaves out the current user and members whom the actor's role may not remove, so the dialog
  // can name fewer people than the card counts.
  const removable = useMemo(
    () =>
      undiscoveredMembers
        .filter(
          ({ telegramUserId: targetUserId, role: targetRole }) =>
            targetUserId !== actorUserId &&
            memberRoleAssignmentRules({ actorUserId, actorRole, targetUserId, targetRole }).canRemove,
        )
        .map(({ telegramUserId }) => telegramUserId),
    [undiscoveredMembers, actorUserId, actorRole],
  );
  const removal = useAsyncAction(async (userIds: readonly string[]) => {
    setAsked(null);
    await attempt('removeUndiscovered', null, async () => {
      const failures: unknown[] = [];
      // One request at a time. A failure is kept and the loop goes on, so one refused removal does
      // not stop the rest.
      for (const userId of userIds) {
        if (cachedUser(userId)) continue; // discovered since then
        await removeOrgMember(orgId, userId).catch((error) => failures.push(error));
      }
      // `attempt` learns of the first failure only.
      if (failures.length > 0) throw failures[0];
    });
    // Some removals may have succeeded even if others failed, so the list is reloaded without
    // looking at the result.
    refreshLoadedWindow();
  });

  const menuItems =
    removable.length > 0
      ? [
          {
            label: 'Remove from workspace',
            icon: <Delete />,
            destructive: true,
            // Keeps the ids as they are at the click; the question and the removal use this list
            // even if `removable` changes while the dialog is open.
            onClick: () => setAsked(removable),
          },
        ]
      : [];
  const whom = asked?.length === 1 ? 'the 1 undiscovered user' : `all ${asked?.length} undiscovered users`;
  return {
    card: isShown && (
      <BusyCardOverlay isWaitingForServer={removal.busy}>
        <UndiscoveredUsersCard count={undiscoveredCount} menuItems={menuItems} />
      </BusyCardOverlay>
    ),
    question: (
      <ConfirmDialog
        isOpen={asked !== null}
        title="Remove from workspace"
        message={`This removes ${whom} from this workspace.`}
        confirmLabel="Remove"
        confirmVariant="danger"
        onConfirm={() => removal.run(asked ?? [])}
        onClose={() => setAsked(null)}
      />
    ),
  };
}
