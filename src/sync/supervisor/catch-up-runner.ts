import { delay } from '../../shared/concurrency';
import { emptyPagePauseMs } from '../empty-pages';
import { requireAnswerFor, requirePage } from '../graphql/sync-api';
import { workspaceTables } from '../projection/tables';
import type { IsActiveOrg, SyncCancelToken } from './cancel-token';
import type { RunnerServices } from './snapshot-runner';
import { KeyedThrottle } from './throttle';

const MAX_PAGES = 10_000;
const ANNOUNCE_INTERVAL_MS = 500;

/** Applies what has changed in a workspace since its cursor, up to the backend's newest change. */
export class CatchUpRunner {
  private readonly throttle: KeyedThrottle;

  constructor(private readonly services: RunnerServices) {
    this.throttle = new KeyedThrottle(services.clock);
  }

  /** Returns the tables to announce at its end; none when there was no change. */
  async run(orgId: string, token: SyncCancelToken, isActiveOrg: IsActiveOrg): Promise<string[]> {
    const { api, syncStateRepo, writer, emitter, avatarCache, clock } = this.services;
    const isWanted = () => !token.cancelled && isActiveOrg(orgId);
    const stored = syncStateRepo.get(orgId)?.cursor;
    if (!stored) throw new Error('CURSOR_MISSING');

    let cursor = stored;
    let changed: string[] = [];
    let emptyPages = 0;
    for (let pages = 1; isWanted(); pages++) {
      syncStateRepo.heartbeat(orgId);
      if (pages > MAX_PAGES) throw new Error('SYNC_TOO_MANY_ITERATIONS');
      const { syncOrganization } = await api.syncOrganizationPage({ orgId, cursor });
      if (!isWanted()) break;
      const page = requirePage(syncOrganization, 'SYNC');
      requireAnswerFor(orgId, page);
      const events = page.events ?? [];
      const next = page.nextCursor ?? cursor;
      const tip = page.tipCursor;
      const hasMoved = next !== cursor;

      if (events.length > 0) {
        if (!hasMoved) throw new Error('SYNC_CURSOR_NOT_ADVANCING');
        const cached = await avatarCache.cacheOrgEvents(events, isWanted);
        if (!isWanted()) break;
        if (writer.applyOrgEvents(orgId, cached, { advanceCursorTo: next })) {
          changed = workspaceTables;
          this.throttle.throttleByKey(`dbchanged:sync:${orgId}`, ANNOUNCE_INTERVAL_MS, () =>
            emitter.emitDbChanged({ orgId, tables: workspaceTables }),
          );
        } else if (changed.length === 0) {
          // These changes came live and were announced then; every open list would read them once more.
          changed = ['org_sync_state'];
        }
      } else if (hasMoved) {
        writer.applyOrgEvents(orgId, [], { advanceCursorTo: next });
      }
      cursor = next;
      if (!tip || cursor === tip) break;

      emptyPages = hasMoved ? 0 : emptyPages + 1;
      if (hasMoved) continue;
      const pauseMs = emptyPagePauseMs(emptyPages);
      if (pauseMs === null) throw new Error('SYNC_TOO_MANY_ITERATIONS');
      await delay(clock, pauseMs, token.signal);
    }
    return changed;
  }
}
