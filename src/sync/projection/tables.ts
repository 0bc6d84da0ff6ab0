import { contactTables } from '../../core/account';
import type { Db } from '../../services/sqlite';
import type {
  GroupChat,
  Membership,
  Organization,
  OrgEntityType,
  Subgroup,
} from '../../shared/workspace-records';

interface RecordTable {
  name: string;
  /** All columns but `updated_at_ms`: the fields of the record. */
  columns: readonly string[];
}

/** Takes every field of the record: a forgotten one does not compile. */
const table = <Fields>(name: string, fields: Record<keyof Fields, true>): RecordTable => ({
  name,
  columns: Object.keys(fields),
});

const unitFields = {
  name: true,
  creatorTelegramId: true,
  creationDate: true,
  chatsCount: true,
  usersCount: true,
  avatarType: true,
  avatarColor: true,
  avatarIcon: true,
  avatarImage: true,
} as const;

/** Where each kind of workspace record is kept. */
export const recordTables: Readonly<Record<OrgEntityType, RecordTable>> = {
  organization: table<Organization>('organizations', {
    id: true,
    ...unitFields,
    subgroupsCount: true,
    quickLinks: true,
    rev: true,
    status: true,
  }),
  subgroup: table<Subgroup>('subgroups', {
    id: true,
    organizationId: true,
    ...unitFields,
    rev: true,
    status: true,
  }),
  group_chat: table<GroupChat>('group_chats', {
    id: true,
    organizationId: true,
    telegramChatId: true,
    onboardedByOrgId: true,
    onboardedByUserId: true,
    subgroupId: true,
    subgroupAddedByUserId: true,
    creationDate: true,
    type: true,
    rev: true,
    status: true,
  }),
  membership: table<Membership>('memberships', {
    id: true,
    organizationId: true,
    entityId: true,
    entityType: true,
    telegramUserId: true,
    role: true,
    joinedAt: true,
    invitationStatus: true,
    invitedByTelegramId: true,
    invitedAt: true,
    invitationNote: true,
    rev: true,
    status: true,
  }),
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
