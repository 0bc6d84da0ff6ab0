/*
 * Asks the backend for one page of a workspace's activity feed and hands it to the cache
 * repository, which merges it into the account database. Calls for the same viewer and workspace
 * go through one map of running requests, so no two of them work from the same stored cursors at
 * once. Each call reads the stored state, sends the request and commits the page. Listeners are
 * told only when the commit changed something. The caller's check is repeated after each wait, so
 * a page that arrives too late is not stored.
 */
import type { Db } from '../../services/sqlite';
import { type Clock, failAfter } from '../../shared/concurrency';
import { type ActivityMode, activityOperations } from '../../shared/graphql';
import type { AccountDatabase } from '../account-database';
import type { GraphqlClient } from '../graphql/client';
import type { SyncEventEmitter } from '../supervisor/events';
import { createActivityCacheRepository, type WorkspaceActivityPage } from './activity-cache';

const REQUEST_TIMEOUT_MS = 10_000;

export interface ActivityServices {
  gql: Pick<GraphqlClient, 'request'>;
  database: AccountDatabase;
  emitter: SyncEventEmitter;
  clock: Clock;
}

/** Fills the stored activity feeds from the backend, one request at a time for each viewer and workspace. */
export class ActivityFetcher {
  private readonly running = new Map<string, Promise<void>>();

  constructor(private readonly services: ActivityServices) {}

  /**
   * Fetches what is new ("sync"), the next older page ("older"), or marks the feed as read up to the cursor, or to
   * the newest entry known ("read"). A sync is dropped while another request runs; the others wait for their turn.
   */
  async run(
    viewerId: string,
    orgId: string,
    isCurrent: () => boolean,
    mode: ActivityMode = 'sync',
    cursor?: string,
  ): Promise<void> {
    const key = `${viewerId}:${orgId}`;
    // The key is looked up again after each wait, because several callers may wake from the same
    // request and the first of them takes the place. If the awaited request fails, the waiting
    // call fails with it and sends nothing.
    for (let other = this.running.get(key); other; other = this.running.get(key)) {
      if (mode === 'sync') return;
      await other;
      if (!isCurrent()) return;
    }
    const request = this.fetch(viewerId, orgId, isCurrent, mode, cursor).finally(() => {
      this.running.delete(key);
    });
    // Nothing is awaited between the last lookup and this line, so two calls cannot both find the
    // key free.
    this.running.set(key, request);
    await request;
  }

  private async fetch(
    viewerId: string,
    orgId: string,
    isCurrent: () => boolean,
    mode: ActivityMode,
    cursor: string | undefined,
  ): Promise<void> {
    const { database, emitter, clock } = this.services;
    if (!isCurrent()) return;
    const repository = (db: Db) => createActivityCacheRepository(db, clock);
    const stored = database.read((db) => repository(db).state(viewerId, orgId));
    const storedCursor = stored?.cursor ?? null;
    if (mode === 'older' && !stored?.older_cursor) return;
    if (mode === 'read' && !storedCursor) return;

    const variables = {
      orgId,
      cursor: mode === 'read' ? (cursor ?? storedCursor) : storedCursor,
      beforeCursor: stored?.older_cursor ?? null,
    };
    // The ten seconds cover both attempts of a sync, as the retry runs inside this promise. The
    // request is not cancelled; an answer after the timeout is simply not used.
    const page = await failAfter(
      clock,
      REQUEST_TIMEOUT_MS,
      this.ask(mode, variables, isCurrent),
      () => new Error('ACTIVITY_TIMEOUT'),
    );
    if (!isCurrent()) return;
    // The cursor read before the request goes along, so that the page can be checked against the
    // state it was asked from.
    const changed = database.commit((db) => repository(db).apply(viewerId, orgId, page, mode, storedCursor));
    if (changed) emitter.emitDbChanged({ orgId, tables: ['workspace_activity_cache'] });
  }

  private async ask(
    mode: ActivityMode,
    variables: Record<string, unknown>,
    isCurrent: () => boolean,
  ): Promise<WorkspaceActivityPage> {
    const { document, rootField } = activityOperations[mode];
    const request = async (sent: Record<string, unknown>) =>
      (await this.services.gql.request<Record<string, WorkspaceActivityPage>>(document, sent))[
        rootField
      ] as WorkspaceActivityPage;
    try {
      return await request(variables);
    } catch (error) {
      const { message } = error as Error;
      const cursorIsUseless =
        message.includes('Invalid activity cursor') ||
        message.includes('Activity cursor is ahead of the feed');
      if (mode !== 'sync' || !cursorIsUseless || !isCurrent()) throw error;
      // The mark makes the repository replace the stored entries with this page instead of merging
      // the two.
      return { ...(await request({ ...variables, cursor: null })), reset: true };
    }
  }
}
