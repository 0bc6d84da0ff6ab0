/*
 * Turns choices on a member's card into server commands or dialogs, and tracks which members have
 * a command running. Role changes show at once through an overlay; a failed command clears its
 * overlay, while a successful one leaves it for useRoleReconciliation, which compares it with the
 * list's rows. Removals mark the member as waiting until the server has answered.
 */
import { useEffect, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { delay, systemClock } from '../../../shared/concurrency';
import { roleOverlayKey, useMembershipGridStore, useRoleOverlayStore } from '../../foundation/stores';
import { openPrivateChat } from '../../telegram/data';
import { changeMemberships, changeOrgMemberRole, removeOrgMember } from '../../workspace-kit/client';
import { type Attempt, cachedUser, useMarks } from './memberCommands';
import type { WorkspaceMemberActions } from './OrganizationMemberItem';
import { readTeamLeadBadge } from './teamLeadBadges';

const FADE_MS = 550;

/**
 * A profile or an ownership transfer carries the whole user; the other dialogs need only the id.
 */
type MemberDialog =
  | { kind: 'profile' | 'transfer'; user: Td.user }
  | { kind: 'roles' | 'team-lead' | 'offboard'; userId: string };

/** The commands on a workspace's members, the members with a running command, and the open dialog. */
export function useWorkspaceMemberActions(orgId: string, attempt: Attempt) {
  const [dialog, setDialog] = useState<MemberDialog | null>(null);
  const [changing, markChanging] = useMarks();
  const [waiting, markWaiting] = useMarks();
  const [removed, markRemoved] = useMarks();

  // Memoized, so the cards get the same functions while the workspace and the helpers stay the
  // same.
  const actions = useMemo(() => {
    async function sendRole(userId: string, role: string): Promise<void> {
      const { setOverlay, clearOverlay } = useRoleOverlayStore.getState();
      const key = roleOverlayKey('organization', orgId, userId);
      markChanging(userId, true);
      // Set before the request, so the new role is visible while the server works.
      setOverlay(key, role);
      if (
        !(await attempt('role', userId, () => changeOrgMemberRole(orgId, { telegram_user_id: userId, role })))
      )
        clearOverlay(key);
      markChanging(userId, false);
    }

    async function remove(userId: string): Promise<void> {
      markWaiting(userId, true);
      if (await attempt('remove', userId, () => removeOrgMember(orgId, userId))) {
        // The member is marked as removed for 550 ms, and the waiting mark outlasts that, so the
        // row stays busy until the fade is over.
        markRemoved(userId, true);
        await delay(systemClock, FADE_MS);
        markRemoved(userId, false);
      }
      markWaiting(userId, false);
    }

    async function removeFromAllChats(userId: string): Promise<void> {
      // The dialog closes before the request starts; from then on the waiting mark shows the
      // progress.
      setDialog(null);
      markWaiting(userId, true);
      await attempt('offboard', userId, () =>
        changeMemberships({ organizationId: orgId, action: 'remove', userIds: [userId] }),
      );
      markWaiting(userId, false);
    }

    const cardActions: WorkspaceMemberActions = {
      manageRoles: (userId) => setDialog({ kind: 'roles', userId }),
      changeRole(userId, role, shownRole) {
        if (role === 'owner') {
          // The transfer dialog needs the user object, so it opens only for a cached user.
          const user = cachedUser(userId);
          if (user) setDialog({ kind: 'transfer', user });
        } else if (role === 'team_lead') {
          // Team lead belongs to a subgroup, so this opens a dialog and sends no workspace role.
          setDialog({ kind: 'team-lead', userId });
        } else if (role !== shownRole || (role === 'member' && readTeamLeadBadge(orgId, userId).isTeamLead)) {
          // Choosing the shown role again sends nothing, with one exception: "member" for someone
          // with a Team Lead badge, whose stored role may already be "member", is still sent.
          void sendRole(userId, role);
        }
      },
      remove: (userId) => void remove(userId),
      askToRemoveFromAllChats: (userId) => setDialog({ kind: 'offboard', userId }),
      openProfile: (user) => setDialog({ kind: 'profile', user }),
      message: (userId) => void attempt('message', userId, () => openPrivateChat(userId)),
    };
    // The card's own action only opens the offboarding dialog; the removal itself is returned
    // beside the card actions.
    return { ...cardActions, removeFromAllChats };
  }, [orgId, attempt, markChanging, markWaiting, markRemoved]);

  return { actions, changing, waiting, removed, dialog, closeDialog: () => setDialog(null) };
}

/** An overlay also expires without a change of the list, so expired ones are dropped at this interval. */
const RECONCILE_INTERVAL_MS = 5000;

/** Drops the optimistically shown roles once the list's rows confirm them. */
export function useRoleReconciliation(orgId: string, contextKey: string): void {
  const overlay = useRoleOverlayStore((state) => state.overlay);
  const rows = useMembershipGridStore(({ contexts }) => contexts[contextKey]?.membershipsByUserId);
  useEffect(() => {
    if (overlay.size === 0) return;
    // Uses the same keys as the overlay, so that entries and rows can be matched. Without loaded
    // rows the map is empty.
    const stored = new Map(
      Object.entries(rows ?? {}).map(([userId, { role }]) => [
        roleOverlayKey('organization', orgId, userId),
        role,
      ]),
    );
    const reconcile = () => useRoleOverlayStore.getState().reconcile(stored);
    reconcile();
    const timer = setInterval(reconcile, RECONCILE_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [orgId, overlay, rows]);
}
