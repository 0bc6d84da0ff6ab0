/** Fills the member lists from the database and keeps them current, one read at a time for each. */
import type * as Td from 'tdlib-types';
import type { DbChangedEvent } from '../../../../shared/events';
import { localDbClient, subscribeDbChanged } from '../../clients';
import { registerReset } from '../resets';
import {
  createGridContext,
  type MembershipCursor,
  type MembershipGridContext,
  type MembershipGridPage,
  type MembershipGridQuery,
  membershipScopeKey,
  mergeGridUsers,
  pruneGridContexts,
  withGridPage,
} from './gridContext';
import { recordGridEvent } from './gridDiagnostics';
import { changeGridContext, getGridContext, useMembershipGridStore } from './gridStore';

interface GridLoadState {
  inFlight: Promise<boolean>;
  activeRequestedCount: number;
  activeDesiredRevision: number;
  /** The rows of the one re-read that follows this read; 0 when none is needed. */
  pendingReplaceCount: number;
}

/** The running reads, by the generation of their list. */
const loads = new Map<number, GridLoadState>();
const changeListeners = new Set<(event: DbChangedEvent) => void>();
let unsubscribeDb: (() => void) | undefined;
let lastGeneration = 0;

/** Creates the list of a query unless it exists, and returns its key. Reads nothing. */
export function ensureGridContext(query: MembershipGridQuery): string {
  subscribeGridDbChanges();
  const key = membershipScopeKey(query);
  const held = getGridContext(key);
  const context = held ? { ...held, lastAccessedAt: Date.now() } : createGridContext(query, ++lastGeneration);
  useMembershipGridStore.setState(({ contexts }) => ({
    contexts: pruneGridContexts({ ...contexts, [key]: context }, query.orgId),
  }));
  return key;
}

function fetchGridPage(
  context: MembershipGridQuery,
  cursor: MembershipCursor | null,
  limit: number,
): Promise<MembershipGridPage> {
  const { orgId, entityType, entityId, searchQuery, currentUserId, filter, collapseUndiscovered } = context;
  const { searchEntityCursor, listEntityCursor } = localDbClient.memberships;
  const entity = [orgId, entityType, entityId] as const;
  // Their card stands after the last member; with every page they would cost frames while it scrolls.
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

/** The top of a list. The main process caps a page, and a re-read must not shorten a list that is longer. */
async function fetchGridWindow(context: MembershipGridContext, count: number): Promise<MembershipGridPage> {
  const top = { ...(await fetchGridPage(context, null, count)) };
  const shown = Math.min(count, context.orderedUserIds.length);
  while (top.nextCursor && top.items.length < shown) {
    const page = await fetchGridPage(context, top.nextCursor, count - top.items.length);
    if (page.items.length === 0) break;
    top.items = [...top.items, ...page.items];
    top.nextCursor = page.nextCursor;
  }
  return top;
}

/**
 * Appends the next page or, with `replace`, reads the list again from its start. Resolves to whether a page was
 * committed; a failure goes into the list's `error`. A call during a read joins it.
 */
export function loadGridPage(key: string, replace = false, requestedCount = 0): Promise<boolean> {
  const context = getGridContext(key);
  if (!context || (!replace && !context.hasMore)) return Promise.resolve(false);
  const { generation, pageSize, desiredRevision } = context;
  const limit = replace ? Math.max(requestedCount, context.orderedUserIds.length, pageSize) : pageSize;

  const running = loads.get(generation);
  if (running) {
    const needsMore =
      requestedCount > running.activeRequestedCount || desiredRevision > running.activeDesiredRevision;
    if (replace && needsMore) running.pendingReplaceCount = Math.max(running.pendingReplaceCount, limit);
    return running.inFlight;
  }

  const load: GridLoadState = {
    inFlight: readAndCommit(context, replace, limit).finally(() => {
      loads.delete(generation);
      const current = sameList(context);
      if (current?.loading) changeGridContext(key, () => ({ loading: false }));
      if (current && load.pendingReplaceCount > 0) void loadGridPage(key, true, load.pendingReplaceCount);
    }),
    activeRequestedCount: limit,
    activeDesiredRevision: desiredRevision,
    pendingReplaceCount: 0,
  };
  loads.set(generation, load);
  recordGridEvent(key, 'store_loading', { replace, requestedCount: limit, generation });
  changeGridContext(key, () => ({ loading: true, error: null }));
  return load.inFlight;
}

/** The list as it is now, unless it was evicted or reset since. */
function sameList({ key, generation }: MembershipGridContext): MembershipGridContext | undefined {
  const current = getGridContext(key);
  return current?.generation === generation ? current : undefined;
}

async function readAndCommit(
  asked: MembershipGridContext,
  replace: boolean,
  limit: number,
): Promise<boolean> {
  const { key } = asked;
  let answer: MembershipGridPage;
  try {
    answer = await (replace ? fetchGridWindow(asked, limit) : fetchGridPage(asked, asked.cursor, limit));
  } catch (failure) {
    const error = failure instanceof Error ? failure : new Error(String(failure));
    if (sameList(asked)) changeGridContext(key, () => ({ error, loading: false }));
    return false;
  }

  const context = sameList(asked);
  // Whatever raised the desired revision during the read has also asked for the re-read.
  if (!context || answer.revision < Math.max(context.revision, context.desiredRevision)) return false;

  const page = { ...answer, items: answer.items.filter((row) => row.status !== 'removed') };
  const users = page.items
    .filter((row) => row.cachedUser)
    .map((row) => [row.telegramUserId, row.cachedUser as unknown as Td.user] as const);
  const committed = withGridPage(context, page, replace);
  useMembershipGridStore.setState(({ contexts, usersById }) => ({
    contexts: { ...contexts, [key]: committed },
    usersById: mergeGridUsers(usersById, users),
  }));
  recordGridEvent(key, 'store_commit', {
    replace,
    itemCount: page.items.length,
    revision: page.revision,
    hasNextCursor: committed.hasMore,
  });
  return true;
}

/** Demands at least `revision` of a workspace's lists, and reads again those that are in use. */
function invalidateOrgGrids(orgId: string, revision = 0): void {
  const { contexts } = useMembershipGridStore.getState();
  const stale = Object.values(contexts)
    .filter((context) => context.orgId === orgId)
    .map((context) => ({ ...context, desiredRevision: Math.max(context.desiredRevision, revision) }));
  if (stale.length === 0) return;
  useMembershipGridStore.setState({
    contexts: { ...contexts, ...Object.fromEntries(stale.map((context) => [context.key, context])) },
  });
  for (const { key, initialized, loading, orderedUserIds, pageSize } of stale) {
    if (initialized || loading) void loadGridPage(key, true, Math.max(orderedUserIds.length, pageSize));
  }
}

function handleDbChanged(event: DbChangedEvent): void {
  if (event.tables.length > 0 && !event.tables.includes('memberships')) return;
  const held = Object.values(useMembershipGridStore.getState().contexts).map(({ orgId }) => orgId);
  for (const orgId of new Set(event.orgId ? [event.orgId] : held)) invalidateOrgGrids(orgId, event.revision);
  for (const listener of [...changeListeners]) listener(event);
}

/** Makes the lists follow changes of memberships until sign-out. Returns a function that removes the listener. */
export function subscribeGridDbChanges(listener?: (event: DbChangedEvent) => void): () => void {
  if (listener) changeListeners.add(listener);
  unsubscribeDb ??= subscribeDbChanged(handleDbChanged);
  return () => {
    if (listener) changeListeners.delete(listener);
  };
}

function resetMembershipGrids(): void {
  loads.clear();
  changeListeners.clear();
  unsubscribeDb?.();
  unsubscribeDb = undefined;
  useMembershipGridStore.setState({ contexts: {}, usersById: {} });
}
registerReset('account', resetMembershipGrids);
