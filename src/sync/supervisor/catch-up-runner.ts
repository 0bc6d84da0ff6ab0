import { codedError } from '../../shared/coded-error';
import { delay } from '../../shared/concurrency';
import { emptyPagePauseMs } from '../empty-pages';
import { requirePage } from '../graphql/sync-api';
import { workspaceTables } from '../projection/tables';
import type { IsActiveOrg, SyncCancelToken } from './cancel-token';
import type { RunnerServices } from './snapshot-runner';

const MAX_PAGES = 10_000;
const ANNOUNCE_INTERVAL_MS = 500;
/** How often changes that came with gaps are asked for before the workspace is loaded anew. */
const MAX_GAPS = 3;

/** Applies what has changed in a workspace since its cursor, up to the backend's newest change. */
export class CatchUpRunner {
  /** By workspace: after which cursor changes are missing, and how often they were asked for. */
  private readonly gaps = new Map<string, { cursor: string; count: number }>();

  constructor(private readonly services: RunnerServices) {}

  /**
   * Leaves the workspace synced, unless it is no longer wanted. Announces new changes from time to
   * time, and at the end. Changes that came live are not announced again: every open list would read them
   * once more.
   */
  async run(orgId: string, token: SyncCancelToken, isActiveOrg: IsActiveOrg): Promise<void> {
    const { syncStateRepo, emitter, clock } = this.services;
    const isWanted = () => !token.cancelled && isActiveOrg(orgId);
    let cursor = syncStateRepo.get(orgId)?.cursor;
    if (!cursor) throw new Error('CURSOR_MISSING');

    let hasNews = false;
    let announcedMs = Number.NEGATIVE_INFINITY;
    const announce = () => {
      if (!hasNews) return;
      hasNews = false;
      announcedMs = clock.now();
      emitter.emitDbChanged({ orgId, tables: workspaceTables });
    };
    let emptyPages = 0;
    try {
      for (let pages = 1; isWanted(); pages++) {
        syncStateRepo.heartbeat(orgId);
        if (pages > MAX_PAGES) throw new Error('SYNC_TOO_MANY_ITERATIONS');
        const applied = await this.applyPage(orgId, cursor, isWanted);
        if (!applied) return;
        const hasMoved = applied.cursor !== cursor;
        cursor = applied.cursor;
        hasNews ||= applied.hasNews;
        if (applied.isLast) break;

        if (clock.now() - announcedMs >= ANNOUNCE_INTERVAL_MS) announce();
        emptyPages = hasMoved ? 0 : emptyPages + 1;
        if (!hasMoved) await this.pauseAfterEmptyPages(emptyPages, token);
      }
      if (isWanted()) syncStateRepo.markSynced(orgId);
    } finally {
      announce(); // the pages before a failure stay applied
    }
  }

  /** Applies the changes after the cursor; returns null once the workspace is no longer wanted. */
  private async applyPage(orgId: string, cursor: string, isWanted: () => boolean) {
    const { api, writer, avatarCache } = this.services;
    const { syncOrganization } = await api.syncOrganizationPage({ orgId, cursor });
    if (!isWanted()) return null;
    const page = requirePage(syncOrganization, 'SYNC');
    const events = page.events ?? [];
    const next = page.nextCursor ?? cursor;
    const isLast = !page.tipCursor || next === page.tipCursor;
    if (next === cursor) {
      if (events.length > 0) throw new Error('SYNC_CURSOR_NOT_ADVANCING');
      return { cursor, isLast, hasNews: false };
    }
    const cached = await avatarCache.cacheOrgEvents(events, isWanted);
    if (!isWanted()) return null;
    if (events.some((event) => event === null)) {
      writer.applyOrgEvents(orgId, cached);
      throw this.gapAfter(orgId, cursor);
    }
    this.gaps.delete(orgId);
    const hasNews = writer.applyOrgEvents(orgId, cached, { advanceCursorTo: next });
    return { cursor: next, isLast, hasNews };
  }

  /** The failure of a pass that has not got all changes: somebody may decide by what is missing. */
  private gapAfter(orgId: string, cursor: string): Error {
    const known = this.gaps.get(orgId);
    const count = known?.cursor === cursor ? known.count + 1 : 1;
    this.gaps.set(orgId, { cursor, count });
    return codedError(count < MAX_GAPS ? 'INVALID_SERVER_RESPONSE' : 'CURSOR_TOO_OLD');
  }

  private async pauseAfterEmptyPages(emptyPages: number, token: SyncCancelToken): Promise<void> {
    const pauseMs = emptyPagePauseMs(emptyPages);
    if (pauseMs === null) throw new Error('SYNC_TOO_MANY_ITERATIONS');
    await delay(this.services.clock, pauseMs, token.signal);
  }
}
