/*
 * Works out from rows already read what one viewer sees and may do, without touching the database.
 * The viewer's places are grouped by workspace first, then the visible workspaces are chosen,
 * their roles settled and the selected one described; the verdict on deletion builds on that
 * description. At each step the sync state decides whether the rows stand alone or are laid over
 * the previous snapshot. That snapshot must therefore belong to the same viewer and workspace, or
 * foreign data would be carried over.
 */
import { foldText } from '../../shared/fold';
import {
  isSyncStateReadable,
  isWorkspaceRole,
  normalizeInvitationStatus,
  subgroupCapabilities,
  workspaceRoleCapabilities,
} from '../../shared/roles';
import type {
  GroupChat,
  Membership,
  Organization,
  Subgroup,
  WorkspaceInvitation,
  WorkspacePresentationSnapshot,
} from '../../shared/workspace-records';

/** All that a snapshot is made of, read at one moment. */
export interface PresentationRows {
  organizations: Organization[];
  /** The viewer's places, in every workspace and subgroup and of any status, by id. */
  memberships: Membership[];
  syncStates: Array<{ org_id: string; status: string; cursor: string | null }>;
  /** Of the selected workspace, of any status. */
  subgroups: Subgroup[];
  /**
   * Inactive chats are needed too, because they are what removes a chat carried over from the
   * previous snapshot.
   */
  groupChats: GroupChat[];
  /** The state of the viewer's contacts in the selected workspace. */
  contactState: { status: string; initialized: number } | null;
}

/**
 * The two omitted numbers are added by the caller.
 */
export type UnversionedSnapshot = Omit<WorkspacePresentationSnapshot, 'accountGeneration' | 'revision'>;

/**
 * What the viewer may see and do, from the local rows alone. While a workspace is still being loaded, what cannot be
 * read yet is taken from the previous snapshot of the same viewer and workspace, so that nothing flickers.
 */
export function buildWorkspacePresentation(
  rows: PresentationRows,
  viewerId: string,
  organizationId: string | null,
  previous: UnversionedSnapshot | null,
): UnversionedSnapshot {
  const places = groupPlaces(rows.memberships);
  const syncStates = new Map(rows.syncStates.map((state) => [state.org_id, state]));
  const isReady = (orgId: string) => isSyncStateReadable(syncStates.get(orgId));
  // The filter makes a new array, so sorting it leaves the given rows in their order.
  const active = rows.organizations.filter(({ status }) => status === 'active').sort(byNameThenId);
  const seenBefore = new Set(previous?.organizations.map(({ id }) => id));

  // A membership row decides by itself, even during loading. Without one, a workspace is shown
  // only while its state is not readable, and only if it is selected or was shown before. Once it
  // is readable, a missing row means that the viewer is not in it.
  const organizations = active.filter(({ id }) => {
    const membership = places.get(id)?.workspace;
    if (membership) return hasJoined(membership);
    return !isReady(id) && (id === organizationId || seenBefore.has(id));
  });

  const workspaceRoles: Record<string, string> = {};
  const workspaceSubgroupRoles: Record<string, Record<string, string>> = {};
  for (const { id } of organizations) {
    // Nothing is carried over for a readable workspace, otherwise roles that have since ended
    // would live on.
    const carried = isReady(id) ? undefined : previous;
    const subgroupRoles = applyPlaces(carried?.workspaceSubgroupRoles[id], places.get(id)?.subgroups);
    workspaceSubgroupRoles[id] = subgroupRoles;
    const role = places.get(id)?.workspace?.role;
    // Only a plain 'member' is raised to 'team_lead' by leading a subgroup; any other role is
    // shown as it is.
    const leadsTeam = role === 'member' && Object.values(subgroupRoles).includes('team_lead');
    // An undefined role means that no row is known yet, so the role shown before is kept. If there
    // is none either, the workspace gets no entry.
    const shownRole = role === undefined ? carried?.workspaceRoles[id] : leadsTeam ? 'team_lead' : role;
    if (shownRole !== undefined) workspaceRoles[id] = shownRole;
  }

  const { status } = syncStates.get(organizationId ?? '') ?? {};
  const selected = describeSelected(
    rows,
    organizations.find(({ id }) => id === organizationId) ?? null,
    places.get(organizationId ?? ''),
    isReady(organizationId ?? ''),
    previous,
  );
  // Trouble with the contacts alone is enough to block deletion, although
  // membershipProjectionFailed looks only at the workspace's own state.
  const isDegraded = status === 'DEGRADED' || rows.contactState?.status === 'DEGRADED';
  // Invitations are drawn from all active workspaces and not from the visible ones, because a
  // pending place keeps its workspace out of that list.
  return {
    viewerId,
    organizationId,
    organizations,
    invitations: active.flatMap((organization) => invitationTo(organization, rows.memberships)),
    ...selected,
    // Stays true during further attempts, so that the window does not flicker between them.
    membershipProjectionFailed:
      !selected.membershipProjectionReady &&
      (status === 'DEGRADED' || previous?.membershipProjectionFailed === true),
    workspaceRoles,
    workspaceSubgroupRoles,
    deletion: describeDeletion({
      mayDelete: selected.capabilities.canCreateSubgroup,
      isReady: selected.membershipProjectionReady,
      isDegraded,
      contactState: rows.contactState,
    }),
    recoveryState: 'idle',
  };
}

/** The viewer's places in one workspace. */
interface Places {
  /**
   * Absent when no row is known, which is different from a row that shows a place given up or not
   * yet accepted.
   */
  workspace?: Membership;
  subgroups: Membership[];
}

function groupPlaces(memberships: readonly Membership[]): Map<string, Places> {
  const places = new Map<string, Places>();
  for (const membership of memberships) {
    const { organizationId, entityId, entityType } = membership;
    const own = places.get(organizationId) ?? { subgroups: [] };
    places.set(organizationId, own);
    // The first workspace row wins if there are several; the rows come sorted by id, so the choice
    // is stable.
    if (entityType === 'subgroup') own.subgroups.push(membership);
    else if (entityId === organizationId) own.workspace ??= membership;
  }
  return places;
}

const hasJoined = ({ status, invitationStatus }: Membership) =>
  status === 'active' && invitationStatus === 'accepted';

/** The roles by subgroup, changed by what is known of the viewer's places. */
function applyPlaces(
  carried: Record<string, string> | undefined,
  subgroups: readonly Membership[] = [],
): Record<string, string> {
  // Works on a copy, since the carried roles belong to the previous snapshot, which must not
  // change.
  const roles = { ...carried };
  for (const { entityId, role, status } of subgroups) {
    // With { a: 'member', b: 'team_lead' } carried over, an inactive row for a and an active
    // 'member' row for b leave { b: 'member' }. Subgroups without a row keep their carried role.
    if (status === 'active') roles[entityId] = role;
    else delete roles[entityId];
  }
  return roles;
}

type SelectedPart = Pick<
  UnversionedSnapshot,
  | 'organization'
  | 'subgroups'
  | 'groupChats'
  | 'myRole'
  | 'resolved'
  | 'membershipProjectionReady'
  | 'subgroupRoles'
  | 'subgroupMembershipKnown'
  | 'capabilities'
  | 'subgroupCapabilities'
>;

/** What the viewer sees of the selected workspace; `organization` is null when they may not see it. */
function describeSelected(
  rows: PresentationRows,
  organization: Organization | null,
  places: Places | undefined,
  isReady: boolean,
  previous: UnversionedSnapshot | null,
): SelectedPart {
  const membership = places?.workspace;
  // A missing row is no sign of a lost place, so a workspace still being loaded is not treated as
  // revoked.
  const isRevoked = membership !== undefined && !hasJoined(membership);
  const isMember = organization !== null && !isRevoked;
  const carried = isReady ? null : previous;

  const ownRole = membership ? membership.role : (carried?.myRole ?? null);
  // A role that isWorkspaceRole does not accept counts as none, and the capabilities are then
  // worked out for null.
  const myRole = isMember && isWorkspaceRole(ownRole) ? ownRole : null;
  const subgroupRoles = isMember ? applyPlaces(carried?.subgroupRoles, places?.subgroups) : {};
  const subgroups = organization ? mergeRecords(carried?.subgroups, rows.subgroups) : [];
  // A row of any status makes the viewer's standing in that subgroup known, even one that says
  // they have left.
  const placedIn = new Set(places?.subgroups.map(({ entityId }) => entityId));
  // The flags tell "has no place" from "not loaded yet". Both resolved and the entries of
  // subgroupMembershipKnown stay true once the previous snapshot had them, as long as the
  // workspace or subgroup is still listed.
  return {
    organization,
    subgroups,
    groupChats: organization ? mergeRecords(carried?.groupChats, rows.groupChats) : [],
    myRole,
    resolved: organization !== null && (membership !== undefined || isReady || previous?.resolved === true),
    membershipProjectionReady: isReady,
    subgroupRoles,
    subgroupMembershipKnown: Object.fromEntries(
      subgroups.map(({ id }) => [
        id,
        isReady || previous?.subgroupMembershipKnown[id] === true || placedIn.has(id),
      ]),
    ),
    capabilities: workspaceRoleCapabilities(myRole),
    subgroupCapabilities: Object.fromEntries(
      subgroups.map(({ id }) => [id, subgroupCapabilities(myRole, subgroupRoles[id])]),
    ),
  };
}

/** The active records; those carried over keep their places. */
function mergeRecords<R extends { id: string; status: string }>(
  carried: readonly R[] = [],
  current: readonly R[],
): R[] {
  // Setting an existing key of a Map keeps its position, and new keys go to the end. With a and b
  // carried over, a current b, a new active c and an inactive a give b, c, where b holds the
  // current record.
  const records = new Map(carried.map((record) => [record.id, record]));
  for (const record of current) {
    if (record.status === 'active') records.set(record.id, record);
    else records.delete(record.id);
  }
  return [...records.values()];
}

/** The viewer's invitation to the workspace that they have not answered yet, if there is one. */
function invitationTo(organization: Organization, memberships: readonly Membership[]): WorkspaceInvitation[] {
  const membership = memberships.find(
    ({ organizationId, entityId, entityType, status }) =>
      organizationId === organization.id &&
      entityType === 'organization' &&
      entityId === organizationId &&
      status === 'active',
  );
  const invitationStatus = normalizeInvitationStatus(membership?.invitationStatus);
  // Accepted places and missing ones both give an empty list, which flatMap in the caller lets
  // vanish.
  if (!membership || invitationStatus !== 'pending') return [];
  const { organizationId, telegramUserId, invitedByTelegramId, invitedAt, invitationNote } = membership;
  return [
    {
      organization,
      membership: {
        organizationId,
        telegramUserId,
        invitationStatus,
        invitedByTelegramId: invitedByTelegramId ?? null,
        invitedAt: invitedAt ?? null,
        invitationNote: invitationNote ?? null,
      },
    },
  ];
}

/**
 * Shared with the check made at the moment of deleting, so that both refuse with the same
 * sentence.
 */
export const mayNotDeleteSubgroup = 'You do not have permission to delete this subgroup.';

/** Subgroups are only deleted while everything that hangs on them is known. */
function describeDeletion({
  mayDelete,
  isReady,
  isDegraded,
  contactState,
}: {
  mayDelete: boolean;
  isReady: boolean;
  isDegraded: boolean;
  contactState: PresentationRows['contactState'];
}): UnversionedSnapshot['deletion'] {
  // Permission is tested first, so that somebody who may not delete is not told to try again
  // later.
  if (!mayDelete) return { ready: false, message: mayNotDeleteSubgroup };
  // Must come before the test for readiness: a contact state of 'DEGRADED' would fail that one too
  // and be reported as still being prepared.
  if (isDegraded) {
    return { ready: false, message: 'Workspace data is unavailable. Please try again later.' };
  }
  // A missing contact state and an initialized value of 0 both count as not prepared.
  if (!isReady || !contactState?.initialized || contactState.status !== 'SYNCED') {
    return { ready: false, message: 'Workspace data is being prepared. Please try again shortly.' };
  }
  return { ready: true, message: '' };
}

function byNameThenId(a: { id: string; name: string }, b: { id: string; name: string }): number {
  // Equal folded names give 0, and the ids then decide, so the order does not depend on how the
  // rows arrived.
  return compareText(foldText(a.name), foldText(b.name)) || compareText(a.id, b.id);
}

/**
 * Compares by code units and not by the rules of a language, so the order is the same on every
 * system. The result is -1, 0 or 1.
 */
const compareText = (a: string, b: string) => (a < b ? -1 : Number(a > b));
