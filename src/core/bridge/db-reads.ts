/*
 * Builds the object of workspace reads that a page calls, every one of which ends in a single
 * `invoke` on a `db:` channel. The channel's promise is handed back as it is, so a rejection
 * reaches the caller and nothing is retried or cached here. The only thing shared is the captured
 * `channels`, which leaves the reads free to run in any order. The two entity cursor reads stand
 * apart from the returned object because the workspace-wide variants call them with the
 * organization as the entity.
 */
import type { MembershipEntityType, MembershipPageRequest } from '../../shared/workspace-records';
import type { InvokeChannel, PayloadOf } from './contract';
import type { PageChannels } from './page-channels';

type Cursor = MembershipPageRequest['cursor'];
type Filter = MembershipPageRequest['filter'];
/**
 * Both ways of leaving a value out end as null through `??`; an empty string is not absent and
 * goes out unchanged.
 */
type Optional = string | null | undefined;

/** The workspace reads: positional arguments become the payload; an absent optional one is sent as null. */
export function createDbReads(channels: PageChannels) {
  // C is inferred from the channel literal, so the payload and the answer take the types of that
  // channel's contract. Without a payload, as in `organizations.list`, `PageChannels.invoke` sends
  // the channel name alone.
  const read = <C extends InvokeChannel>(channel: C, payload?: PayloadOf<C>) =>
    channels.invoke(channel, payload);

  // An omitted `collapseUndiscovered` goes out as false, but `undiscoveredOnLastPage` is a key of
  // the payload only when it is true, since spreading false or undefined adds nothing. With no
  // argument after the limit, the payload ends in cursor null, filter null, collapseUndiscovered
  // false.
  const listEntityCursor = (
    orgId: string,
    entityType: MembershipEntityType,
    entityId: string,
    currentUserId: Optional,
    limit: number,
    cursor?: Cursor,
    filter?: Filter,
    collapseUndiscovered?: boolean | null,
    undiscoveredOnLastPage?: boolean,
  ) =>
    read('db:org:memberships:listEntityCursor', {
      orgId,
      entityType,
      entityId,
      currentUserId: currentUserId ?? null,
      limit,
      cursor: cursor ?? null,
      filter: filter ?? null,
      collapseUndiscovered: collapseUndiscovered ?? false,
      ...(undiscoveredOnLastPage && { undiscoveredOnLastPage }),
    });

  // Here `query` comes fourth and pushes `currentUserId` to fifth place. Both may be strings, so
  // the compiler does not notice when they are swapped.
  const searchEntityCursor = (
    orgId: string,
    entityType: MembershipEntityType,
    entityId: string,
    query: string,
    currentUserId: Optional,
    limit: number,
    cursor?: Cursor,
    filter?: Filter,
  ) =>
    read('db:org:memberships:searchEntityCursor', {
      orgId,
      entityType,
      entityId,
      query,
      currentUserId: currentUserId ?? null,
      limit,
      cursor: cursor ?? null,
      filter: filter ?? null,
    });

  return {
    dashboard: {
      getOverview: (orgId: string) => read('db:org:dashboard:overview', { orgId }),
    },
    organizations: {
      list: () => read('db:organizations:list'),
      getById: (orgId: string) => read('db:organizations:get', { orgId }),
    },
    subgroups: {
      list: (orgId: string) => read('db:org:subgroups:list', { orgId }),
      getById: (subgroupId: string) => read('db:subgroups:get', { subgroupId }),
    },
    groupChats: {
      list: (orgId: string, subgroupId?: Optional) =>
        read('db:org:groupChats:list', { orgId, subgroupId: subgroupId ?? null }),
    },
    memberships: {
      list: (orgId: string) => read('db:org:memberships:list', { orgId }),
      count: (orgId: string) => read('db:org:memberships:count', { orgId }),
      // An empty `userIds` is still sent; the main process gives the answer even then.
      containsUsers: (orgId: string, userIds: string[]) =>
        read('db:org:memberships:containsUsers', { orgId, userIds }),
      // `limit` comes before `offset`, and both are plain numbers, so their order is the caller's
      // care.
      listPaged: (orgId: string, currentUserId: Optional, limit: number, offset: number) =>
        read('db:org:memberships:listPaged', { orgId, currentUserId: currentUserId ?? null, limit, offset }),
      /** `listEntityCursor` over the whole workspace. */
      listCursor: (orgId: string, currentUserId: Optional, limit: number, cursor?: Cursor) =>
        listEntityCursor(orgId, 'organization', orgId, currentUserId, limit, cursor),
      listEntityCursor,
      /** `searchEntityCursor` over the whole workspace. */
      searchCursor: (orgId: string, query: string, currentUserId: Optional, limit: number, cursor?: Cursor) =>
        searchEntityCursor(orgId, 'organization', orgId, query, currentUserId, limit, cursor),
      searchEntityCursor,
      getSortedIndex: (orgId: string, telegramUserId: string, currentUserId?: Optional) =>
        read('db:org:memberships:getSortedIndex', {
          orgId,
          telegramUserId,
          currentUserId: currentUserId ?? null,
        }),
      listByUser: (telegramUserId: string, orgId?: Optional) =>
        read('db:memberships:byUser', { telegramUserId, orgId: orgId ?? null }),
      teamLeadForUsers: (orgId: string, userIds: string[]) =>
        read('db:org:memberships:teamLeadForUsers', { orgId, userIds }),
      subgroupPairsForUsers: (orgId: string, userIds: string[]) =>
        read('db:org:memberships:subgroupPairsForUsers', { orgId, userIds }),
      subgroupCounts: (orgId: string) => read('db:org:memberships:subgroupCounts', { orgId }),
      subgroupMembers: (orgId: string, subgroupId: string) =>
        read('db:org:memberships:subgroupMembers', { orgId, subgroupId }),
    },
    notifications: {
      list: (orgId: string) => read('db:org:notifications:list', { orgId }),
      getState: (orgId: string) => read('db:org:notifications:state', { orgId }),
    },
  };
}
