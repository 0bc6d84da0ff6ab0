/*
 * Types the page's reads of workspaces, subgroups, chats, memberships and notifications, and the
 * events that tell it about changes. A watch request answers with a first snapshot, and later ones
 * arrive as `workspace:changed` until the page unwatches. Member lists come either by `limit` and
 * `offset` as a bare array, or by cursor as a `MembershipListPage`, so the two ways of paging are
 * not interchangeable. The member count and the `containsUsers` check also return a `revision`
 * beside their result.
 */
import type { DbChangedEvent, SyncStateEvent } from '../../../shared/events';
import type {
  DashboardOverview,
  GroupChat,
  Membership,
  MembershipListPage,
  MembershipPageRequest,
  Organization,
  OrgNotification,
  OrgNotificationCacheState,
  Subgroup,
  WorkspacePresentationSnapshot,
} from '../../../shared/workspace-records';
import type { Channel } from './kinds';

/**
 * Local to these channels: the `InWorkspace` of the workspace commands is a separate type from the
 * shared code, so a field added here does not reach them. Requests where the workspace may be
 * absent, such as `workspace:watch` and `db:memberships:byUser`, spell out their own nullable
 * field instead.
 */
interface InWorkspace {
  orgId: string;
}

/**
 * The answers to these lookups are plain arrays with no promise of one entry per id or of the same
 * order. Match rows by `telegramUserId`, not by position in `userIds`; for subgroup pairs the type
 * allows several rows for one user.
 */
interface UsersInWorkspace extends InWorkspace {
  userIds: string[];
}

/** A page of the whole workspace's members. */
type MembersRequest = Pick<MembershipPageRequest, 'orgId' | 'currentUserId' | 'limit' | 'cursor' | 'filter'>;

/** What the channels of the workspaces and their synchronisation carry. */
export interface SyncInvokes {
  'quickLinks:resolveIcon': Channel<{ url: string }, string | null>;
  'workspace:retryRecovery': Channel<void, void>;
  'workspace:watch': Channel<
    { subscriptionId: string; organizationId: string | null },
    WorkspacePresentationSnapshot
  >;
  'workspace:unwatch': Channel<{ subscriptionId: string }, void>;
  'db:organizations:list': Channel<void, Organization[]>;
  'db:organizations:get': Channel<InWorkspace, Organization | undefined>;
  'db:org:subgroups:list': Channel<InWorkspace, Subgroup[]>;
  'db:subgroups:get': Channel<{ subgroupId: string }, Subgroup | undefined>;
  'db:org:groupChats:list': Channel<InWorkspace & { subgroupId?: string | null }, GroupChat[]>;
  'db:org:dashboard:overview': Channel<InWorkspace, DashboardOverview>;
  'db:org:memberships:list': Channel<InWorkspace, Membership[]>;
  'db:org:memberships:count': Channel<
    InWorkspace,
    { count: number; roleCounts: Record<string, number>; revision: number }
  >;
  'db:org:memberships:containsUsers': Channel<UsersInWorkspace, { userIds: string[]; revision: number }>;
  'db:org:memberships:listPaged': Channel<
    InWorkspace & { currentUserId?: string | null; limit?: number; offset?: number },
    Membership[]
  >;
  'db:org:memberships:listCursor': Channel<MembersRequest, MembershipListPage>;
  'db:org:memberships:listEntityCursor': Channel<MembershipPageRequest, MembershipListPage>;
  'db:org:memberships:searchCursor': Channel<MembersRequest & { query?: string | null }, MembershipListPage>;
  'db:org:memberships:searchEntityCursor': Channel<MembershipPageRequest, MembershipListPage>;
  'db:org:memberships:getSortedIndex': Channel<
    InWorkspace & { telegramUserId: string; currentUserId?: string | null },
    number | null
  >;
  'db:memberships:byUser': Channel<{ telegramUserId: string; orgId?: string | null }, Membership[]>;
  'db:org:memberships:teamLeadForUsers': Channel<
    UsersInWorkspace,
    Array<{ telegramUserId: string; entityId: string }>
  >;
  'db:org:memberships:subgroupPairsForUsers': Channel<
    UsersInWorkspace,
    Array<{ telegramUserId: string; entityId: string; role: string }>
  >;
  'db:org:memberships:subgroupCounts': Channel<InWorkspace, Array<{ entityId: string; count: number }>>;
  'db:org:memberships:subgroupMembers': Channel<
    InWorkspace & { subgroupId: string },
    Array<Omit<Membership, 'invitationStatus' | 'invitedByTelegramId' | 'invitedAt' | 'invitationNote'>>
  >;
  'db:org:notifications:list': Channel<InWorkspace, OrgNotification[]>;
  'db:org:notifications:state': Channel<InWorkspace, OrgNotificationCacheState | null>;
  'sync:setActiveOrg': Channel<InWorkspace, { ok: true }>;
  'sync:setConnectivity': Channel<{ online: boolean }, { ok: true }>;
}

/**
 * `workspace:changed` repeats the `subscriptionId` given to `workspace:watch` and carries the same
 * snapshot type as its answer, so a page with several watches can route each snapshot. None of
 * these names is also a request, so `channelKinds` must list each as `event`.
 */
export interface SyncEvents {
  'workspace:changed': { subscriptionId: string; snapshot: WorkspacePresentationSnapshot };
  'db:changed': DbChangedEvent;
  'sync:state': SyncStateEvent;
}
