/*
 * Opens real files in a fresh folder for each test and checks what openDatabase makes of the state
 * it finds: none, current, older, newer, damaged or marked for rebuild. A typical test opens once
 * to get a sound file, closes it, changes it through `rewrite` or as raw bytes, opens it again and
 * reads the result through getDb. The open connection belongs to the database module, so a test
 * has to close it before it changes the file from outside.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Db } from './connection';
import {
  closeDatabase,
  getDb,
  isCorruptDatabaseError,
  openDatabase,
  requestDatabaseRebuild,
  runQuickCheck,
} from './database';
import { testSchemaSource } from './testing';

let profileFolder: string;
let databasePath: string;

beforeEach(() => {
  profileFolder = mkdtempSync(join(tmpdir(), 'zulvo-database-'));
  databasePath = join(profileFolder, 'zulvo.sqlite');
});

afterEach(() => {
  // Closes before the folder goes. Tests that have closed it themselves, or whose open failed,
  // depend on a further close being harmless.
  closeDatabase();
  rmSync(profileFolder, { recursive: true, force: true });
});

const open = (options = {}) => openDatabase({ profileFolder, ...testSchemaSource, ...options });
const readMeta = () =>
  Object.fromEntries(
    getDb().prepare('SELECT k, v FROM app_meta ORDER BY k').raw().all() as [string, string][],
  );
type SchemaObject = { name: string; sql: string };
const readSchema = (db: Db) =>
  db.prepare('SELECT name, sql FROM sqlite_master ORDER BY name').all() as SchemaObject[];
const quarantined = () => readdirSync(profileFolder).filter((name) => name.includes('.corrupt-'));

/** Changes the closed database as an earlier or a later version of the program would have left it. */
function rewrite(sql: string) {
  closeDatabase();
  // A plain connection lacks the functions that openConnection adds, so the SQL given here cannot
  // call fold().
  const db = new Database(databasePath);
  db.exec(sql);
  db.close();
}

describe('openDatabase', () => {
  test('makes a missing file with all tables, in a folder that it makes too', () => {
    profileFolder = join(profileFolder, 'new profile');
    expect(open()).toBe(join(profileFolder, 'zulvo.sqlite'));

    const tables = getDb()
      .prepare(
        "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
      )
      .pluck();
    const { schemaFile, contactsSchemaFile } = testSchemaSource;
    const source = [schemaFile, contactsSchemaFile].map((file) => readFileSync(file, 'utf8')).join('\n');
    // The expected tables are read from the schema files themselves, so a new table needs no
    // change here. Only a CREATE at the start of a line counts.
    const described = [...source.matchAll(/^CREATE (?:VIRTUAL )?TABLE (?:IF NOT EXISTS )?(\w+)/gm)];
    expect(tables.all()).toEqual(described.map(([, name]) => name).sort());
    expect(readMeta()).toEqual({ schema_version: '32' });
    expect(getDb().pragma('foreign_keys', { simple: true })).toBe(1);
    expect(getDb().pragma('journal_mode', { simple: true })).toBe('wal');
    expect(runQuickCheck()).toEqual(['ok']);
  });

  test('changes nothing at a second start', () => {
    open();
    getDb().exec("INSERT INTO td_users (user_id) VALUES ('7')");
    const schema = readSchema(getDb());
    closeDatabase();
    open();
    expect(readSchema(getDb())).toEqual(schema);
    // The row shows that the file was kept; a rebuilt one would have the same schema but no user.
    expect(getDb().prepare('SELECT user_id FROM td_users').all()).toEqual([{ user_id: '7' }]);
  });

  test('makes the chats of an early database searchable, and keeps their usernames current', () => {
    open();
    // SQLite refuses to drop a column that an index or trigger still uses, so those go first.
    rewrite(`
      DROP INDEX td_chats_search;
      DROP TRIGGER td_users_named;
      DROP TRIGGER td_users_renamed;
      DROP TRIGGER td_supergroups_named;
      DROP TRIGGER td_supergroups_renamed;
      ALTER TABLE td_chats DROP COLUMN folded_title;
      ALTER TABLE td_chats DROP COLUMN username;
      INSERT INTO td_users (user_id, username) VALUES ('7', 'ivan');
      INSERT INTO td_chats (chat_id, title, raw_json) VALUES
        ('7', 'ИВАН', '{"type":{"_":"chatTypePrivate","user_id":7}}'),
        ('-9', 'Straße', '{"type":{"_":"chatTypeSupergroup","supergroup_id":9}}');`);
    open();
    const names = () =>
      getDb().prepare('SELECT folded_title, username FROM td_chats ORDER BY chat_id').raw().all();
    // '-9' sorts before '7'. The supergroup has no row of its own yet, so its chat has no
    // username; user 7 has one.
    expect(names()).toEqual([
      ['strasse', null],
      ['иван', 'ivan'],
    ]);
    // Only users and supergroups are written here, so the new names reach td_chats through
    // triggers, which the last open must have restored.
    getDb().exec(`UPDATE td_users SET username = NULL;
      INSERT INTO td_supergroups (supergroup_id, username) VALUES ('9', 'street');`);
    expect(names()).toEqual([
      ['strasse', 'street'],
      ['иван', null],
    ]);
  });

  // No folded_name is given, so a 'renee' read later was made by opening.
  const addContact = `INSERT INTO workspace_contact_lifecycle (viewer_id, organization_id, contact_id, status)
      VALUES ('7', 'o', 'c', 'active');
    INSERT INTO workspace_contacts (viewer_id, organization_id, contact_id, name) VALUES ('7', 'o', 'c', 'Renée');`;
  const foldedContacts = () => getDb().prepare('SELECT folded_name FROM workspace_contacts').pluck().all();

  test('makes the contacts of an early database searchable', () => {
    open();
    rewrite(`DROP INDEX workspace_contacts_search;
      ALTER TABLE workspace_contacts DROP COLUMN folded_name;
      CREATE INDEX workspace_contacts_by_name ON workspace_contacts (normalized_name);
      ${addContact}`);
    open();
    expect(foldedContacts()).toEqual(['renee']);
  });

  test('folds stored names anew after a change of the rule', () => {
    open();
    // Without a recorded folding_version, the stored 'josé' counts as folded by another rule and
    // becomes 'jose'. A missing title stays null instead of becoming text.
    rewrite(`DELETE FROM app_meta WHERE k = 'folding_version';
      INSERT INTO td_chats (chat_id, title, folded_title) VALUES ('1', 'José', 'josé'), ('2', NULL, NULL);
      ${addContact}`);
    open();
    const folded = getDb().prepare('SELECT folded_title FROM td_chats ORDER BY chat_id').pluck();
    expect(folded.all()).toEqual(['jose', null]);
    expect(foldedContacts()).toEqual(['renee']);
  });

  test('adds what an early database of the same version lacks', () => {
    open();
    const schema = readSchema(getDb());
    // The version is left at 32, so it cannot be what tells open() of these gaps.
    rewrite(`
      DROP INDEX idx_td_chats_supergroup_id;
      DROP INDEX td_users_nameless;
      DROP INDEX workspace_activity_cache_order;
      DROP TABLE workspace_activity_cache_state;
      DROP TABLE membership_workflows;
      ALTER TABLE td_chats DROP COLUMN last_message_sending_state_json;
      ALTER TABLE organization_quick_links DROP COLUMN links_is_set;
      ALTER TABLE group_creations DROP COLUMN chat_id;
      ALTER TABLE contact_attribute_snapshot_stage DROP COLUMN deleted;`);
    open();
    // Only the number is compared for the whole schema: an added column goes to the end of its
    // table's stored SQL, so the text may differ from that of a new file.
    expect(readSchema(getDb())).toHaveLength(schema.length);
    const names = [
      'idx_td_chats_supergroup_id',
      'td_users_nameless',
      'workspace_activity_cache_order',
      'workspace_activity_cache_state',
      'membership_workflows',
    ];
    const definitions = (objects: SchemaObject[]) =>
      objects.filter(({ name }) => names.includes(name)).map(({ sql }) => sql.replace(/\s+/g, ' '));
    expect(definitions(readSchema(getDb()))).toEqual(definitions(schema));
    getDb().exec('SELECT last_message_sending_state_json FROM td_chats');
    getDb().exec('SELECT links_is_set FROM organization_quick_links');
    getDb().exec('SELECT chat_id FROM group_creations');
    getDb().exec('SELECT deleted FROM contact_attribute_snapshot_stage');
  });

  test.each(['31', 'unknown'])('rebuilds the cache of version %s and keeps owner and jobs', (version) => {
    open();
    // Mixes what must survive with what must go. The task belongs to the job and loses a column,
    // so it has to be carried over into a table of another shape. The last table has spaces and
    // quotes in its name, which must be escaped when it is dropped.
    rewrite(`
      UPDATE app_meta SET v = '${version}' WHERE k = 'schema_version';
      INSERT INTO app_meta VALUES ('account_owner_sub', 'sub'), ('account_owner_telegram_id', '7'),
        ('account_owner_state', 'verified'), ('account_reset_pending', 'x'),
        ('account_renderer_reset_pending', '1'), ('deleted_account_cleanup_pending', '1'),
        ('contact_viewer_id', '7');
      INSERT INTO td_users (user_id) VALUES ('7');
      INSERT INTO membership_workflows VALUES ('w', '7', 'r', '{}');
      INSERT INTO td_bulk_membership_jobs (job_id, account_user_id, organization_id, action, status,
        min_delay_ms, max_delay_ms, created_at_ms, updated_at_ms) VALUES ('j', '7', 'o', 'add', 'queued', 1, 2, 3, 4);
      INSERT INTO td_bulk_membership_tasks (task_id, job_id, chat_id, chunk_index, user_ids_json, logical_count, status)
        VALUES ('t', 'j', '-1', 0, '[8]', 1, 'pending');
      ALTER TABLE td_bulk_membership_tasks DROP COLUMN execution_mode;
      CREATE TABLE "an ""old"" table" (x);`);
    open();

    expect(readMeta()).toEqual({
      account_owner_state: 'verified',
      account_owner_sub: 'sub',
      account_owner_telegram_id: '7',
      account_renderer_reset_pending: '1',
      account_reset_pending: 'x',
      schema_version: '32',
    });
    const count = (table: string) => getDb().prepare(`SELECT count(*) FROM ${table}`).pluck().get();
    expect(count('td_users')).toBe(0);
    expect(count('membership_workflows')).toBe(1);
    expect(count('td_bulk_membership_jobs')).toBe(1);
    expect(getDb().prepare('SELECT execution_mode FROM td_bulk_membership_tasks').all()).toEqual([
      { execution_mode: 'bulk' },
    ]);
    expect(() => count('"an ""old"" table"')).toThrow('no such table');
    expect(getDb().pragma('foreign_keys', { simple: true })).toBe(1);
  });

  test('shows the old tables to the account before it drops them', () => {
    open();
    rewrite("DELETE FROM app_meta; INSERT INTO td_users (user_id) VALUES ('7')");
    open({
      // Runs while the old rows can still be read: user '7' becomes 'seen 7', stored under a key
      // that outlives the reset.
      beforeReset: (db: Db) =>
        db.exec("INSERT INTO app_meta SELECT 'account_owner_state', 'seen ' || user_id FROM td_users"),
    });
    expect(readMeta()).toEqual({ account_owner_state: 'seen 7', schema_version: '32' });
  });

  test('refuses a database of a later version and leaves it as it is', () => {
    open();
    rewrite("UPDATE app_meta SET v = '33' WHERE k = 'schema_version'");
    const content = readFileSync(databasePath);
    expect(() => open()).toThrow('CACHE_VERSION_TOO_NEW: 33; this app supports 32');
    expect(readFileSync(databasePath).equals(content)).toBe(true);
    expect(() => getDb()).toThrow('DB not initialized');
  });

  test('drops nothing when a schema file is broken', () => {
    open();
    rewrite("DELETE FROM app_meta; INSERT INTO td_users (user_id) VALUES ('7')");
    const schema = readFileSync(testSchemaSource.schemaFile, 'utf8');
    const point = '-- CONTACTS_DOMAIN_SCHEMA_INSTALL_POINT';
    const schemaFile = join(profileFolder, 'schema.sql');
    // The install point must occur exactly once: the first text has none, the second has two. The
    // third fails only at its last statement, after a whole valid schema, so a reset that dropped
    // the old tables for good before this point would lose the user.
    const cases = [
      [schema.replace(point, ''), 'CONTACTS_SCHEMA_INSTALL_POINT_MISSING'],
      [`${schema}\n${point}\n`, 'CONTACTS_SCHEMA_INSTALL_POINT_MISSING'],
      [`${schema}\nCREATE TABLE broken (;\n`, 'syntax error'],
    ] as const;
    for (const [text, message] of cases) {
      writeFileSync(schemaFile, text);
      expect(() => open({ schemaFile })).toThrow(message);
    }
    writeFileSync(schemaFile, `PRAGMA foreign_keys = ON;\npragma user_version = 9; \n${schema}`);
    open({
      schemaFile,
      beforeReset: (db: Db) => expect(db.prepare('SELECT user_id FROM td_users').all()).toHaveLength(1),
    });
    expect(getDb().pragma('user_version', { simple: true })).toBe(0);
  });

  test('replaces a database whose rebuild was asked for, with its write-ahead files', () => {
    const errors = vi.spyOn(console, 'error');
    open();
    getDb().exec("INSERT INTO td_users (user_id) VALUES ('7')");
    requestDatabaseRebuild('quick check failed');
    // As after a crash: the files beside the database are still there.
    closeDatabase();
    writeFileSync(`${databasePath}-wal`, '');
    writeFileSync(`${databasePath}-shm`, '');
    open();

    expect(getDb().prepare('SELECT * FROM td_users').all()).toEqual([]);
    const suffixes = quarantined().map((name) => name.replace('zulvo.sqlite', ''));
    expect(suffixes).toHaveLength(3);
    // '-wal.corrupt-X' splits into '-wal' and 'X'; one common X shows which files belong together.
    expect(new Set(suffixes.map((suffix) => suffix.split('.corrupt-')[1])).size).toBe(1);
    // A marker left behind would ask for another rebuild at the next start.
    expect(existsSync(`${databasePath}.rebuild-required`)).toBe(false);
    expect(errors).toHaveBeenCalledWith(
      expect.stringMatching(
        /^\[db] quarantined corrupt database reason=requested:.*quick check failed.* files=/,
      ),
    );
  });

  test('replaces a file that is not a database, and one with damaged pages', () => {
    writeFileSync(databasePath, 'not a database, but long enough to be taken for one '.repeat(100));
    open();
    expect(runQuickCheck()).toEqual(['ok']);
    expect(quarantined()).toHaveLength(1);

    const insert = getDb().prepare('INSERT INTO td_users (user_id, raw_json) VALUES (?, ?)');
    for (let id = 0; id < 500; id++) insert.run(String(id), JSON.stringify({ id, text: 'x'.repeat(500) }));
    closeDatabase();
    const content = readFileSync(databasePath);
    // The header at the start stays whole, so the file still looks like a database, and only
    // reading further in meets the 20,000 damaged bytes.
    content.fill(0x5a, content.length - 40_000, content.length - 20_000);
    writeFileSync(databasePath, content);
    open();
    expect(getDb().prepare('SELECT count(*) FROM td_users').pluck().get()).toBe(0);
    expect(quarantined().length).toBeGreaterThan(1);
  });

  describe('keeps owner and operations of a damaged database', () => {
    /** Fills the cache, and operations of which the last stands only in the write-ahead log, as after a power cut. */
    function fill(): Buffer[] {
      open();
      const db = getDb();
      const insertUser = db.prepare('INSERT INTO td_users (user_id, raw_json) VALUES (?, ?)');
      for (let id = 0; id < 500; id++)
        insertUser.run(String(id), JSON.stringify({ id, text: 'x'.repeat(500) }));
      const insertWorkflow = db.prepare("INSERT INTO membership_workflows VALUES (?, '7', ?, ?)");
      // 10,000 characters do not fit in one page of 4,096 bytes, so each workflow spreads over
      // several, and one damaged page breaks it.
      const payload = JSON.stringify({ text: 'y'.repeat(10_000) });
      // 'z' goes before 'a', so that order of insertion and order of name can be told apart.
      for (const id of ['z', 'a']) insertWorkflow.run(id, id, payload);
      db.exec("INSERT INTO app_meta VALUES ('account_owner_sub', 'sub'), ('workspace_list', 'stored')");
      // Moves all commits so far into the main file and empties the log, so the next insert, 'm',
      // is in the log alone.
      db.pragma('wal_checkpoint(TRUNCATE)');
      insertWorkflow.run('m', 'm', payload);
      // Both are read while the connection is open, since closing would move the log into the main
      // file and delete it.
      const files = [databasePath, `${databasePath}-wal`].map((path) => readFileSync(path));
      closeDatabase();
      return files;
    }
    /** Overwrites the last page that has the text. */
    function damage([content, log]: Buffer[], text: string): void {
      const place = content!.lastIndexOf(text);
      expect(place).toBeGreaterThan(0);
      // Rounds down to the start of a page of 4,096 bytes: a text found at 10,000 gives 8,192, and
      // bytes 8,192 to 12,287 are overwritten.
      const page = place - (place % 4096);
      content!.fill(0x5a, page, page + 4096);
      // Closing has changed the files, so both are put back as they were read, the log undamaged.
      writeFileSync(databasePath, content!);
      writeFileSync(`${databasePath}-wal`, log!);
    }
    const workflows = () =>
      getDb().prepare('SELECT id FROM membership_workflows ORDER BY rowid').pluck().all();

    test('when other pages are damaged, or a rebuild was asked for', () => {
      const onLoss = vi.fn();
      // The run of x stands only in td_users, which is cache and may be lost.
      damage(fill(), 'x'.repeat(500));
      open({ onLoss });
      expect(workflows()).toEqual(['z', 'a', 'm']);
      // 'workspace_list' was in the same table as the owner but is not carried over.
      expect(readMeta()).toEqual({ account_owner_sub: 'sub', schema_version: '32' });
      expect(getDb().prepare('SELECT count(*) FROM td_users').pluck().get()).toBe(0);

      requestDatabaseRebuild('audit');
      closeDatabase();
      open({ onLoss });
      expect(workflows()).toEqual(['z', 'a', 'm']);
      expect(onLoss).not.toHaveBeenCalled();
    });

    test('whole or not at all, and says when it cannot', () => {
      const onLoss = vi.fn();
      // Hits the payload of a workflow, so that table cannot be read in full.
      damage(fill(), 'y'.repeat(1_000));
      open({ onLoss });
      expect(workflows()).toEqual([]);
      // The owner is given up as well, although its own row was not hit: a partial rescue counts
      // as none.
      expect(readMeta()).toEqual({ schema_version: '32' });
      expect(onLoss).toHaveBeenCalledOnce();
    });
  });

  test('passes on what is no corruption', () => {
    // /dev/null is no folder, so making the profile in it fails; such an error reaches the caller,
    // and no file is set aside.
    expect(() => openDatabase({ ...testSchemaSource, profileFolder: '/dev/null/profile' })).toThrow();
    expect(quarantined()).toEqual([]);
  });
});

test('a closed database is gone for everybody, and closing again does nothing', () => {
  open();
  closeDatabase();
  closeDatabase();
  expect(() => getDb()).toThrow('DB not initialized');
  // The last connection to close moves the log into the database and removes it.
  expect(existsSync(`${databasePath}-wal`)).toBe(false);
});

test('corruption is told by code or message', () => {
  // Codes count in small letters too, and an error without a code is judged by its message.
  const corrupt = [
    { code: 'sqlite_corrupt' },
    { code: 'SQLITE_NOTADB' },
    new Error('File is not a database'),
  ];
  // null and plain text have no code or message to read, and must yield false instead of throwing.
  const others = [{ code: 'SQLITE_BUSY', message: 'locked' }, new Error('disk full'), null, 'text'];
  expect(corrupt.map(isCorruptDatabaseError)).toEqual([true, true, true]);
  expect(others.map(isCorruptDatabaseError)).toEqual([false, false, false, false]);
});
