/** Loads the member lists from the database and keeps them current. */
import type * as Td from 'tdlib-types';
import type { DbChangedEvent } from '../../../../shared/events';
import { localDbClient, subscribeDbChanged } from '../../clients';
import { PagedList, type PagedListState } from '../../kit/pagedList';
import { registerReset } from '../resets';
import {
  createGridContext,
  type MembershipCursor,
  type MembershipGridContext,
  type MembershipGridPage,
  type MembershipGridQuery,
  type MembershipGridRow,
  membershipScopeKey,
  pruneGridContexts,
  sameMembership,
  withMembers,
  withPageFacts,
} from './gridContext';
import { recordGridEvent } from './gridDiagnostics';
import { cacheGridUsers, changeGridContext, getGridContext, useMembershipGridStore } from './gridStore';

/** The rows of each held list, by its key. */
const lists = new Map<string, PagedList<MembershipGridRow, MembershipCursor>>();
/** Thrown by a read whose response is older than an announced change. */
const OVERTAKEN = new Error('A change has overtaken this answer');
const changeListeners = new Set<(event: DbChangedEvent) => void>();
let unsubscribeDb: (() => void) | undefined;

/** Creates the list of a query unless it exists, and returns its key. Does not load anything. */
export function ensureGridContext(query: MembershipGridQuery): string {
  subscribeGridDbChanges();
  const key = membershipScopeKey(query);
  const held = getGridContext(key);
  const context = held ? { ...held, lastAccessedAt: Date.now() } : createGridContext(query);
  const { contexts } = useMembershipGridStore.getState();
  const kept = pruneGridContexts({ ...contexts, [key]: context }, query.orgId);
  useMembershipGridStore.setState({ contexts: kept });
  for (const listKey of lists.keys()) if (!(listKey in kept)) lists.delete(listKey);
  if (!lists.has(key)) lists.set(key, createList(context));
  return key;
}

function createList(query: MembershipGridContext): PagedList<MembershipGridRow, MembershipCursor> {
  const { key } = query;
  let lastPage: MembershipGridPage | null = null;
  const list: PagedList<MembershipGridRow, MembershipCursor> = new PagedList({
    pageSize: query.pageSize,
    maxPageSize: Number.MAX_SAFE_INTEGER, // the main process limits a page
    keyOf: ({ telegramUserId }) => String(telegramUserId),
    same: sameMembership,
    async readPage(cursor, limit) {
      const page = await fetchGridPage(query, cursor, limit);
      const context = lists.get(key) === list && getGridContext(key);
      if (!context) return { rows: [] };
      if (page.revision < Math.max(context.revision, context.desiredRevision)) {
        void list.reload();
        throw OVERTAKEN;
      }
      lastPage = page;
      cacheGridUsers(
        new Map(
          page.items.flatMap(({ telegramUserId, cachedUser }) =>
            cachedUser ? [[telegramUserId, cachedUser as unknown as Td.user]] : [],
          ),
        ),
      );
      return { rows: page.items.filter(({ status }) => status !== 'removed'), nextCursor: page.nextCursor };
    },
  });
  list.subscribe(() => {
    if (lists.get(key) === list)
      changeGridContext(key, (context) => withList(context, list.getState(), lastPage));
  });
  return list;
}

/** The new state of a list after a read has begun or ended, or its rows were changed. */
function withList(
  context: MembershipGridContext,
  { rows, hasMore, loaded, pending, error }: PagedListState<MembershipGridRow>,
  lastPage: MembershipGridPage | null,
): Partial<MembershipGridContext> {
  if (pending) {
    recordGridEvent(context.key, 'store_loading', { pending });
    return { loading: true, error: null };
  }
  if (error === OVERTAKEN) return {}; // it is being read again
  if (error) return { loading: false, error: error instanceof Error ? error : new Error(String(error)) };
  recordGridEvent(context.key, 'store_commit', { itemCount: rows.length, hasMore });
  return {
    ...withMembers(context, rows),
    ...(lastPage && withPageFacts(context, lastPage)),
    hasMore,
    initialized: loaded,
    loading: false,
    error: null,
  };
}

function fetchGridPage(
  context: MembershipGridQuery,
  cursor: MembershipCursor | null,
  limit: number,
): Promise<MembershipGridPage> {
  const { orgId, entityType, entityId, searchQuery, currentUserId, filter, collapseUndiscovered } = context;
  const { searchEntityCursor, listEntityCursor } = localDbClient.memberships;
  const entity = [orgId, entityType, entityId] as const;
  // Their card is shown after the last member; updating it with every page would drop frames while scrolling.
  const undiscoveredOnLastPage = collapseUndiscovered;
  return searchQuery
    ? searchEntityCursor(...entity, searchQuery, currentUserId, limit, cursor, filter)
    : listEntityCursor(
        ...entity,
        currentUserId,
        limit,
        cursor,
        filter,
        collapseUndiscovered,
        undiscoveredOnLastPage,
      );
}

/**
 * Appends the next page or, with `replace`, reads the list again from its start, at least `requestedCount`
 * rows of it. Resolves to whether rows were loaded; a failure is stored in the list's `error`.
 */
export async function loadGridPage(key: string, replace = false, requestedCount = 0): Promise<boolean> {
  const list = lists.get(key);
  if (!list) return false;
  const before = list.getState();
  await (replace ? list.reload(requestedCount) : list.loadMore());
  return list.getState() !== before && !list.getState().error;
}

/** Replaces a list's rows with what `change` makes of them. */
export function updateGridMemberships(
  key: string,
  change: (rows: readonly MembershipGridRow[]) => readonly MembershipGridRow[],
): void {
  lists.get(key)?.update(change);
}

/** Requires at least `revision` of a workspace's lists, and reloads those in use. */
function invalidateOrgGrids(orgId: string, revision = 0): void {
  const { contexts } = useMembershipGridStore.getState();
  const stale = Object.values(contexts)
    .filter((context) => context.orgId === orgId)
    .map((context) => ({ ...context, desiredRevision: Math.max(context.desiredRevision, revision) }));
  if (stale.length === 0) return;
  useMembershipGridStore.setState({
    contexts: { ...contexts, ...Object.fromEntries(stale.map((context) => [context.key, context])) },
  });
  for (const { key, initialized, loading } of stale) {
    if (initialized || loading) void lists.get(key)?.reload();
  }
}

function handleDbChanged(event: DbChangedEvent): void {
  if (event.tables.length > 0 && !event.tables.includes('memberships')) return;
  const held = Object.values(useMembershipGridStore.getState().contexts).map(({ orgId }) => orgId);
  for (const orgId of new Set(event.orgId ? [event.orgId] : held)) invalidateOrgGrids(orgId, event.revision);
  for (const listener of [...changeListeners]) listener(event);
}

/** Updates the lists when memberships change, until sign-out. Returns a function to remove the listener. */
export function subscribeGridDbChanges(listener?: (event: DbChangedEvent) => void): () => void {
  if (listener) changeListeners.add(listener);
  unsubscribeDb ??= subscribeDbChanged(handleDbChanged);
  return () => {
    if (listener) changeListeners.delete(listener);
  };
}

function resetMembershipGrids(): void {
  lists.clear();
  changeListeners.clear();
  unsubscribeDb?.();
  unsubscribeDb = undefined;
  useMembershipGridStore.setState({ contexts: {}, usersById: {} });
}
registerReset('account', resetMembershipGrids);
