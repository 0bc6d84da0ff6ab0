import type { Clock } from '../../shared/concurrency';
import { HOUR_MS } from '../../shared/time-units';
import type { AccountDatabase } from '../account-database';
import type { IntegrityStartAnswer, SyncApi } from '../graphql/sync-api';
import type { ProjectionWriter } from '../projection/writer';
import type { DatabaseCheck } from './database-check';
import { listLocalOrgEntities, orgIntegrityHashVersion, orgRootHash, readOrganization } from './hash';

/** A workspace that was found sound is audited again after 1 to 1¼ minutes, each after its own interval. */
const MIN_INTERVAL_MS = 60_000;
const INTERVAL_SPREAD_MS = 15_000;
/** After a repair, mismatches cause no further one for an hour. */
const REPAIR_COOLDOWN_MS = HOUR_MS;
/** Rows that nobody has written may still go bad, so they are hashed now and then in any case. */
const FULL_HASH_INTERVAL_MS = HOUR_MS;
const MAX_ERROR_LENGTH = 1_000;

/** The result of a workspace's audit. */
export interface IntegrityVerdict {
  /** The same mismatch was seen twice: the workspace must be loaded again. */
  rebuildRequired: boolean;
  databaseCorrupt: boolean;
  verified: boolean;
  /** Nothing could be decided now. */
  deferred?: boolean;
  /** The backend is ahead of the audited state. */
  syncRequired?: boolean;
  quickLinksState?: 'set' | 'unset';
  /** The workspace's quick links had to be fetched first. */
  quickLinksMetadataRefreshed?: boolean;
}

type AuditResult =
  'verified' | 'repaired' | 'mismatch' | 'repair_failed' | 'database_corrupt' | 'error' | 'repairing';

interface AuditRow {
  result: AuditResult;
  audit_cursor: string | null;
  backend_root_hash: string | null;
  local_root_hash: string | null;
  last_checked_ms: number | null;
  last_repair_attempt_ms: number | null;
}

interface QuickLinksRow {
  links_is_set: number | null;
  revision: string;
}

const undecided: IntegrityVerdict = { rebuildRequired: false, databaseCorrupt: false, verified: false };
const deferredVerdict: IntegrityVerdict = { ...undecided, deferred: true };
const syncRequiredVerdict: IntegrityVerdict = { ...undecided, syncRequired: true };

/**
 * The time until a sound workspace is audited again; fixed for each workspace, so that they do not all come
 * at once.
 */
export function integrityCheckIntervalMs(orgId: string): number {
  let hash = 0;
  for (const character of orgId) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0;
  return MIN_INTERVAL_MS + (hash % INTERVAL_SPREAD_MS);
}

function decideIntegrityRebuild({
  databaseCorrupt,
  lastRepairAttemptMs,
  nowMs,
  cooldownMs,
}: {
  databaseCorrupt: boolean;
  /** 0 when there was none. */
  lastRepairAttemptMs: number;
  nowMs: number;
  cooldownMs: number;
}): { rebuildRequired: boolean; cooldownActive: boolean } {
  const cooldownActive = lastRepairAttemptMs > 0 && nowMs - lastRepairAttemptMs < cooldownMs;
  return { rebuildRequired: !databaseCorrupt && !cooldownActive, cooldownActive };
}

/** True when the last audit has found this very mismatch. */
function isRepeatedIntegrityMismatch(
  stored: AuditRow | undefined,
  { auditCursor, backendRoot, localRoot }: { auditCursor: string; backendRoot: string; localRoot: string },
): boolean {
  return (
    stored?.result === 'mismatch' &&
    stored.audit_cursor === auditCursor &&
    stored.backend_root_hash === backendRoot &&
    stored.local_root_hash === localRoot
  );
}

export interface IntegrityServices {
  api: SyncApi;
  database: AccountDatabase;
  writer: ProjectionWriter;
  clock: Clock;
  checkDatabase(): DatabaseCheck;
}

/** Proves that the local copy of a workspace is exactly what the backend holds, or finds out that it is not. */
export class IntegrityRunner {
  /** What was last found equal to the backend, and when. */
  private lastMatch: { state: string; atMs: number } | null = null;

  constructor(private readonly services: IntegrityServices) {}

  /**
   * Compares the workspace at its sync cursor; `isCurrent` turns false when the result is no longer needed.
   */
  async verify(
    orgId: string,
    cursor: string,
    isCurrent: () => boolean = () => true,
  ): Promise<IntegrityVerdict> {
    const { api, clock } = this.services;
    if (!isCurrent()) return deferredVerdict;
    const stored = this.readAudit(orgId);
    if (stored && isFresh(stored, clock.now(), integrityCheckIntervalMs(orgId))) {
      return { ...undecided, verified: true };
    }

    const quickLinks = await this.prepareQuickLinks(orgId, cursor, isCurrent);
    if ('verdict' in quickLinks) return quickLinks.verdict;

    const { integrityStart: audit } = await api.integrityStart(orgId);
    if (!isCurrent()) return deferredVerdict;
    if (Number(audit.hashVersion) !== orgIntegrityHashVersion) {
      throw new Error(
        `Unsupported integrity hash version ${audit.hashVersion}; expected ${orgIntegrityHashVersion}`,
      );
    }
    if (audit.latestTipCursor && audit.latestTipCursor !== cursor) return syncRequiredVerdict;
    if (audit.rootStatus && audit.rootStatus !== 'READY') return deferredVerdict;
    if (audit.auditCursor !== cursor) return syncRequiredVerdict;

    const { database, writer } = this.services;
    // The workspace's own record comes with the list of workspaces, not through the writer.
    const ownRecord = database.read((db) => readOrganization(db, orgId));
    const state = JSON.stringify([orgId, cursor, audit.rootHash, writer.revision, ownRecord]);
    const isKnown =
      this.lastMatch?.state === state && clock.now() - this.lastMatch.atMs < FULL_HASH_INTERVAL_MS;
    const localRoot = isKnown ? audit.rootHash : await this.computeLocalRoot(orgId);
    if (localRoot === null || !isCurrent()) return deferredVerdict;
    if (!isKnown) this.lastMatch = localRoot === audit.rootHash ? { state, atMs: clock.now() } : null;
    const comparison = { orgId, stored, audit, localRoot };
    const outcome =
      localRoot === audit.rootHash ? this.recordMatch(comparison) : this.recordMismatch(comparison);
    return { ...outcome, ...quickLinks };
  }

  /** Notes that an audit has failed. */
  recordFailure(orgId: string, error: unknown): void {
    const text = String((error as Error | null)?.message ?? error).slice(0, MAX_ERROR_LENGTH);
    this.services.database.commit((db) =>
      db
        .prepare(
          `INSERT INTO org_integrity_state
             (org_id, result, mismatch_count, consecutive_failures, last_checked_ms, last_error)
           VALUES (?, 'error', 0, 1, ?, ?)
           ON CONFLICT (org_id) DO UPDATE SET
             result = 'error', consecutive_failures = consecutive_failures + 1,
             last_checked_ms = excluded.last_checked_ms, last_error = excluded.last_error`,
        )
        .run(orgId, this.services.clock.now(), text),
    );
  }

  /** Quick links enter the hash, so they must be known, and not newer than the audited state. */
  private async prepareQuickLinks(
    orgId: string,
    cursor: string,
    isCurrent: () => boolean,
  ): Promise<
    | { verdict: IntegrityVerdict }
    | Required<Pick<IntegrityVerdict, 'quickLinksState' | 'quickLinksMetadataRefreshed'>>
  > {
    const { api, writer } = this.services;
    let row = this.readQuickLinks(orgId);
    const isKnown = () => typeof row?.links_is_set === 'number';
    const refresh = !isKnown();
    if (refresh) {
      const { organizationQuickLinks: answer } = await api.organizationQuickLinks(orgId);
      if (!isCurrent() || answer.organizationId !== orgId || typeof answer.linksIsSet !== 'boolean') {
        return { verdict: deferredVerdict };
      }
      if (answer.revision > cursor) return { verdict: syncRequiredVerdict };
      writer.storeQuickLinks(answer);
      row = this.readQuickLinks(orgId);
    }
    if (!row || !isKnown()) return { verdict: deferredVerdict };
    if (row.revision > cursor) return { verdict: syncRequiredVerdict };
    return {
      quickLinksState: row.links_is_set === 1 ? 'set' : 'unset',
      quickLinksMetadataRefreshed: refresh,
    };
  }

  /**
   * Null when something was written while the rows were read: the hash would belong to a state that never
   * existed.
   */
  private async computeLocalRoot(orgId: string): Promise<string | null> {
    const { database, writer } = this.services;
    const { revision } = writer;
    const entities = await listLocalOrgEntities(database, orgId);
    return writer.revision === revision ? orgRootHash(entities) : null;
  }

  private recordMatch({ stored, ...comparison }: Comparison): IntegrityVerdict {
    const wasBroken = stored?.result === 'mismatch' || stored?.result === 'repair_failed';
    this.writeAudit(comparison, wasBroken ? 'repaired' : 'verified', null);
    return { ...undecided, verified: true };
  }

  private recordMismatch({ stored, ...comparison }: Comparison): IntegrityVerdict {
    const { audit, localRoot } = comparison;
    const { corrupt, findings } = this.services.checkDatabase();
    const { rebuildRequired, cooldownActive } = decideIntegrityRebuild({
      databaseCorrupt: corrupt,
      lastRepairAttemptMs: stored?.last_repair_attempt_ms ?? 0,
      nowMs: this.services.clock.now(),
      cooldownMs: REPAIR_COOLDOWN_MS,
    });
    if (corrupt) this.writeAudit(comparison, 'database_corrupt', findings);
    else if (cooldownActive) this.writeAudit(comparison, 'repair_failed', 'Repair cooldown active');
    else this.writeAudit(comparison, 'mismatch', null);
    const repeated = isRepeatedIntegrityMismatch(stored, {
      auditCursor: audit.auditCursor,
      backendRoot: audit.rootHash,
      localRoot,
    });
    return { ...undecided, rebuildRequired: repeated && rebuildRequired, databaseCorrupt: corrupt };
  }

  private writeAudit(
    { orgId, audit, localRoot }: Omit<Comparison, 'stored'>,
    result: AuditResult,
    lastError: string | null,
  ): void {
    const failed = Number(result !== 'verified' && result !== 'repaired');
    this.services.database.commit((db) =>
      db
        .prepare(
          `INSERT INTO org_integrity_state
             (org_id, audit_cursor, backend_root_hash, local_root_hash, hash_version, result, mismatch_count,
              consecutive_failures, last_checked_ms, last_error)
           VALUES (@orgId, @auditCursor, @rootHash, @localRoot, @hashVersion, @result, @failed, @failed, @now,
             @lastError)
           ON CONFLICT (org_id) DO UPDATE SET
             audit_cursor = excluded.audit_cursor, backend_root_hash = excluded.backend_root_hash,
             local_root_hash = excluded.local_root_hash, hash_version = excluded.hash_version,
             result = excluded.result, mismatch_count = excluded.mismatch_count,
             consecutive_failures = CASE WHEN @failed THEN consecutive_failures + 1 ELSE 0 END,
             last_checked_ms = excluded.last_checked_ms, last_error = excluded.last_error`,
        )
        .run({
          orgId,
          auditCursor: audit.auditCursor,
          rootHash: audit.rootHash,
          hashVersion: Number(audit.hashVersion),
          localRoot,
          result,
          failed,
          now: this.services.clock.now(),
          lastError,
        }),
    );
  }

  private readAudit(orgId: string): AuditRow | undefined {
    return this.services.database.read((db) =>
      db.prepare('SELECT * FROM org_integrity_state WHERE org_id = ?').get(orgId),
    ) as AuditRow | undefined;
  }

  private readQuickLinks(orgId: string): QuickLinksRow | undefined {
    return this.services.database.read((db) =>
      db
        .prepare('SELECT links_is_set, revision FROM organization_quick_links WHERE organization_id = ?')
        .get(orgId),
    ) as QuickLinksRow | undefined;
  }
}

interface Comparison {
  orgId: string;
  stored: AuditRow | undefined;
  audit: IntegrityStartAnswer;
  localRoot: string;
}

function isFresh({ result, last_checked_ms: checkedMs }: AuditRow, now: number, intervalMs: number): boolean {
  return (result === 'verified' || result === 'repaired') && !!checkedMs && now - checkedMs < intervalMs;
}
