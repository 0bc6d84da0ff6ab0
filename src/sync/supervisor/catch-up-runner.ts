import { delay } from '../../shared/concurrency';
import { emptyPagePauseMs } from '../empty-pages';
import { requirePage } from '../graphql/sync-api';
import { workspaceTables } from '../projection/tables';
import type { IsActiveOrg, SyncCancelToken } from './cancel-token';
import type { RunnerServices } from './snapshot-runner';

const MAX_PAGES = 10_000;
const ANNOUNCE_INTERVAL_MS = 500;

/** Applies what has changed in a workspace since its cursor, up to the backend's newest change. */
export class CatchUpRunner {
  constructor(private readonly services: RunnerServices) {}

  /**
   * Leaves the workspace synced, unless it is no longer wanted. Announces new changes from time to
   * time, and at the end. Changes that came live are not announced again: every open list would read them
   * once more.
   */
  async run(orgId: string, token: SyncCancelToken, isActiveOrg: IsActiveOrg): Promise<void> {
    const { api, syncStateRepo, writer, emitter, avatarCache, clock } = this.services;
    const isWanted = () => !token.cancelled && isActiveOrg(orgId);
    const stored = syncStateRepo.get(orgId)?.cursor;
    if (!stored) throw new Error('CURSOR_MISSING');

    let cursor = stored;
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
        const { syncOrganization } = await api.syncOrganizationPage({ orgId, cursor });
        if (!isWanted()) return;
        const page = requirePage(syncOrganization, 'SYNC');
        const events = page.events ?? [];
        const next = page.nextCursor ?? cursor;
        const tip = page.tipCursor;
        const hasMoved = next !== cursor;

        if (events.length > 0) {
          if (!hasMoved) throw new Error('SYNC_CURSOR_NOT_ADVANCING');
          const cached = await avatarCache.cacheOrgEvents(events, isWanted);
          if (!isWanted()) return;
          if (writer.applyOrgEvents(orgId, cached, { advanceCursorTo: next })) hasNews = true;
        } else if (hasMoved) {
          writer.applyOrgEvents(orgId, [], { advanceCursorTo: next });
        }
        cursor = next;
        if (!tip || cursor === tip) break;

        if (clock.now() - announcedMs >= ANNOUNCE_INTERVAL_MS) announce();
        emptyPages = hasMoved ? 0 : emptyPages + 1;
        if (hasMoved) continue;
        const pauseMs = emptyPagePauseMs(emptyPages);
        if (pauseMs === null) throw new Error('SYNC_TOO_MANY_ITERATIONS');
        await delay(clock, pauseMs, token.signal);
      }
      if (isWanted()) syncStateRepo.markSynced(orgId);
    } finally {
      announce(); // the pages before a failure stay applied
    }
  }
}
