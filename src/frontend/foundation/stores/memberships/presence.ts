import { create } from 'zustand';
import { localDbClient } from '../../clients';
import { guardSession, registerReset } from '../resets';

export interface MembershipPresenceState {
  /** By workspace and user: whether the user is a member. Users that nobody asked about are absent. */
  byOrganization: Record<string, Record<string, boolean>>;
  /** By workspace: the highest membership revision seen or demanded. */
  revisions: Record<string, number>;
}

export const useMembershipPresenceStore = create<MembershipPresenceState>(() => ({
  byOrganization: {},
  revisions: {},
}));

/** By workspace: the users of its next lookup. A workspace is here exactly while that lookup is scheduled. */
const waiting = new Map<string, Set<string>>();

const revisionOf = (orgId: string) => useMembershipPresenceStore.getState().revisions[orgId] ?? 0;

/** Has the users looked up. All requests of one turn of the event loop become one lookup. */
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
      // A refresh asks again only for users that are known, which those of a first lookup are not.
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
    console.error('Failed to resolve organization membership presence:', error);
  }
}

/** Memberships changed: answers older than `revision` no longer count, and every known user is asked again. */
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
