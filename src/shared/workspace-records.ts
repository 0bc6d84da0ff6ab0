/**
 * The records of a workspace as the backend sends them, the database keeps them and the page shows them.
 * The backend calls a workspace an organization. Ids are text, Telegram ids included. A record's `rev` grows as
 * text; a record whose `status` is "removed" stays stored, and every reader leaves it out.
 */
import type { InvitationStatus, SubgroupCapabilities, WorkspaceCapabilities, WorkspaceRole } from './roles';

type RecordStatus = 'active' | 'removed';

export interface QuickLink {
  id: string;
  displayText: string;
  url: string;
  description: string | null;
  /** The screens know "emoji", "image" and "favicon". */
  iconType: string | null;
  iconValue: string | null;
}

/** What a workspace and a subgroup have in common. Counts are the backend's own. */
interface WorkspaceUnit {
  id: string;
  name: string;
  creatorTelegramId: string | null;
  creationDate: string | number | null;
  chatsCount: number | null;
  usersCount: number | null;
  /** With "image", `avatarImage` holds the picture's address or the path of its local copy. */
  avatarType: string | null;
  avatarColor: string | null;
  avatarIcon: string | null;
  avatarImage: string | null;
  rev: string;
  status: RecordStatus;
}

export interface Organization extends WorkspaceUnit {
  subgroupsCount: number | null;
  /** Null when nobody has set any. */
  quickLinks: QuickLink[] | null;
}

export interface Subgroup extends WorkspaceUnit {
  organizationId: string;
}

export type GroupChatType = 'external' | 'internal' | 'shared';

/** A Telegram chat that a workspace manages. */
export interface GroupChat {
  id: string;
  organizationId: string;
  telegramChatId: string;
  onboardedByOrgId: string;
  onboardedByUserId: string;
  subgroupAddedByUserId: string | null;
  subgroupId: string | null;
  creationDate: string | number | null;
  type: GroupChatType;
  rev: string;
  status: RecordStatus;
}

export type MembershipEntityType = 'organization' | 'subgroup';

/** One person's place in a workspace or in one of its subgroups. */
export interface Membership {
  id: string;
  organizationId: string;
  /** The workspace's id, or the subgroup's. */
  entityId: string;
  entityType: MembershipEntityType;
  telegramUserId: string;
  /** A `WorkspaceRole` in a workspace, a `SubgroupRole` in a subgroup. */
  role: string;
  joinedAt: string | number | null;
  invitationStatus: InvitationStatus;
  invitedByTelegramId: string | null;
  invitedAt: string | number | null;
  invitationNote: string | null;
  rev: string;
  status: RecordStatus;
}

export type OrgEntityType = 'organization' | 'subgroup' | 'group_chat' | 'membership';

/** One change of a workspace. */
export interface OrgPatchEvent {
  /** Only "UPSERT" changes anything: a removed record arrives with the status "removed". */
  op: 'UPSERT' | 'REMOVE';
  entityType: OrgEntityType;
  entityId: string;
  /** Where the change stands in the workspace's stream of changes. */
  cursor: string;
  tsMs: number;
  /** The changed record with its `__typename`, or its JSON text. */
  payload: unknown;
}

/** The changes of one workspace, in the order in which they are applied. */
export interface OrgPatchBatch {
  orgId: string;
  events: OrgPatchEvent[];
}

/** Announces that a person's list of workspaces has changed. */
export interface UserOrgPatchBatch {
  telegramUserId: string;
  events: OrgPatchEvent[];
}

export function isOrgPatchBatch(value: unknown): value is OrgPatchBatch {
  const { orgId, events } = (value ?? {}) as Partial<OrgPatchBatch>;
  return Boolean(orgId) && Array.isArray(events);
}

export function isUserOrgPatchBatch(value: unknown): value is UserOrgPatchBatch {
  const { telegramUserId, events } = (value ?? {}) as Partial<UserOrgPatchBatch>;
  return Boolean(telegramUserId) && Array.isArray(events);
}

// ---------------------------------------------------------------------------------- results sent to the page

/** Counts of people, chats and what needs attention in one workspace. */
export interface DashboardOverview {
  people: {
    total: number;
    owners: number;
    admins: number;
    teamLeads: number;
    members: number;
    /** Those among all who have not answered their invitation. */
    pending: number;
  };
  /** The signed-in user's own standing in the workspace's chats. */
  chats: { total: number; owners: number; admins: number; members: number; notPart: number };
  subgrouping: { subgroups: number; categorizedChats: number; uncategorizedChats: number };
  health: { nonAdminChats: number; membersWithoutSubgroup: number; subgroupIdsWithoutTeamLead: string[] };
  /** The membership revision at the time of the read. */
  revision: number;
}

/** Where the next page of a member list starts. */
export interface MembershipListCursor {
  roleRank: number;
  /** 0 for the requesting user's own row, else 1. */
  selfRank: number;
  sortName: string;
  telegramUserId: string;
}

export interface MemberListItem extends Membership {
  /** The Telegram user object, when the client has seen that person. */
  cachedUser: Record<string, unknown> | null;
  effectiveOrganizationRole: 'owner' | 'admin' | null;
}

export interface MembershipListPage {
  items: MemberListItem[];
  nextCursor: MembershipListCursor | null;
  /** Members whom Telegram could not describe; only counted when they are kept off the pages. */
  undiscoveredCount: number;
  /** The same people once all groups that the viewer shares with the workspace were read; empty before. */
  undiscoveredMembers: Array<{ telegramUserId: string; role: string }>;
  /** Further members are still being looked up in Telegram: they are not counted yet, and no search finds them. */
  isDiscovering: boolean;
  revision: number;
}

export interface MembershipPageRequest {
  orgId: string;
  entityType: MembershipEntityType;
  entityId: string;
  currentUserId?: string | null;
  limit?: number;
  cursor: MembershipListCursor | null;
  query?: string | null;
  /** "without_subgroup" keeps the members who are in no subgroup. */
  filter: string | null;
  /** Keeps members unknown to the Telegram client off the pages and lists them apart. */
  collapseUndiscovered?: boolean;
  /** Only the last page lists them; the others just count them. They can be tens of thousands. */
  undiscoveredOnLastPage?: boolean;
}

/** One item of a workspace's change log, as stored. */
export interface OrgNotification {
  cursor: string;
  orgId: string;
  tsMs: number;
  op: string;
  entityType: string;
  entityId: string;
  payloadJson: string;
  fetchedAtMs: number;
}

export interface OrgNotificationCacheState {
  orgId: string;
  oldestLoadedCursor: string | null;
  newestLoadedCursor: string | null;
  /** Where the next older page starts. */
  nextCursor: string | null;
  /** Items with a greater cursor are unread; null when nothing was read. */
  readCursor: string | null;
  readAtMs: number | null;
  unreadCount: number;
  hasMore: number;
  updatedAtMs: number;
}

export interface WorkspaceActivityEntry {
  id: string;
  cursor: string;
  /** A whole number of any size, as text. */
  position: string;
  tsMs: number;
  /** "workspace" for every member, "contact" for those who may see the contact concerned. */
  audience: string;
  contactId: string | null;
  payload: { action?: string; actorId?: string } & Record<string, unknown>;
  unread: boolean;
}

export interface ActivityCacheView {
  /** Newest first. */
  entries: WorkspaceActivityEntry[];
  /** Absent for somebody who is no member of the workspace. */
  readPosition?: string;
  cursor: string | null;
  olderCursor: string | null;
  unreadCount: number;
}

export type RecoveryState = 'idle' | 'loading' | 'error';

export interface WorkspaceInvitation {
  organization: Organization;
  membership: {
    organizationId: string;
    telegramUserId: string;
    invitationStatus: InvitationStatus;
    invitedByTelegramId: string | null;
    invitedAt: string | number | null;
    invitationNote: string | null;
  };
}

/** Which workspaces the viewer may see, which one is open, and what they may do there. */
export interface WorkspacePresentationSnapshot {
  viewerId: string;
  /** The selected workspace. */
  organizationId: string | null;
  organizations: Organization[];
  invitations: WorkspaceInvitation[];
  /** The selected workspace's record while it is visible. */
  organization: Organization | null;
  subgroups: Subgroup[];
  groupChats: GroupChat[];
  /** The viewer's role by workspace; a member who leads a subgroup counts as "team_lead" here. */
  workspaceRoles: Record<string, string>;
  workspaceSubgroupRoles: Record<string, Record<string, string>>;
  /** The viewer's stored role in the selected workspace. */
  myRole: WorkspaceRole | null;
  /** True when the selected workspace is visible and the viewer's role there is settled. */
  resolved: boolean;
  /** The selected workspace's members, chats and subgroups are all known. */
  membershipProjectionReady: boolean;
  /** They are not, and the last attempt at loading them has failed. */
  membershipProjectionFailed: boolean;
  subgroupRoles: Record<string, string>;
  subgroupMembershipKnown: Record<string, boolean>;
  capabilities: WorkspaceCapabilities;
  subgroupCapabilities: Record<string, SubgroupCapabilities>;
  /** Whether subgroups may be deleted now, and the sentence that says why not. */
  deletion: { ready: boolean; message: string };
  recoveryState: RecoveryState;
  /** A snapshot replaces one of a lower generation, or of the same generation and a lower revision. */
  accountGeneration: number;
  revision: number;
}
