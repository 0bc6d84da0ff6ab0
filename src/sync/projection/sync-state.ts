import { type Db, prepared } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import type { OrgSyncStatus } from '../../shared/events';
import type { AccountDatabase } from '../account-database';
import { clearOrgForReload } from './tables';

/** How far the local copy of a workspace is in step with the backend. */
export interface OrgSyncStateRow {
  org_id: string;
  status: OrgSyncStatus;
  /** The backend's changes up to here are applied. */
  cursor: string | null;
  /** When a pass last reached the backend's newest change. */
  last_ok_ms: number | null;
  last_error_code: string | null;
  /** No pass runs before this time. */
  retry_at_ms: number | null;
  /** When the workspace was last loaded whole: of what was removed before, the copy may know nothing. */
  loaded_at_ms: number | null;
  updated_at_ms: number;
}

/** For each status, whether a row must have a cursor or must have none; null leaves it open. */
const cursorRule: Readonly<Record<OrgSyncStatus, 'required' | 'forbidden' | null>> = {
  UNINITIALIZED: 'forbidden',
  BASELINE_LOADING: 'forbidden',
  BASELINE_READY: 'required',
  CATCHING_UP: 'required',
  SYNCED: 'required',
  DEGRADED: null,
  REPAIRING: null,
};

/** What is wrong with a row; null when it is sound. */
function syncStateInvariantError(row: OrgSyncStateRow): string | null {
  const { status, cursor, last_error_code: errorCode } = row;
  if (!Object.hasOwn(cursorRule, status)) return `unknown status ${status}`;
  if (cursorRule[status] === 'forbidden' && cursor !== null) return `${status} must not have a cursor`;
  if (cursorRule[status] === 'required' && !cursor) return `${status} requires a cursor`;
  if (status === 'DEGRADED' && !errorCode) return 'DEGRADED requires an error code';
  return null;
}

const invariantViolation = (text: string) => new Error(`SYNC_STATE_INVARIANT: ${text}`);

function initialSyncState(orgId: string, now: number): OrgSyncStateRow {
  return {
    org_id: orgId,
    status: 'UNINITIALIZED',
    cursor: null,
    last_ok_ms: null,
    last_error_code: null,
    retry_at_ms: null,
    loaded_at_ms: null,
    updated_at_ms: now,
  };
}

export function readOrgSyncState(db: Db, orgId: string): OrgSyncStateRow | null {
  const row = prepared(db, 'SELECT * FROM org_sync_state WHERE org_id = ?').get(orgId);
  return (row as OrgSyncStateRow | undefined) ?? null;
}

/** Writes a whole row; fails, and writes nothing, when the row would be unsound. */
function writeOrgSyncState(db: Db, row: OrgSyncStateRow): OrgSyncStateRow {
  const error = syncStateInvariantError(row);
  if (error) throw invariantViolation(error);
  prepared(
    db,
    `INSERT INTO org_sync_state
       (org_id, status, cursor, last_ok_ms, last_error_code, retry_at_ms, loaded_at_ms, updated_at_ms)
     VALUES (@org_id, @status, @cursor, @last_ok_ms, @last_error_code, @retry_at_ms, @loaded_at_ms, @updated_at_ms)
     ON CONFLICT (org_id) DO UPDATE SET
       status = excluded.status, cursor = excluded.cursor, last_ok_ms = excluded.last_ok_ms,
       last_error_code = excluded.last_error_code, retry_at_ms = excluded.retry_at_ms,
       loaded_at_ms = excluded.loaded_at_ms,
       updated_at_ms = excluded.updated_at_ms`,
  ).run(row);
  return row;
}

type Change = Partial<OrgSyncStateRow>;

/** Nothing has failed and nothing waits. */
const settled = { last_error_code: null, retry_at_ms: null } as const;

/** The one writer of statuses. Every method also works on a workspace without a row, and each is one transaction. */
export class SyncStateRepository {
  constructor(
    private readonly database: AccountDatabase,
    private readonly clock: Clock,
  ) {}

  get(orgId: string): OrgSyncStateRow | null {
    return this.database.read((db) => readOrgSyncState(db, orgId));
  }

  ensureExists(orgId: string): OrgSyncStateRow {
    return this.database.commit(
      (db) => readOrgSyncState(db, orgId) ?? writeOrgSyncState(db, initialSyncState(orgId, this.clock.now())),
    );
  }

  /** Lets the next pass run at once, whatever pause an earlier failure has caused. */
  endPause(orgId: string): void {
    this.database.commit((db) =>
      prepared(db, 'UPDATE org_sync_state SET retry_at_ms = NULL WHERE org_id = ?').run(orgId),
    );
  }

  /** What is wrong with the stored row; null when it is sound or absent. */
  invariantError(orgId: string): string | null {
    const row = this.get(orgId);
    return row && syncStateInvariantError(row);
  }

  assertValid(orgId: string): OrgSyncStateRow {
    const row = this.get(orgId);
    if (!row) throw invariantViolation(`missing state for ${orgId}`);
    const error = syncStateInvariantError(row);
    if (error) throw invariantViolation(error);
    return row;
  }

  /** Makes the next pass, once the time has come, load the workspace again. */
  requestRepair(orgId: string, errorCode: string, retryAtMs: number | null = null): OrgSyncStateRow {
    return this.change(orgId, () => ({
      status: 'REPAIRING',
      last_error_code: errorCode,
      retry_at_ms: retryAtMs,
    }));
  }

  /** Empties the workspace for a repair, and notes it for the integrity audit. */
  resetForRepair(orgId: string): OrgSyncStateRow {
    return this.change(orgId, (_row, db) => {
      clearOrgForReload(db, orgId);
      prepared(
        db,
        `UPDATE org_integrity_state
         SET result = 'repairing', last_repair_attempt_ms = ?, last_error = NULL WHERE org_id = ?`,
      ).run(this.clock.now(), orgId);
      return { status: 'UNINITIALIZED', cursor: null, ...settled };
    });
  }

  beginBaseline(orgId: string): OrgSyncStateRow {
    return this.change(orgId, (_row, db) => {
      clearOrgForReload(db, orgId);
      return { status: 'BASELINE_LOADING', cursor: null, ...settled };
    });
  }

  completeBaseline(orgId: string, baselineCursor: string): OrgSyncStateRow {
    if (!baselineCursor) throw invariantViolation('baseline cursor is required');
    return this.change(orgId, ({ status }) => {
      if (status !== 'BASELINE_LOADING') {
        throw new Error(`SYNC_STATE_TRANSITION: cannot complete baseline from ${status}`);
      }
      const loaded = { cursor: baselineCursor, loaded_at_ms: this.clock.now() };
      return { status: 'BASELINE_READY', ...loaded, ...settled };
    });
  }

  beginCatchUp(orgId: string): OrgSyncStateRow {
    return this.change(orgId, ({ cursor }) => {
      if (!cursor) throw invariantViolation('catch-up requires a cursor');
      return { status: 'CATCHING_UP', ...settled };
    });
  }

  markSynced(orgId: string): OrgSyncStateRow {
    return this.change(orgId, ({ cursor }) => {
      if (!cursor) throw invariantViolation('synced state requires a cursor');
      return { status: 'SYNCED', last_ok_ms: this.clock.now(), ...settled };
    });
  }

  markDegraded(orgId: string, errorCode: string, retryAtMs: number | null): OrgSyncStateRow {
    if (!errorCode) throw invariantViolation('degraded state requires an error code');
    return this.change(orgId, () => ({
      status: 'DEGRADED',
      last_error_code: errorCode,
      retry_at_ms: retryAtMs,
    }));
  }

  /** Shows that a pass is still at work. */
  heartbeat(orgId: string): void {
    this.database.commit((db) =>
      prepared(db, 'UPDATE org_sync_state SET updated_at_ms = ? WHERE org_id = ?').run(
        this.clock.now(),
        orgId,
      ),
    );
  }

  private change(orgId: string, next: (row: OrgSyncStateRow, db: Db) => Change): OrgSyncStateRow {
    return this.database.commit((db) => {
      const now = this.clock.now();
      const row = readOrgSyncState(db, orgId) ?? initialSyncState(orgId, now);
      return writeOrgSyncState(db, { ...row, ...next(row, db), updated_at_ms: now });
    });
  }
}
