import { createHash } from 'node:crypto';
import { sha256 } from '../../platform/sha256';
import type { Db } from '../../services/sqlite';
import { canonicalJson } from '../../shared/canonical-json';
import type { OrgEntityType } from '../../shared/workspace-records';
import type { AccountDatabase } from '../account-database';
import { decodeSyncPayload } from '../projection/normalize';
import { recordTables } from '../projection/tables';
import { sortInSlices, TimeSlicer } from '../time-slicer';

// One hash over everything that a workspace holds. The backend computes the same one over its own records: every
// field, escape, separator and the order of entities are part of the agreement.

export const orgIntegrityHashVersion = 2;

export interface OrgIntegrityEntity {
  entityType: OrgEntityType;
  entityId: string;
  rev: string;
  payload: Record<string, unknown>;
}

/** Fields that differ between the two sides without being wrong. */
const volatileFields: ReadonlySet<string> = new Set([
  '__typename',
  'avatarImage',
  'avatarImageUrl',
  'invitationStatus',
  'invitedByTelegramId',
  'invitedAt',
  'invitationNote',
]);

/** The payload as it enters the hash. */
function stripVolatileOrgFields(payload: Record<string, unknown>): Record<string, unknown> {
  const stable: Record<string, unknown> = {};
  for (const [field, value] of Object.entries(payload)) {
    if (value === undefined || volatileFields.has(field)) continue;
    if (field !== 'quickLinks') stable[field] = value;
    else if (value !== null) stable.quickLinks = decodeSyncPayload(value);
  }
  return stable;
}

export function orgEntityHash({ entityId, entityType, payload, rev }: OrgIntegrityEntity): string {
  return sha256(canonicalJson({ entityId, entityType, payload: stripVolatileOrgFields(payload), rev }));
}

/** The hash of all entities in whatever order they come. A large workspace does not hold the event loop up. */
export async function orgRootHash(entities: readonly OrgIntegrityEntity[]): Promise<string> {
  const slicer = new TimeSlicer();
  const root = createHash('sha256');
  for (const entity of await sortInSlices(entities, compareEntities, slicer)) {
    root.update(`${entity.entityType}\0${entity.entityId}\0${orgEntityHash(entity)}\n`);
    if (slicer.isDue) await slicer.pause();
  }
  return root.digest('hex');
}

/** One person's place, told apart from the same person's places in other subgroups. */
function membershipEntityKey(row: Record<string, unknown>): string {
  const { entityType, organizationId, entityId, telegramUserId } = row;
  return [entityType, organizationId, entityType === 'subgroup' ? entityId : '', telegramUserId].join(':');
}

/** Rows read at a time. */
const READ_SLICE = 500;

/** Every entity of the workspace as stored, in the hash's order. */
export async function listLocalOrgEntities(
  database: AccountDatabase,
  orgId: string,
): Promise<OrgIntegrityEntity[]> {
  const slicer = new TimeSlicer();
  const entities = database.read((db) => readOrganization(db, orgId));
  for (const entityType of ['subgroup', 'group_chat', 'membership'] as const) {
    const { name, columns } = recordTables[entityType];
    const hashed = columns.filter((column) => !volatileFields.has(column));
    // Straight through the table: the index would sort the whole workspace again for every slice.
    const sql = `SELECT rowid AS position, ${hashed.join(', ')} FROM ${name} NOT INDEXED
      WHERE organizationId = ? AND status <> 'removed' AND rowid > ? ORDER BY rowid LIMIT ${READ_SLICE}`;
    let lastPosition = Number.MIN_SAFE_INTEGER;
    for (;;) {
      const rows = database.read((db) => db.prepare(sql).all(orgId, lastPosition)) as StoredRow[];
      for (const { position, ...payload } of rows) {
        const entityId = entityType === 'membership' ? membershipEntityKey(payload) : payload.id;
        entities.push({ entityType, entityId: String(entityId), rev: payload.rev, payload });
        lastPosition = position;
      }
      if (rows.length < READ_SLICE) break;
      if (slicer.isDue) await slicer.pause();
    }
  }
  return sortInSlices(entities, compareEntities, slicer);
}

type StoredRow = Record<string, unknown> & { position: number; id: string; rev: string };

/** The workspace's own record, if it is stored. */
export function readOrganization(db: Db, orgId: string): OrgIntegrityEntity[] {
  const hashed = recordTables.organization.columns.filter(
    (column) => !volatileFields.has(column) && column !== 'quickLinks',
  );
  const row = db
    .prepare(`SELECT ${hashed.join(', ')} FROM organizations WHERE id = ? AND status <> 'removed'`)
    .get(orgId) as StoredRow | undefined;
  if (!row) return [];
  const links = db
    .prepare('SELECT links_json, links_is_set FROM organization_quick_links WHERE organization_id = ?')
    .get(orgId) as { links_json: string; links_is_set: number | null } | undefined;
  const neverSet = !links || (links.links_is_set === 0 && links.links_json === '[]');
  const payload = { ...row, quickLinks: neverSet ? null : links.links_json };
  return [{ entityType: 'organization', entityId: row.id, rev: row.rev, payload }];
}

/** English has the collation's root order; a machine's own language would give other hashes. */
export const compareForHash = new Intl.Collator('en').compare;

function compareEntities(a: OrgIntegrityEntity, b: OrgIntegrityEntity): number {
  return compareForHash(a.entityType, b.entityType) || compareForHash(a.entityId, b.entityId);
}
