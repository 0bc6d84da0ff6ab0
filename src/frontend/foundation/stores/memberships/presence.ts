import { create } from 'zustand';
import { localDbClient } from '../../clients';
import { logFailure } from '../../observability';
import { guardSession, registerReset } from '../resets';

export interface MembershipPresenceState {
  /** By workspace and user: whether the user is a member. Users that were not looked up are absent. */
  byOrganization: Record<string, Record<string, boolean>>;
  /** By workspace: the highest membership revision seen or required. */
  revisions: Record<string, number>;
}

export const useMembershipPresenceStore = create<MembershipPresenceState>(() => ({
  byOrganization: {},
  revisions: {},
}));

/** By workspace: the users of its next lookup. An entry exists exactly while that lookup is scheduled. */
const waiting = new Map<string, Set<string>>();

const revisionOf = (orgId: string) => useMembershipPresenceStore.getState().revisions[orgId] ?? 0;

/** Schedules a lookup of the users. All requests in one turn of the event loop are combined. */
export function requestMembershipPresence(
  orgId: string | null | undefined,
  userIds: readonly (string | number)[],
): void {
  if (!orgId || userIds.length === 0) return;
  if (!waiting.has(orgId)) {
    waiting.set(orgId, new Set());
    queueMicrotask(() => void resolveMembershipPresence(orgId));
  }
  for (const userId of userIds) if (userId !== '') waiting.get(orgId)?.add(String(userId));
}

/** Looks up the waiting users of a workspace. Never fails. */
async function resolveMembershipPresence(orgId: string): Promise<void> {
  const asked = [...(waiting.get(orgId) ?? [])];
  waiting.delete(orgId);
  if (asked.length === 0) return;

  const inSession = guardSession();
  const revisionAtStart = revisionOf(orgId);
  try {
    const { userIds, revision } = await localDbClient.memberships.containsUsers(orgId, asked);
    if (!inSession()) return;
    if (revision < revisionOf(orgId)) {
      // A refresh repeats lookups only for known users, and those of a first lookup are not known yet.
      if (revisionOf(orgId) > revisionAtStart) requestMembershipPresence(orgId, asked);
      return;
    }
    const members = new Set(userIds);
    const found = Object.fromEntries(asked.map((userId) => [userId, members.has(userId)]));
    useMembershipPresenceStore.setState(({ byOrganization, revisions }) => ({
      byOrganization: { ...byOrganization, [orgId]: { ...byOrganization[orgId], ...found } },
      revisions: { ...revisions, [orgId]: revision },
    }));
  } catch (error) {
    logFailure('Failed to resolve organization membership presence:', error);
  }
}

/** Memberships changed: ignores responses older than `revision` and looks up every known user again. */
export function refreshMembershipPresence(orgId: string, revision: number): void {
  const { byOrganization, revisions } = useMembershipPresenceStore.getState();
  if (revision > revisionOf(orgId)) {
    useMembershipPresenceStore.setState({ revisions: { ...revisions, [orgId]: revision } });
  }
  requestMembershipPresence(orgId, Object.keys(byOrganization[orgId] ?? {}));
}

export function refreshAllMembershipPresence(revision: number): void {
  for (const orgId of Object.keys(useMembershipPresenceStore.getState().byOrganization)) {
    refreshMembershipPresence(orgId, revision);
  }
}

function clearMembershipPresence(): void {
  waiting.clear();
  useMembershipPresenceStore.setState({ byOrganization: {}, revisions: {} });
}
registerReset('account', clearMembershipPresence);
