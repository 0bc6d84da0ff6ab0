import { createHash } from 'node:crypto';
import type { Db } from '../../services/sqlite';
import { canonicalJson } from '../../shared/canonical-json';
import type { OrgEntityType } from '../../shared/workspace-records';
import type { AccountDatabase } from '../account-database';
import { recordTables } from '../projection/tables';
import { Breather } from './breather';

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
export function stripVolatileOrgFields(payload: Record<string, unknown>): Record<string, unknown> {
  const stable: Record<string, unknown> = {};
  for (const [field, value] of Object.entries(payload)) {
    if (value === undefined || volatileFields.has(field)) continue;
    if (field !== 'quickLinks') stable[field] = value;
    else if (value !== null) stable.quickLinks = typeof value === 'string' ? parseOrKeep(value) : value;
  }
  return stable;
}

export function orgEntityHash({ entityId, entityType, payload, rev }: OrgIntegrityEntity): string {
  return sha256(canonicalJson({ entityId, entityType, payload: stripVolatileOrgFields(payload), rev }));
}

/** The hash of all entities in whatever order they come. A large workspace does not hold the event loop up. */
export async function orgRootHash(entities: readonly OrgIntegrityEntity[]): Promise<string> {
  const breather = new Breather();
  const root = createHash('sha256');
  for (const entity of await sortEntities(entities, breather)) {
    root.update(`${entity.entityType}\0${entity.entityId}\0${orgEntityHash(entity)}\n`);
    if (breather.isDue) await breather.pause();
  }
  return root.digest('hex');
}

/** One person's place, told apart from the same person's places in other subgroups. */
export function membershipEntityKey(row: Record<string, unknown>): string {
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
  const breather = new Breather();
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
      if (breather.isDue) await breather.pause();
    }
  }
  return sortEntities(entities, breather);
}

type StoredRow = Record<string, unknown> & { position: number; id: string; rev: string };

function readOrganization(db: Db, orgId: string): OrgIntegrityEntity[] {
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
const collator = new Intl.Collator('en');

function compareEntities(a: OrgIntegrityEntity, b: OrgIntegrityEntity): number {
  return collator.compare(a.entityType, b.entityType) || collator.compare(a.entityId, b.entityId);
}

const SORT_RUN = 512;
/** Comparisons between two looks at the clock. */
const MERGE_SLICE = 128;

/** A merge sort that stops for breath: sorting tens of thousands of texts by collation takes long. */
async function sortEntities(
  entities: readonly OrgIntegrityEntity[],
  breather: Breather,
): Promise<OrgIntegrityEntity[]> {
  let runs: OrgIntegrityEntity[][] = [];
  for (let start = 0; start < entities.length; start += SORT_RUN) {
    runs.push(entities.slice(start, start + SORT_RUN).sort(compareEntities));
    if (breather.isDue) await breather.pause();
  }
  while (runs.length > 1) {
    const merged: OrgIntegrityEntity[][] = [];
    for (let index = 0; index < runs.length; index += 2) {
      merged.push(await merge(runs[index] ?? [], runs[index + 1] ?? [], breather));
    }
    runs = merged;
  }
  return runs[0] ?? [];
}

async function merge(
  left: OrgIntegrityEntity[],
  right: OrgIntegrityEntity[],
  breather: Breather,
): Promise<OrgIntegrityEntity[]> {
  const [lastLeft, firstRight] = [left.at(-1), right[0]];
  if (!lastLeft || !firstRight || compareEntities(lastLeft, firstRight) <= 0) return left.concat(right);
  const merged: OrgIntegrityEntity[] = [];
  let [l, r] = [0, 0];
  while (l < left.length && r < right.length) {
    const [a, b] = [left[l] as OrgIntegrityEntity, right[r] as OrgIntegrityEntity];
    const takeLeft = compareEntities(a, b) <= 0;
    merged.push(takeLeft ? a : b);
    if (takeLeft) l += 1;
    else r += 1;
    if (merged.length % MERGE_SLICE === 0 && breather.isDue) await breather.pause();
  }
  return merged.concat(left.slice(l), right.slice(r));
}

function parseOrKeep(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}
