/*
 * Connects the page's IPC channels for workspaces, subgroups, chats, memberships and notifications
 * to the functions that read them from the database. A handler typically turns the ids it gets
 * into text, asks for the current connection and hands both to a reader. Member pages by cursor
 * take a common path, which also reports people not yet described and permits the pictures in the
 * result. Apart from answering requests, it listens to the sync state and has the member list of a
 * workspace sorted ahead of its first use.
 */
import type { FileAccessGuard } from '../../core/files';
import type { Broadcasts, ChannelRegistry } from '../../core/ipc';
import type { Db } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { MembershipPageRequest } from '../../shared/workspace-records';
import type { WorkspacePeople } from '../../telegram/runtime';
import { createDashboardOverview } from './dashboard';
import { directoryOf } from './member-directory';
import {
  countSubgroupMembers,
  countWorkspaceMembers,
  findWorkspaceMembers,
  listMembershipsOfUser,
  listSubgroupMembers,
  listSubgroupPairs,
  listTeamsLed,
  listWorkspaceMembers,
} from './membership-lookups';
import { listMembersAt, memberIndex, queryMembershipPage, workspaceList } from './membership-pages';
import { createOrgNotificationCache } from './notification-cache';
import {
  getOrganization,
  getSubgroup,
  listGroupChats,
  listOrganizations,
  listSubgroups,
} from './workspace-records';

export interface DbIpcServices {
  registry: ChannelRegistry;
  /**
   * Called anew for each request and each sync state that is acted on, so no handler holds on to a
   * connection.
   */
  getDb(): Db;
  broadcasts: Pick<Broadcasts, 'membershipRevision' | 'onSyncState'>;
  files: Pick<FileAccessGuard, 'allowEmbeddedLocalFiles'>;
  clock: Pick<Clock, 'now'>;
  /** Called when a list has members whom Telegram has not described yet. */
  onUnknownMembers(orgId: string): void;
  searchOf: WorkspacePeople['searchOf'];
}

/** Ids come from the page: an invalid one matches nothing. */
const text = (value: unknown) => String(value ?? '');

/**
 * Serves the page's reads of the workspaces from the local database alone, at once, whatever the sync is
 * doing.
 */
export function registerDbIpc(services: DbIpcServices): void {
  const { registry, getDb, broadcasts, files, clock } = services;
  // Calls the method on the registry itself, so it keeps its `this`, while the declared type still
  // ties each channel name to its request and result.
  const register: ChannelRegistry['registerIpcHandler'] = (...args) => registry.registerIpcHandler(...args);
  const revision = (orgId: unknown) => broadcasts.membershipRevision(text(orgId));
  /** Lets the page load the pictures that the result names. */
  const registerResultFiles = <T>(result: T): T => {
    // This has to happen before the result is returned, as the page may ask for the pictures as
    // soon as it has their names.
    files.allowEmbeddedLocalFiles(result);
    return result;
  };
  // The revision is read before the page is queried and goes into the query. The request is used
  // as it stands, so callers settle beforehand which list it names.
  const membershipPage = (request: MembershipPageRequest) => {
    const page = queryMembershipPage(getDb(), request, revision(request.orgId), services.searchOf);
    const hasUnknown =
      page.undiscoveredCount > 0 || page.isDiscovering || page.items.some(({ cachedUser }) => !cachedUser);
    // A single item without a cachedUser is enough, even when undiscoveredCount is 0. The page is
    // returned as it is, without waiting for the descriptions.
    if (hasUnknown) services.onUnknownMembers(request.orgId);
    return registerResultFiles(page);
  };

  // A user who opens a workspace is likely to look at its members next.
  broadcasts.onSyncState(({ orgId, status }) => {
    // These two states can be reported again and again at little cost: prepare returns at once
    // when the list is already held. It also does so while another list is being prepared; the
    // workspace is then not queued, and its list is sorted when it is first asked for.
    if (!orgId || (status !== 'CATCHING_UP' && status !== 'SYNCED')) return;
    directoryOf(getDb())
      .prepare(workspaceList(orgId))
      .catch((error) => logEvent('warn', 'sync.member_list_failed', { error }));
  });

  // The method is passed on as a bare function and would lose its `this` without bind.
  register('db:org:dashboard:overview', (_event, { orgId }) =>
    createDashboardOverview(getDb(), broadcasts.membershipRevision.bind(broadcasts)).getOverview(text(orgId)),
  );
  register('db:organizations:list', () => registerResultFiles(listOrganizations(getDb())));
  register('db:organizations:get', (_event, { orgId }) =>
    registerResultFiles(getOrganization(getDb(), text(orgId))),
  );
  register('db:org:subgroups:list', (_event, { orgId }) =>
    registerResultFiles(listSubgroups(getDb(), text(orgId))),
  );
  register('db:subgroups:get', (_event, { subgroupId }) =>
    registerResultFiles(getSubgroup(getDb(), text(subgroupId))),
  );
  register('db:org:groupChats:list', (_event, { orgId, subgroupId }) =>
    listGroupChats(getDb(), text(orgId), subgroupId),
  );

  register('db:org:memberships:list', (_event, { orgId }) => listWorkspaceMembers(getDb(), text(orgId)));
  // Count and revision are read in one synchronous step, so no other work on this thread can come
  // between them.
  register('db:org:memberships:count', (_event, { orgId }) => ({
    ...countWorkspaceMembers(getDb(), text(orgId)),
    revision: revision(orgId),
  }));
  register('db:org:memberships:containsUsers', (_event, { orgId, userIds }) => ({
    userIds: findWorkspaceMembers(getDb(), text(orgId), userIds),
    revision: revision(orgId),
  }));
  // The orgId comes after the spread so that its text form replaces the one in the request.
  register('db:org:memberships:listPaged', (_event, request) =>
    listMembersAt(getDb(), { ...request, orgId: text(request.orgId) }),
  );
  // The fields are picked one by one: entity type and id come from workspaceList, so a request on
  // this channel cannot turn to another list, and a query sent along is ignored.
  register('db:org:memberships:listCursor', (_event, { orgId, currentUserId, limit, cursor, filter }) =>
    membershipPage({ ...workspaceList(text(orgId)), currentUserId, limit, cursor, filter }),
  );
  // Here the request itself names the entity whose members are wanted, such as a subgroup.
  register('db:org:memberships:listEntityCursor', (_event, request) => membershipPage(request));
  register(
    'db:org:memberships:searchCursor',
    (_event, { orgId, currentUserId, limit, cursor, query, filter }) =>
      membershipPage({ ...workspaceList(text(orgId)), currentUserId, limit, cursor, query, filter }),
  );
  register('db:org:memberships:searchEntityCursor', (_event, request) => membershipPage(request));
  register('db:org:memberships:getSortedIndex', (_event, request) =>
    memberIndex(getDb(), { ...request, orgId: text(request.orgId) }),
  );
  // A missing orgId becomes '' in text() and then null, so the reader is told that no workspace
  // was given instead of looking for one with an empty id.
  register('db:memberships:byUser', (_event, { telegramUserId, orgId }) =>
    listMembershipsOfUser(getDb(), text(telegramUserId), text(orgId) || null),
  );
  register('db:org:memberships:teamLeadForUsers', (_event, { orgId, userIds }) =>
    listTeamsLed(getDb(), text(orgId), userIds),
  );
  register('db:org:memberships:subgroupPairsForUsers', (_event, { orgId, userIds }) =>
    listSubgroupPairs(getDb(), text(orgId), userIds),
  );
  register('db:org:memberships:subgroupCounts', (_event, { orgId }) =>
    countSubgroupMembers(getDb(), text(orgId)),
  );
  register('db:org:memberships:subgroupMembers', (_event, { orgId, subgroupId }) =>
    listSubgroupMembers(getDb(), text(orgId), text(subgroupId)),
  );

  register('db:org:notifications:list', (_event, { orgId }) =>
    createOrgNotificationCache(getDb(), clock).listByOrg(text(orgId)),
  );
  // A state that is undefined reaches the page as null.
  register(
    'db:org:notifications:state',
    (_event, { orgId }) => createOrgNotificationCache(getDb(), clock).getState(text(orgId)) ?? null,
  );
}
