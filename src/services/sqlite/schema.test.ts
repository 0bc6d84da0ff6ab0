/*
 * Guards the SQL schema from three sides: a fingerprint of its text, the query plans that its
 * indexes give, and the rules that its tables enforce on stored rows. All tests use one database
 * built from the schema files. Rows that a test inserts stay there, so the tests that read or
 * count a whole table rely on no other test filling it.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { openTestDatabase, testSchemaSource } from './testing';

const db = openTestDatabase();

test('existing files follow a change of the schema', () => {
  const { schemaFile, contactsSchemaFile } = testSchemaSource;
  // Comments and whitespace are removed before hashing, so a new layout or remark leaves the hash
  // alone, while a renamed column or a changed order of statements alters it. The order of the two
  // files counts as well.
  const statements = [schemaFile, contactsSchemaFile]
    .map((file) => readFileSync(file, 'utf8').replace(/--.*|\s+/g, ''))
    .join();
  const schema = {
    version: db.prepare("SELECT v FROM app_meta WHERE k = 'schema_version'").pluck().get(),
    hash: createHash('sha256').update(statements).digest('hex').slice(0, 16),
  };
  // The version and the hash are pinned together because `ensureSchema` looks only at the version.
  // With a changed schema file and the version still 32, an existing profile runs just the
  // `upgrades` and would lack whatever they don't add.
  expect(
    schema,
    `The tables have changed, but profiles that exist still have the old ones. In schema.ts, either raise
supportedSchemaVersion, which builds the cache anew, or add what is new to \`upgrades\`. Then enter the new hash here.`,
  ).toEqual({ version: '32', hash: 'd9c86436441417b2' });
});

// Each pair is the name expected in the query plan and a query that has to use it. The SQL is
// written out here, so a query changed elsewhere must be changed here too for the check to mean
// anything.
describe('every index serves the query it was made for', () => {
  const contact = 'viewer_id = ? AND organization_id = ?';
  test.each([
    [
      'td_chat_positions_in_list',
      `SELECT chat_id FROM td_chat_positions WHERE list_kind = ? AND folder_id = ?
         AND (is_pinned, sort_key, chat_number) < (?, ?, ?)
       ORDER BY is_pinned DESC, sort_key DESC, chat_number DESC LIMIT 51`,
    ],
    ['PRIMARY KEY', 'SELECT list_kind FROM td_chat_positions WHERE chat_id = ?'],
    [
      'idx_td_chats_supergroup_id',
      `SELECT chat_id FROM td_chats WHERE raw_json IS NOT NULL
         AND json_extract(raw_json, '$.type._') = 'chatTypeSupergroup'
         AND CAST(json_extract(raw_json, '$.type.supergroup_id') AS TEXT) = ?`,
    ],
    ['td_forum_topics_unread', 'SELECT sum(unread_count) FROM td_forum_topics WHERE chat_id = ?'],
    [
      'td_supergroup_full_info_upgraded_from',
      'SELECT supergroup_id FROM td_supergroup_full_info WHERE upgraded_from_basic_group_id = ?',
    ],
    [
      'td_bulk_membership_tasks_of_job',
      'SELECT * FROM td_bulk_membership_tasks WHERE job_id = ? ORDER BY chunk_index, chat_id LIMIT 200',
    ],
    [
      'td_bulk_membership_tasks_open',
      `SELECT * FROM td_bulk_membership_tasks WHERE job_id = ? AND status IN ('pending', 'running')
       ORDER BY chunk_index, chat_id LIMIT 50`,
    ],
    ['subgroups_of_organization', 'SELECT * FROM subgroups WHERE organizationId = ?'],
    [
      'group_chats_of_organization',
      `SELECT DISTINCT telegramChatId FROM group_chats WHERE organizationId = ? AND telegramChatId > ?
       ORDER BY telegramChatId LIMIT 32`,
    ],
    [
      'memberships_of_entity',
      `SELECT telegramUserId FROM memberships WHERE organizationId = ? AND entityType = 'organization'
         AND entityId = ? AND telegramUserId > ? ORDER BY telegramUserId LIMIT 32`,
    ],
    [
      'memberships_of_user',
      `SELECT 1 FROM memberships WHERE telegramUserId = ? AND organizationId = ? AND entityType = 'subgroup'
         AND status = 'active' AND role = 'team_lead'`,
    ],
    [
      'org_notifications_of_organization',
      'SELECT * FROM org_notifications WHERE orgId = ? ORDER BY cursor DESC',
    ],
    [
      'workspace_activity_cache_order',
      'SELECT * FROM workspace_activity_cache WHERE viewer_id = ? AND org_id = ? AND ts_ms >= ? ORDER BY ts_ms DESC',
    ],
    [
      'workspace_contacts_search',
      `SELECT * FROM workspace_contacts WHERE ${contact} AND (normalized_name, contact_id) > (?, ?)
       ORDER BY normalized_name, contact_id LIMIT 61`,
    ],
    [
      'workspace_contacts_by_user',
      `SELECT * FROM workspace_contacts WHERE ${contact} AND telegram_user_id = ?`,
    ],
    [
      'workspace_contact_timeline_newest',
      `SELECT * FROM workspace_contact_timeline WHERE ${contact} AND contact_id = ?
       ORDER BY sort_key DESC, entry_id DESC LIMIT 50`,
    ],
    [
      'contact_attribute_options_by_name',
      `SELECT * FROM contact_attribute_options WHERE ${contact} AND type = ? AND deleted = 0 AND normalized_name = ?`,
    ],
  ])('%s', (index, sql) => {
    // One value for each placeholder: two question marks split the text into three pieces, which
    // gives two values. The values themselves don't matter, since EXPLAIN QUERY PLAN doesn't run
    // the query.
    const parameters = Array(sql.split('?').length - 1).fill('1');
    const plan = db.prepare(`EXPLAIN QUERY PLAN ${sql}`).all(parameters) as { detail: string }[];
    const steps = plan.map((step) => step.detail).join('\n');
    // Without the multiline flag, `^` matches only at the start of the joined text and `.` stops
    // at a line break, so the very first step has to be the search by this index.
    expect(steps).toMatch(new RegExp(`^SEARCH .*${index}`));
    // SCAN means walking a whole table or index. TEMP B-TREE means sorting or removing duplicates
    // separately, so that a LIMIT no longer saves reading the other matching rows.
    expect(steps).not.toMatch(/SCAN|TEMP B-TREE/);
  });
});

test('workspace records come back with the JSON types in which they were stored', () => {
  // The number 3 and the text '3' stand side by side on purpose: a column that converts its values
  // would turn one into the other, and '007' would lose its zeros in a numeric one.
  const record = {
    id: 'o',
    name: '007',
    creatorTelegramId: '42',
    usersCount: 3,
    chatsCount: '3',
    creationDate: null,
  };
  db.prepare(
    `INSERT INTO organizations (id, name, creatorTelegramId, usersCount, chatsCount, creationDate)
     VALUES (@id, @name, @creatorTelegramId, @usersCount, @chatsCount, @creationDate)`,
  ).run(record);
  expect(db.prepare('SELECT * FROM organizations').get()).toMatchObject(record);
});

test('chat orders keep all 64 bits and sort by the last one', () => {
  const insert = db.prepare(
    "INSERT INTO td_chat_positions (list_kind, chat_id, is_pinned, order_key, pin_order_key) VALUES ('main', ?, ?, ?, ?)",
  );
  // These two differ only in the last bit. As JavaScript numbers both would round to
  // 9223372036854775808, hence the BigInt values here and the cast to text when reading.
  insert.run('1', 0, 9223372036854775806n, null);
  insert.run('2', 0, 9223372036854775807n, null);
  // A pinned chat with the tiny order 5 still comes first, because `is_pinned` is sorted before
  // `sort_key`. The insert never names `sort_key`; the schema fills it in.
  insert.run('-3', 1, 5n, 5n);
  const inOrder = db.prepare(
    `SELECT chat_id, CAST(sort_key AS TEXT) FROM td_chat_positions
     ORDER BY is_pinned DESC, sort_key DESC, chat_number DESC`,
  );
  expect(inOrder.raw().all()).toEqual([
    ['-3', '5'],
    ['2', '9223372036854775807'],
    ['1', '9223372036854775806'],
  ]);
});

test('a contact goes with its lifecycle row, its notes stay', () => {
  const key = "'7', 'o', 'c'";
  const columns = 'viewer_id, organization_id, contact_id';
  // The assignments are inserted without a column list, so a column added to that table breaks
  // this statement. The same assignment is given twice on purpose: the table has to keep one row
  // and not raise an error.
  db.exec(`
    INSERT INTO workspace_contact_lifecycle (${columns}, status) VALUES (${key}, 'active');
    INSERT INTO workspace_contacts (${columns}) VALUES (${key});
    INSERT INTO workspace_contact_access_paths (${columns}) VALUES (${key});
    INSERT INTO workspace_contact_viewer_overlays (${columns}) VALUES (${key});
    INSERT INTO workspace_contact_subgroups (${columns}, subgroup_id) VALUES (${key}, 's');
    INSERT INTO workspace_contact_attribute_assignments VALUES (${key}, 'company', 'a'), (${key}, 'company', 'a');
    INSERT INTO workspace_contact_notes (${columns}, note_id) VALUES (${key}, 'n');`);
  const count = (table: string) => db.prepare(`SELECT count(*) FROM ${table}`).pluck().get();
  expect(count('workspace_contact_attribute_assignments')).toBe(1);

  // Only the lifecycle row is deleted here; the schema itself has to remove the rows in the five
  // dependent tables.
  db.exec('DELETE FROM workspace_contact_lifecycle');
  const dependents = ['contacts', 'contact_access_paths', 'contact_viewer_overlays', 'contact_subgroups'];
  for (const table of [...dependents, 'contact_attribute_assignments'])
    expect(count(`workspace_${table}`)).toBe(0);
  // Notes must not be tied to the lifecycle row, or removing a contact would take them along.
  expect(count('workspace_contact_notes')).toBe(1);
});

test('two living labels of one kind cannot share a name', () => {
  const insert = db.prepare(
    `INSERT INTO contact_attribute_options (viewer_id, organization_id, type, option_id, normalized_name, deleted)
     VALUES ('7', 'o', 'company', ?, 'acme', ?)`,
  );
  // The deleted label comes first, to show that it doesn't keep its name from the living label 2.
  // Label 3 then collides with label 2; as all three ids differ, only the name can be the cause.
  insert.run('1', 1);
  insert.run('2', 0);
  expect(() => insert.run('3', 0)).toThrow(/^UNIQUE constraint failed: contact_attribute_options\./);
});
