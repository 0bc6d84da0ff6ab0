import { type Db, prepared } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import { logFailure } from '../../shared/log-record';
import { isRecord } from '../../shared/records';
import type { OrgEntityType, OrgPatchEvent, QuickLink } from '../../shared/workspace-records';
import type { AccountDatabase } from '../account-database';
import {
  decodeSyncPayload,
  entityTypeFromPayload,
  normalizeGroupChatPayload,
  normalizeMembershipPayload,
  normalizeOrganizationPayload,
  normalizeSubgroupPayload,
  type Row,
} from './normalize';
import { recordTables, upsertSql, withStoredFields } from './tables';

export interface ApplyOptions {
  /** Moves the workspace's sync cursor there, in the same transaction. */
  advanceCursorTo?: string | null;
}

const normalizers: Readonly<
  Record<OrgEntityType, (payload: unknown, orgId: string, event: OrgPatchEvent) => Row>
> = {
  organization: (payload, _orgId, event) => normalizeOrganizationPayload(payload, event),
  subgroup: normalizeSubgroupPayload,
  group_chat: normalizeGroupChatPayload,
  membership: normalizeMembershipPayload,
};

/** The payload with what the backend could not tell as it is stored. */
function completePayload(db: Db, kind: OrgEntityType, payload: unknown): unknown {
  if (!isRecord(payload) || !Object.values(payload).includes(undefined)) return payload;
  // Quick links are left alone when the payload does not name them; the event tells the revision.
  const { quickLinks, ...record } = payload;
  const stored = prepared<Row>(db, `SELECT * FROM ${recordTables[kind].name} WHERE id = ?`).get(
    record.id as string,
  );
  const complete = withStoredFields(record, { ...stored, rev: undefined });
  return quickLinks === undefined ? complete : { ...complete, quickLinks };
}

function readRow(kind: OrgEntityType, payload: unknown, orgId: string, event: OrgPatchEvent): Row | null {
  try {
    return normalizers[kind](payload, orgId, event);
  } catch (error) {
    logFailure('sync.unreadable_change', error, { entity_type: kind });
    return null;
  }
}

/** Writes all changes of a workspace to the database, wherever they come from. */
export class ProjectionWriter {
  private changes = 0;

  constructor(
    private readonly database: AccountDatabase,
    private readonly clock: Clock,
  ) {}

  /** Grows with every call that has changed a record, so that a long reader can tell. */
  get revision(): number {
    return this.changes;
  }

  /**
   * Applies changes of a workspace in their order, all or none. A record that is not newer than the stored one is
   * passed over, so that changes may arrive more than once and in any order; so is one that makes no sense, which the
   * next audit finds out. Announces nothing. Returns false when every change was known already.
   */
  applyOrgEvents(orgId: string, events: readonly OrgPatchEvent[], options: ApplyOptions = {}): boolean {
    let hasNews = false;
    this.database.commit((db) => {
      const now = this.clock.now();
      const writeQuickLinks = prepareQuickLinks(db);
      for (const event of events) {
        if (applyOrgEvent(db, orgId, event, writeQuickLinks, now)) hasNews = true;
      }
      if (options.advanceCursorTo) {
        prepared(db, 'UPDATE org_sync_state SET cursor = ?, updated_at_ms = ? WHERE org_id = ?').run(
          options.advanceCursorTo,
          now,
          orgId,
        );
      }
    });
    if (hasNews) this.changes += 1;
    return hasNews;
  }

  /** Stores a workspace's quick links as the backend returned them. */
  storeQuickLinks(quickLinks: StoredQuickLinks): void {
    const isNew = this.database.commit((db) => prepareQuickLinks(db)(quickLinks, this.clock.now()));
    if (isNew) this.changes += 1;
  }
}

const newerRecord = (kind: OrgEntityType) => `excluded.rev > ${recordTables[kind].name}.rev`;

const newerRecordUpsert: Readonly<Record<OrgEntityType, string>> = {
  organization: upsertSql(recordTables.organization, newerRecord('organization'), {
    // A record that says nothing of quick links leaves the stored ones alone.
    quickLinks: 'CASE ? WHEN 1 THEN excluded.quickLinks ELSE organizations.quickLinks END',
  }),
  subgroup: upsertSql(recordTables.subgroup, newerRecord('subgroup')),
  group_chat: upsertSql(recordTables.group_chat, newerRecord('group_chat')),
  membership: upsertSql(recordTables.membership, newerRecord('membership')),
};

export interface StoredQuickLinks {
  organizationId: string;
  links: readonly QuickLink[];
  /** Whether anybody has set them; absent when that is not known. */
  linksIsSet?: boolean | null;
  revision: string;
}

/**
 * Returns what stores quick links, unless the same or newer ones are stored, and tells whether it has. To be used within
 * the caller's transaction.
 */
function prepareQuickLinks(db: Db): (quickLinks: StoredQuickLinks, updatedAtMs: number) => boolean {
  const upsert = prepared(
    db,
    `INSERT INTO organization_quick_links (organization_id, links_json, links_is_set, revision, updated_at_ms)
     VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (organization_id) DO UPDATE SET
       links_json = excluded.links_json, links_is_set = excluded.links_is_set,
       revision = excluded.revision, updated_at_ms = excluded.updated_at_ms
     WHERE excluded.revision > organization_quick_links.revision OR (
       excluded.revision = organization_quick_links.revision AND
       (excluded.links_json, excluded.links_is_set) IS NOT
         (organization_quick_links.links_json, organization_quick_links.links_is_set))`,
  );
  return ({ organizationId, links, linksIsSet, revision }, updatedAtMs) => {
    const { changes } = upsert.run(
      organizationId,
      JSON.stringify(links ?? []),
      typeof linksIsSet === 'boolean' ? Number(linksIsSet) : null,
      String(revision ?? ''),
      updatedAtMs,
    );
    return changes > 0;
  };
}

/** Returns whether the event brought anything that was not stored yet. */
function applyOrgEvent(
  db: Db,
  orgId: string,
  event: OrgPatchEvent,
  writeQuickLinks: ReturnType<typeof prepareQuickLinks>,
  now: number,
): boolean {
  const kind = entityTypeFromPayload(event);
  const payload = completePayload(db, kind, decodeSyncPayload(event.payload));
  if (event.op !== 'UPSERT' || !payload || !Object.hasOwn(normalizers, kind)) return false;
  const row = readRow(kind, payload, orgId, event);
  if (!row) return false;
  const values = recordTables[kind].columns.map((column) => row[column] ?? null);
  const upsert = prepared(db, newerRecordUpsert[kind]);
  const more = kind === 'organization' ? [Number(row.hasQuickLinks)] : [];
  const isNew = upsert.run(...values, now, ...more).changes > 0;
  if (!row.hasQuickLinks) return isNew;
  // They have a revision of their own: an older record can still bring newer links.
  const areLinksNew = writeQuickLinks(
    {
      organizationId: row.id as string,
      links: JSON.parse((row.quickLinks as string | null) ?? '[]'),
      linksIsSet: row.quickLinks !== null,
      revision: row.rev as string,
    },
    now,
  );
  return isNew || areLinksNew;
}
