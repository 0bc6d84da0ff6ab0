/** Who leads which subgroups. Team Lead is not a workspace role, so the member list's rows lack it. */

import { useEffect, useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { Subgroup } from '../../../shared/workspace-records';
import { localDbClient } from '../../foundation/clients';
import { activeSubgroupsOf, createStore, guardSession, useOrganizationsStore } from '../../foundation/stores';
import { useWorkspaceRead } from '../common';

interface TeamLeadBadge {
  isTeamLead: boolean;
  tooltip?: string;
}

/**
 * One shared object, so that the selector in useTeamLeadBadge returns the same reference for users
 * without a stored badge and causes no extra render.
 */
const NO_BADGE: TeamLeadBadge = { isTeamLead: false };
const REREAD_DELAY_MS = 150;

const useTeamLeadBadgeStore = createStore<{ badges: Record<string, TeamLeadBadge> }>('account', () => ({
  badges: {},
}));

const teamLeadBadgeKey = (orgId: string, userId: string) => `${orgId}:${userId}`;

/**
 * Works out the badge of each given user from the membership rows and stores the ones that
 * changed. A user without a matching row gets NO_BADGE, which clears an earlier badge; users
 * outside `userIds` keep theirs.
 */
export function applyTeamLeadBadges(
  orgId: string,
  userIds: readonly string[],
  rows: ReadonlyArray<{ telegramUserId: string; entityId: string }>,
  subgroupNames: ReadonlyMap<string, string>,
): void {
  const { badges } = useTeamLeadBadgeStore.getState();
  const changed: Record<string, TeamLeadBadge> = {};
  for (const userId of userIds) {
    // A row of another user yields false and a subgroup without a known name yields undefined;
    // both turn into an empty array, which flatMap drops.
    const led = rows.flatMap(
      (row) => (row.telegramUserId === userId && subgroupNames.get(row.entityId)) || [],
    );
    // The set merges subgroups of the same name: Sales, Design, Sales becomes "- Design" and "-
    // Sales".
    const lines = [...new Set(led)].sort((a, b) => a.localeCompare(b)).map((name) => `- ${name}`);
    const badge =
      lines.length > 0 ? { isTeamLead: true, tooltip: ['Team Lead:', ...lines].join('\n') } : NO_BADGE;
    const key = teamLeadBadgeKey(orgId, userId);
    // Comparing the tooltip is enough, because it is set exactly when `isTeamLead` is true. A user
    // who has no entry and leads nothing is not stored.
    if (badges[key]?.tooltip !== badge.tooltip) changed[key] = badge;
  }
  if (Object.keys(changed).length > 0) useTeamLeadBadgeStore.setState({ badges: { ...badges, ...changed } });
}

const namesOf = (subgroups: readonly Subgroup[]) => new Map(subgroups.map(({ id, name }) => [id, name]));

export async function refreshTeamLeadBadges(orgId: string, userIds: string[]): Promise<void> {
  // Taken before the await, so that rows which arrive after the session has changed are dropped.
  const inSession = guardSession();
  const rows = await localDbClient.memberships.teamLeadForUsers(orgId, userIds);
  if (inSession())
    applyTeamLeadBadges(
      orgId,
      userIds,
      rows,
      namesOf(activeSubgroupsOf(useOrganizationsStore.getState(), orgId)),
    );
}

/** Keeps the badges of these users up to date. */
export function useTeamLeadBadges(orgId: string, userIds: readonly string[]): void {
  const subgroups = useOrganizationsStore(useShallow((state) => activeSubgroupsOf(state, orgId)));
  const { value } = useWorkspaceRead({
    orgId,
    key: useMemo(() => [...userIds].sort().join('|') || null, [userIds]),
    tables: ['memberships'],
    delayMs: REREAD_DELAY_MS,
    failure: 'Error loading team-lead badges:',
    // The ids travel with their rows, so the effect below applies rows to the users they were read
    // for, even if the prop has changed meanwhile.
    read: async () => ({
      userIds,
      rows: await localDbClient.memberships.teamLeadForUsers(orgId, [...userIds]),
    }),
  });
  // New subgroup names also run this, so a rename updates the tooltips without another read of the
  // memberships.
  useEffect(() => {
    if (value) applyTeamLeadBadges(orgId, value.userIds, value.rows, namesOf(subgroups));
  }, [orgId, value, subgroups]);
}

export function useTeamLeadBadge(orgId: string, userId: string): TeamLeadBadge {
  return useTeamLeadBadgeStore(({ badges }) => badges[teamLeadBadgeKey(orgId, userId)] ?? NO_BADGE);
}

/**
 * For event handlers: reads the current badge once, without subscribing a component.
 */
export function readTeamLeadBadge(orgId: string, userId: string): TeamLeadBadge {
  return useTeamLeadBadgeStore.getState().badges[teamLeadBadgeKey(orgId, userId)] ?? NO_BADGE;
}
