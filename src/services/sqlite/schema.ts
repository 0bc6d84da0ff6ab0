import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { foldingVersion } from '../../shared/fold';
import { type Db, openConnection, transaction } from './connection';

const supportedSchemaVersion = 32;

/** Tables that a cache reset keeps; schema.sql creates them only where they are missing. */
const preservedTables: readonly string[] = [
  'membership_workflows',
  'group_creations',
  'dismissed_chat_repairs',
  'app_meta',
  'td_bulk_membership_jobs',
  'td_bulk_membership_tasks',
];

/** Keys of `app_meta` that a cache reset keeps. */
const preservedMetaKeys: readonly string[] = [
  'account_owner_sub',
  'account_owner_telegram_id',
  'account_owner_state',
  'account_reset_pending',
  'account_renderer_reset_pending',
];

/** The columns that the membership runner relies on in the two job tables kept from an earlier version. */
const jobTableProbes = [
  `SELECT job_id, account_user_id, organization_id, subgroup_id, action, status, total_assignments, total_tasks,
     completed_tasks, succeeded_assignments, failed_assignments, cancelled_assignments, min_delay_ms,
     max_delay_ms, pause_until_ms, error_message, created_at_ms, updated_at_ms, completed_at_ms, dismissed_at_ms
   FROM td_bulk_membership_jobs LIMIT 0`,
  `SELECT task_id, job_id, chat_id, chunk_index, execution_mode, user_ids_json, logical_count, success_count,
     failed_users_json, status, attempt_count, next_attempt_at_ms, error_code, error_message, started_at_ms,
     completed_at_ms
   FROM td_bulk_membership_tasks LIMIT 0`,
];

const contactsInstallPoint = '-- CONTACTS_DOMAIN_SCHEMA_INSTALL_POINT';

/** What a cache reset builds the new tables from. */
export interface SchemaSource {
  /** Path of schema.sql. */
  schemaFile: string;
  /** Path of contacts-schema.sql. */
  contactsSchemaFile: string;
  /** Called in the reset's transaction while the old tables still stand. */
  beforeReset: (db: Db) => void;
}

/** Where a run finds its resources. */
export interface ResourceFolders {
  isPackaged: boolean;
  /** The resources folder of a packaged build. */
  resourcesFolder: string;
  /** The application's own folder: the source tree of an unpackaged run. */
  appFolder: string;
}

export function schemaFilePath(folders: ResourceFolders): string {
  return resourcePath(folders, 'schema.sql', 'src/services/sqlite/schema.sql');
}

export function contactsSchemaPath(folders: ResourceFolders): string {
  return resourcePath(folders, 'contacts-schema.sql', 'src/domains/contacts/persistence/contacts-schema.sql');
}

function resourcePath(folders: ResourceFolders, resourceName: string, sourcePath: string): string {
  if (folders.isPackaged) return join(folders.resourcesFolder, resourceName);
  const inAppFolder = join(folders.appFolder, sourcePath);
  return existsSync(inAppFolder) ? inAppFolder : join(process.cwd(), sourcePath);
}

/**
 * Brings the tables to the supported version: small additions at that version, an emptied and newly built cache
 * from any earlier one, and an error from a later one, whose file stays as it is.
 */
export function ensureSchema(db: Db, source: SchemaSource): void {
  const version = readSchemaVersion(db);
  if (Number.isFinite(version) && version > supportedSchemaVersion) {
    throw new Error(`CACHE_VERSION_TOO_NEW: ${version}; this app supports ${supportedSchemaVersion}`);
  }
  if (version === supportedSchemaVersion) {
    transaction(db, () => {
      for (const upgrade of upgrades) upgrade(db, source);
    });
  } else {
    resetCache(db, source);
  }
}

function readSchemaVersion(db: Db): number {
  if (!hasObject(db, 'app_meta')) return Number.NaN;
  const value = db.prepare("SELECT v FROM app_meta WHERE k = 'schema_version'").pluck().get();
  return value === undefined ? Number.NaN : Number(value);
}

// Additions to databases of the supported version -----------------------------------------------------------

/** Each looks whether its change is already there; schema.sql holds all of them from the start. */
const upgrades: readonly ((db: Db, source: SchemaSource) => void)[] = [
  ensureChatSendingStateColumn,
  ensureQuickLinksIsSetColumn,
  ensureSupergroupIdIndex,
  ensureActivityCacheTables,
  migrateAttributeDeletedColumn,
  ensureMembershipWorkflowsTable,
  ensureMembershipJobAdditions,
  ensureChatSearchColumns,
  ensureContactSearch,
  ensureFoldedNames,
  ensureNotificationScopesTable,
  ensureLoadTimeColumn,
  ensureNamelessUsersIndex,
];

function ensureChatSendingStateColumn(db: Db): void {
  addColumn(db, 'td_chats', 'last_message_sending_state_json', 'TEXT');
}

function ensureQuickLinksIsSetColumn(db: Db): void {
  addColumn(db, 'organization_quick_links', 'links_is_set', 'INTEGER CHECK (links_is_set IN (0, 1))');
}

function ensureSupergroupIdIndex(db: Db, source: SchemaSource): void {
  createMissing(db, source, ['idx_td_chats_supergroup_id']);
}

function ensureActivityCacheTables(db: Db, source: SchemaSource): void {
  createMissing(db, source, [
    'workspace_activity_cache',
    'workspace_activity_cache_order',
    'workspace_activity_cache_state',
  ]);
}

function migrateAttributeDeletedColumn(db: Db): void {
  for (const table of ['contact_attribute_options', 'contact_attribute_snapshot_stage']) {
    if (hasObject(db, table)) addColumn(db, table, 'deleted', 'INTEGER NOT NULL DEFAULT 0');
  }
}

/** These tables outlive a cache reset, which therefore runs this too. */
function ensureMembershipJobAdditions(db: Db, source: SchemaSource): void {
  addColumn(db, 'td_bulk_membership_jobs', 'user_ids_json', "TEXT NOT NULL DEFAULT '[]'");
  addColumn(db, 'td_bulk_membership_jobs', 'hold_reason', 'TEXT');
  addColumn(db, 'td_bulk_membership_tasks', 'managed_chat_id', 'TEXT');
  addColumn(db, 'group_creations', 'chat_id', 'TEXT');
  db.exec('DROP INDEX IF EXISTS td_bulk_membership_tasks_queue');
  createMissing(db, source, ['td_bulk_membership_tasks_open', 'td_bulk_membership_tasks_failed']);
}

function ensureMembershipWorkflowsTable(db: Db, source: SchemaSource): void {
  createMissing(db, source, ['membership_workflows', 'group_creations', 'dismissed_chat_repairs']);
}

function ensureChatSearchColumns(db: Db, source: SchemaSource): void {
  if (hasObject(db, 'td_chats_search')) return;
  addColumn(db, 'td_chats', 'folded_title', 'TEXT');
  addColumn(db, 'td_chats', 'username', 'TEXT');
  db.exec(`UPDATE td_chats SET folded_title = fold(title), username = COALESCE(
    (SELECT u.username FROM td_users u WHERE u.user_id = peer_user_id),
    (SELECT sg.username FROM td_supergroups sg WHERE sg.supergroup_id = td_chats.supergroup_id))`);
  createMissing(db, source, [
    'td_chats_search',
    'td_chats_of_user',
    'td_users_named',
    'td_users_renamed',
    'td_supergroups_named',
    'td_supergroups_renamed',
  ]);
}

function ensureContactSearch(db: Db, source: SchemaSource): void {
  if (hasObject(db, 'workspace_contacts_search')) return;
  addColumn(db, 'workspace_contacts', 'folded_name', 'TEXT');
  db.exec(`UPDATE workspace_contacts SET folded_name = fold(name);
    DROP INDEX IF EXISTS workspace_contacts_by_name`);
  createMissing(db, source, ['workspace_contacts_search']);
}

/** A name folded by an earlier rule would not be found. */
function ensureFoldedNames(db: Db): void {
  const key = 'folding_version';
  const stored = db.prepare('SELECT v FROM app_meta WHERE k = ?').pluck().get(key);
  if (stored === String(foldingVersion)) return;
  db.exec(`UPDATE td_chats SET folded_title = fold(title) WHERE folded_title IS NOT fold(title);
    UPDATE workspace_contacts SET folded_name = fold(name) WHERE folded_name IS NOT fold(name)`);
  db.prepare('INSERT OR REPLACE INTO app_meta (k, v) VALUES (?, ?)').run(key, String(foldingVersion));
}

function ensureNotificationScopesTable(db: Db, source: SchemaSource): void {
  createMissing(db, source, ['td_notification_scopes']);
}

function ensureLoadTimeColumn(db: Db): void {
  addColumn(db, 'org_sync_state', 'loaded_at_ms', 'INTEGER');
}

function ensureNamelessUsersIndex(db: Db, source: SchemaSource): void {
  createMissing(db, source, ['td_users_nameless']);
}

/** Creates the tables, indexes and triggers that are not there yet, in this order, just as a new database has them. */
function createMissing(db: Db, source: SchemaSource, names: readonly string[]): void {
  const missing = names.filter((name) => !hasObject(db, name));
  if (missing.length === 0) return;
  const model = openConnection(':memory:');
  try {
    installSchema(model, readSchema(source), source.contactsSchemaFile);
    const definition = model.prepare('SELECT sql FROM sqlite_master WHERE name = ?').pluck();
    for (const name of missing) db.exec(definition.get(name) as string);
  } finally {
    model.close();
  }
}

/**
 * Copies what a cache reset keeps from a damaged database into an empty one. Fails unless all of it can be read and
 * makes sense. `ensureSchema` then builds the cache around it.
 */
export function copyPreserved(damaged: Db, db: Db): void {
  const definitions = damaged
    .prepare(
      "SELECT name, sql FROM sqlite_master WHERE type = 'table' AND name IN (SELECT value FROM json_each(?))",
    )
    .all(JSON.stringify(preservedTables)) as Array<{ name: string; sql: string }>;
  if (definitions.length === 0) throw new Error('The database has none of the tables');
  transaction(db, () => {
    db.pragma('defer_foreign_keys = ON'); // tasks may come before their jobs
    for (const { name, sql } of definitions) {
      db.exec(sql);
      const rows = damaged.prepare(`SELECT * FROM ${name} NOT INDEXED ORDER BY rowid`).safeIntegers();
      const columns = rows.columns().map((column) => column.name);
      const insert = db.prepare(`INSERT INTO ${name} VALUES (${columns.map(() => '?').join(', ')})`);
      for (const row of rows.raw().iterate()) insert.run(row);
      for (const column of columns.filter((it) => it.endsWith('_json'))) {
        const unreadable = db.prepare(`SELECT 1 FROM ${name} WHERE NOT json_valid(${column})`).get();
        if (unreadable) throw new Error(`${name}.${column} is damaged`);
      }
    }
    forgetOtherMeta(db);
  });
}

// The cache reset -------------------------------------------------------------------------------------------

/** Drops the cache and builds it again, whole or not at all; a failure leaves the old tables as they were. */
function resetCache(db: Db, source: SchemaSource): void {
  if (db.inTransaction) throw new Error('CACHE_RESET_REQUIRES_TOP_LEVEL_TRANSACTION');
  // Tables are dropped in any order, and SQLite ignores this switch inside a transaction.
  const foreignKeys = db.pragma('foreign_keys', { simple: true });
  db.pragma('foreign_keys = OFF');
  try {
    transaction(db, () => {
      db.exec('CREATE TABLE IF NOT EXISTS app_meta (k TEXT PRIMARY KEY, v TEXT NOT NULL)');
      source.beforeReset(db);
      dropCacheTables(db);
      forgetOtherMeta(db);
      installSchema(db, readSchema(source), source.contactsSchemaFile);
      addColumn(
        db,
        'td_bulk_membership_tasks',
        'execution_mode',
        "TEXT NOT NULL DEFAULT 'bulk' CHECK (execution_mode IN ('bulk', 'single'))",
      );
      ensureMembershipJobAdditions(db, source);
      for (const probe of jobTableProbes) db.prepare(probe).all();
      if ((db.pragma('foreign_key_check') as unknown[]).length > 0) {
        throw new Error('CACHE_RESET_FOREIGN_KEY_FAILURE');
      }
      db.prepare("INSERT INTO app_meta (k, v) VALUES ('schema_version', ?)").run(
        String(supportedSchemaVersion),
      );
    });
  } finally {
    db.pragma(`foreign_keys = ${foreignKeys ? 'ON' : 'OFF'}`);
  }
}

function forgetOtherMeta(db: Db): void {
  const sql = 'DELETE FROM app_meta WHERE k NOT IN (SELECT value FROM json_each(?))';
  db.prepare(sql).run(JSON.stringify(preservedMetaKeys));
}

function dropCacheTables(db: Db): void {
  const tables = db
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'")
    .pluck()
    .all() as string[];
  for (const table of tables) {
    // A virtual table takes its companions with it, hence IF EXISTS.
    if (!preservedTables.includes(table)) {
      db.exec(`DROP TABLE IF EXISTS "${table.replaceAll('"', '""')}"`);
    }
  }
}

/** Runs the text of schema.sql, with the contact tables at the line that marks their place. */
function installSchema(db: Db, schemaText: string, contactsSchemaFile: string): void {
  const [before, after, ...others] = schemaText.split(contactsInstallPoint);
  if (before === undefined || after === undefined || others.length > 0) {
    throw new Error('CONTACTS_SCHEMA_INSTALL_POINT_MISSING');
  }
  db.exec(before);
  installContactsSchema(db, contactsSchemaFile);
  db.exec(after);
}

function installContactsSchema(db: Db, contactsSchemaFile: string): void {
  db.exec(readFileSync(contactsSchemaFile, 'utf8'));
  migrateAttributeDeletedColumn(db);
}

/** Pragmas may stand in the file for those who run it by hand; in a transaction they have no place. */
function readSchema({ schemaFile }: SchemaSource): string {
  return readFileSync(schemaFile, 'utf8').replace(/^PRAGMA\b[^;\n]*;[^\S\n]*$/gim, '');
}

function hasObject(db: Db, name: string): boolean {
  return db.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(name) !== undefined;
}

function addColumn(db: Db, table: string, column: string, definition: string): void {
  const exists = db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column);
  if (!exists) db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`);
}
