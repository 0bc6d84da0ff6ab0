import { contactTables } from '../../core/account';
import type { Db } from '../../services/sqlite';
import type { OrgEntityType } from '../../shared/workspace-records';

const unitColumns = [
  'name',
  'creatorTelegramId',
  'creationDate',
  'chatsCount',
  'usersCount',
  'avatarType',
  'avatarColor',
  'avatarIcon',
  'avatarImage',
];

interface RecordTable {
  name: string;
  /** All columns but `updated_at_ms`: the fields of the record. */
  columns: readonly string[];
}

/** Where each kind of workspace record is kept. */
export const recordTables: Readonly<Record<OrgEntityType, RecordTable>> = {
  organization: {
    name: 'organizations',
    columns: ['id', ...unitColumns, 'subgroupsCount', 'quickLinks', 'rev', 'status'],
  },
  subgroup: { name: 'subgroups', columns: ['id', 'organizationId', ...unitColumns, 'rev', 'status'] },
  group_chat: {
    name: 'group_chats',
    columns: [
      'id',
      'organizationId',
      'telegramChatId',
      'onboardedByOrgId',
      'onboardedByUserId',
      'subgroupId',
      'subgroupAddedByUserId',
      'creationDate',
      'type',
      'rev',
      'status',
    ],
  },
  membership: {
    name: 'memberships',
    columns: [
      'id',
      'organizationId',
      'entityId',
      'entityType',
      'telegramUserId',
      'role',
      'joinedAt',
      'invitationStatus',
      'invitedByTelegramId',
      'invitedAt',
      'invitationNote',
      'rev',
      'status',
    ],
  },
};

/** The tables that an announcement of a change of the whole workspace names. */
export const workspaceTables = [
  'organizations',
  'organization_quick_links',
  'subgroups',
  'group_chats',
  'memberships',
  'org_sync_state',
];

/** Forgets what the program knows of a workspace's contacts. */
export function clearContactProjection(db: Db, orgId: string): void {
  const existing = new Set(db.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all());
  for (const table of contactTables) {
    if (existing.has(table)) db.prepare(`DELETE FROM ${table} WHERE organization_id = ?`).run(orgId);
  }
}

/** Forgets what a workspace is made up of, but neither the workspace itself nor its contacts. */
export function clearOrgStructure(db: Db, orgId: string): void {
  clearOrgRecords(db, orgId);
  db.prepare('DELETE FROM memberships WHERE organizationId = ?').run(orgId);
}

/**
 * The same before the workspace is loaded again. Who was removed stays on record: a load names only the present
 * members, and an earlier decision to add somebody gives way to their removal.
 */
export function clearOrgForReload(db: Db, orgId: string): void {
  clearOrgRecords(db, orgId);
  db.prepare("DELETE FROM memberships WHERE organizationId = ? AND status IS NOT 'removed'").run(orgId);
}

function clearOrgRecords(db: Db, orgId: string): void {
  for (const [table, column] of [
    ['organization_quick_links', 'organization_id'],
    ['subgroups', 'organizationId'],
    ['group_chats', 'organizationId'],
  ]) {
    db.prepare(`DELETE FROM ${table} WHERE ${column} = ?`).run(orgId);
  }
}

/** The record, in which what the backend could not tell (undefined) is as it is stored. */
export function withStoredFields<Value extends object>(record: Value, stored: unknown): Value {
  const fields = Object.entries(record).map(([field, value]) => [
    field,
    value === undefined ? (stored as Record<string, unknown> | undefined)?.[field] : value,
  ]);
  return Object.fromEntries(fields) as Value;
}

/** Adds a row or writes over the one of the same id, where the condition allows it; values in the columns' order. */
export function upsertSql(
  { name, columns }: RecordTable,
  condition: string,
  setters: Record<string, string> = {},
): string {
  const written = [...columns, 'updated_at_ms'];
  const changes = written
    .filter((column) => column !== 'id')
    .map((column) => `${column} = ${setters[column] ?? `excluded.${column}`}`);
  return `INSERT INTO ${name} (${written.join(', ')}) VALUES (${written.map(() => '?').join(', ')})
    ON CONFLICT (id) DO UPDATE SET ${changes.join(', ')} WHERE ${condition}`;
}
