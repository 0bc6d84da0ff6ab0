/*
 * Times the contacts' sync and their paged list on SQLite files, against plain versions that make
 * similar requests and run similar statements without the program's layers. Each round fills one
 * new database plainly and another through the sync coordinator. The last synced database then
 * serves the audit, the page readings and finally the reload, which must come after the pages
 * because it blanks columns of the contacts. Speeds are reported as ratios, pauses of the event
 * loop in milliseconds. All steps share one generated world, one viewer and one backend.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Backend, createBackend } from '../sandbox/backend';
import { ask } from '../sandbox/backend/client';
import { generateWorld } from '../sandbox/world';
import { contactOperationDocuments } from '../src/domains/contacts/backend/documents';
import { type ContactsClient, ContactsGraphqlGateway } from '../src/domains/contacts/backend/gateway';
import { createContactRepositories } from '../src/domains/contacts/persistence';
import {
  contactSelectSql,
  contactToRow,
  insertSql,
  overlayToRow,
} from '../src/domains/contacts/persistence/rows';
import { ContactSyncCoordinator } from '../src/domains/contacts/sync/coordinator';
import { localContactRootHash } from '../src/domains/contacts/sync/integrity';
import { type Db, prepared, transaction } from '../src/services/sqlite';
import { openTestDatabase } from '../src/services/sqlite/testing';
import { systemClock } from '../src/shared/concurrency';
import type { ContactProjectionBundle } from '../src/shared/contact-records';
import type { ContactListCursor } from '../src/shared/contact-requests';
import { SyncCancelToken } from '../src/sync';
import { createTestEngine } from '../src/sync/testing';
import { type BenchResult, limited, longestPause, median, timeOf, timeOfTask } from './result';

/**
 * Divided by the share below, this has the backend create 25,000 contacts.
 */
const VISIBLE_CONTACTS = 20_000;
/** The rest is other people's private and limited contacts. */
const VISIBLE_SHARE = 0.8;
const ROUNDS = 3;
const PAGE_ROUNDS = 101;
const PAGE_SIZE = 60;

const organizationId = 'workspace-1';
/**
 * Generated once, when the module is loaded; the backend must get this same world, since
 * `viewerId` comes from it.
 */
const world = generateWorld({ workspaceSizes: [40], nowMs: Date.now() });
const viewerId = world.userId;

/** The contacts' speed in a workspace where the user sees 20,000, with the sandbox's backend in the same process. */
export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  const backend = await createBackend({ world, contactCount: VISIBLE_CONTACTS / VISIBLE_SHARE });
  // The number that the backend really shows this viewer, for the names of the results.
  const count = backend.contacts.of(organizationId).visibleTo(viewerId).length.toLocaleString('en');
  const databases: Db[] = [];
  // The files are named by how many were opened before: `0.sqlite`, `1.sqlite` and so on. Every
  // database goes into the list, which is how the `finally` block finds it to close it.
  const openDatabase = () => {
    databases.push(openTestDatabase(join(folder, `${databases.length}.sqlite`)));
    return databases.at(-1)!;
  };
  try {
    const bare: number[] = [];
    const loads: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      bare.push(await timeOfTask(() => loadBare(backend, openDatabase())));
      loads.push(await timeOfLoad(backend, openDatabase()));
    }
    // Three rounds open six files. The plain loads get 0, 2 and 4, the synced ones 1, 3 and 5, so
    // this is `5.sqlite`, which `timeOfLoad` has checked to be synced.
    const db = databases.at(-1)!;
    const contacts = createContactRepositories(() => db).workspaceContactRepository;
    const pauses: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      pauses.push(await longestPause(() => localContactRootHash(contacts, viewerId, organizationId)));
    }
    const baseline = median(bare);
    const load = `${count} contacts from nothing to synced, to the bare transfer and row writes`;
    return [
      limited(load, median(loads) / baseline, 'x', 1.5, baseline),
      ...measurePages(db),
      limited(
        `longest pause of the event loop while ${count} contacts are loaded anew for changed rights`,
        await pauseOfReload(backend, db),
        'ms',
        50,
      ),
      limited(
        `longest pause of the event loop while ${count} contacts are audited`,
        median(pauses),
        'ms',
        50,
      ),
    ];
  } finally {
    // The databases are closed first, because their files lie in the folder that is removed last.
    for (const db of databases) db.close();
    await backend.close();
    rmSync(folder, { recursive: true });
  }
}

/** Until the contacts are announced as synced; the audit that would follow is measured separately. */
async function timeOfLoad(backend: Backend, db: Db): Promise<number> {
  const getToken = async () => backend.identity.token(viewerId);
  const engine = createTestEngine({
    endpoint: backend.url,
    clock: systemClock,
    db,
    telegramUserId: viewerId,
    getToken,
  });
  const repositories = createContactRepositories(() => db);
  const api = new ContactsGraphqlGateway(engine.gql);
  const sync = new ContactSyncCoordinator({
    ...repositories,
    api,
    emitter: engine.emitter,
    clock: systemClock,
  });
  const token = new SyncCancelToken();
  // The attributes are fetched before the clock starts, so their time is not part of the result.
  await sync.runAttributes(organizationId, viewerId, token, () => true);
  // The first announced change cancels the token, which ends the run before the audit. Subscribing
  // before `runAttributes` would let an announcement from there cancel the load before it began.
  engine.broadcasts.onDbChanged(() => token.cancel());
  const ms = await timeOfTask(() => sync.runContacts(organizationId, viewerId, token, () => true));
  await engine.kill();
  // A load that was cancelled too early would look like a very fast one, so the stored state must
  // confirm that it was completed. The database stays open for this and for the caller.
  if (repositories.workspaceContactRepository.getState(viewerId, organizationId)?.status !== 'SYNCED') {
    throw new Error('The contacts were not synced');
  }
  return ms;
}

/**
 * The backend's answers are recorded first: in this process its own work would be counted as the program's.
 */
async function pauseOfReload(backend: Backend, db: Db): Promise<number> {
  // Keyed by document and variables together, so each page of a snapshot has its own answer. A
  // replay works only as long as the coordinator repeats exactly the same requests; a new one goes
  // to the backend.
  const answers = new Map<string, Record<string, unknown>>();
  const client = {
    async request(document: string, variables: Record<string, unknown>) {
      const key = JSON.stringify([document, variables]);
      const known =
        answers.get(key) ?? (await ask(backend, { telegramUserId: viewerId }, document, variables)).data;
      answers.set(key, known!);
      return known;
    },
  } as ContactsClient;
  const sync = new ContactSyncCoordinator({
    ...createContactRepositories(() => db),
    api: new ContactsGraphqlGateway(client),
    emitter: { emitDbChanged() {} },
    clock: systemClock,
  });
  // Puts the database back into the same state before every run: no contact has a policy revision
  // or capabilities, and the stored cursor counts as expired. Without this, later rounds would
  // find the rights already up to date. Nobody cancels the new token, so unlike in `timeOfLoad`
  // the run is not cut short.
  const reload = () => {
    db.exec("UPDATE workspace_contacts SET policy_revision = '', capabilities_json = NULL");
    sync.markContactFailure(viewerId, organizationId, 'CURSOR_EXPIRED');
    return sync.runContacts(organizationId, viewerId, new SyncCancelToken(), () => true);
  };
  // Not measured: this run fills `answers`, from which the following ones are served.
  await reload();
  const pauses: number[] = [];
  for (let round = 0; round < ROUNDS; round++) pauses.push(await longestPause(reload));
  return median(pauses);
}

/** The same requests and the same rows, with no stage and no guard in between. */
async function loadBare(backend: Backend, db: Db): Promise<void> {
  // The result's type is only asserted. If the backend answers without data, this returns
  // undefined and the caller fails when it reads a field.
  const request = async <Result>(key: 'snapshotStart' | 'snapshotPage' | 'sync', variables: object) => {
    const { document, rootField } = contactOperationDocuments[key];
    const { data } = await ask(backend, { telegramUserId: viewerId }, document, {
      organizationId,
      ...variables,
    });
    return data?.[rootField] as Result;
  };
  // The SQL for a table is built once, from the keys of its first row, so all rows for the same
  // table must have the same keys.
  const statements = new Map<string, string>();
  const insert = (table: string, row: object) => {
    if (!statements.has(table)) statements.set(table, insertSql(table, Object.keys(row)));
    prepared(db, statements.get(table)!).run(row);
  };
  // Spreads one bundle over several tables. A contact with a subgroup, one company and two
  // positions makes eight rows: four that every contact has, one for the subgroup and three for
  // the options.
  const write = ({ sharedCore: core, ...bundle }: ContactProjectionBundle) => {
    const key = { viewer_id: viewerId, organization_id: organizationId, contact_id: core.id };
    insert('workspace_contact_lifecycle', { ...key, status: 'active', lifecycle_rev: core.lifecycleRev });
    insert('workspace_contacts', contactToRow(viewerId, core, bundle.capabilities, bundle.policyRevision));
    insert('workspace_contact_viewer_overlays', overlayToRow(viewerId, organizationId, bundle.viewerOverlay));
    // `Number` turns the two grants into 0 or 1, as SQLite has no boolean type.
    insert('workspace_contact_access_paths', {
      ...key,
      workspace_granted: Number(bundle.workspaceAccess.granted),
      workspace_rev: bundle.workspaceAccess.rev,
      viewer_granted: Number(bundle.viewerAccess.granted),
      viewer_rev: bundle.viewerAccess.rev,
    });
    const placed = core.subgroupAssignment;
    if (placed)
      insert('workspace_contact_subgroups', { ...key, subgroup_id: placed.subgroupId, rev: placed.rev });
    for (const type of ['company', 'position'] as const) {
      for (const id of core[`${type}OptionIds`]) {
        insert('workspace_contact_attribute_assignments', { ...key, type, option_id: id });
      }
    }
  };

  type Page = { items: ContactProjectionBundle[]; nextToken: string | null };
  // The cursor is taken before the first page and used after the last, for the closing `sync`
  // request.
  const { snapshotId, baselineCursor } = await request<Record<string, string>>('snapshotStart', {});
  let nextToken: string | null = null;
  do {
    const page: Page = await request<Page>('snapshotPage', { snapshotId, nextToken, limit: 200 });
    // One transaction for each page of up to 200 contacts: 20,000 take 100 commits, not one for
    // every row.
    transaction(db, () => page.items.forEach(write));
    nextToken = page.nextToken;
  } while (nextToken);
  // The answer is not written; the request is made so that its transfer counts too.
  await request('sync', { cursor: baselineCursor, limit: 500 });
}

function measurePages(db: Db): BenchResult[] {
  const contacts = createContactRepositories(() => db).workspaceContactRepository;
  const scope = { viewerId, organizationId };
  // Walks the whole list to find the last cursor but one. If the cursors are c1, c2 and c3 and
  // nothing follows the page after c3, `deep` ends as c2. A whole step of 200 contacts still
  // follows it, so a page of 60 from there is full. With fewer than two cursors it stays null,
  // which means the first page.
  let deep: ContactListCursor | null = null;
  for (let next = contacts.listItems(scope).nextCursor; next; ) {
    const following: ContactListCursor | null = contacts.listItems({
      ...scope,
      cursor: next,
      limit: 200,
    }).nextCursor;
    if (following) deep = next;
    next = following;
  }
  const cases = [
    { name: 'the first page', search: '', cursor: null },
    { name: 'a page near the end', search: '', cursor: deep },
    { name: 'a searched page', search: 'müller', cursor: null },
  ];
  return cases.map(({ name, search, cursor }) => {
    const bare: number[] = [];
    const whole: number[] = [];
    // The two readings alternate, so that a slow moment of the machine affects both.
    for (let round = 0; round < PAGE_ROUNDS; round++) {
      bare.push(timeOf(() => readBarePage(db, search, cursor)));
      whole.push(timeOf(() => contacts.listPage({ ...scope, search, cursor, limit: PAGE_SIZE })));
    }
    const baseline = median(bare);
    return limited(
      `${name} of 60 contacts, to its bare statements`,
      median(whole) / baseline,
      'x',
      2,
      baseline,
    );
  });
}

/** The rows that a page is made of: the contacts, their number, their labels, subgroups and people. */
function readBarePage(db: Db, search: string, cursor: ContactListCursor | null): void {
  // A cursor's own `sortName` and `contactId` replace the empty ones; spreading null changes
  // nothing, and the reading then starts at the beginning.
  const values = { viewerId, organizationId, pattern: `%${search}%`, sortName: '', contactId: '', ...cursor };
  const ofViewer = 'viewer_id = @viewerId AND organization_id = @organizationId';
  // An empty search adds no condition, as `search &&` then yields the empty string itself. By
  // default SQLite's LIKE ignores case only for ASCII letters, so the search must have its "ü" in
  // lower case.
  const where = `${ofViewer} ${search && 'AND (normalized_name LIKE @pattern OR username LIKE @pattern)'}`;
  // Name and id are compared as a pair, so contacts of the same name are neither skipped nor
  // repeated between pages. The limit is 61: one row more than the page tells whether another page
  // follows.
  const rows = prepared<{ contact_id: string }>(
    db,
    `${contactSelectSql} WHERE ${where} AND (normalized_name, contact_id) > (@sortName, @contactId)
     ORDER BY normalized_name, contact_id LIMIT ${PAGE_SIZE + 1}`,
  ).all(values);
  // Leaves out the cursor's condition, so it counts all matches and not just those after the
  // cursor.
  prepared(db, `SELECT COUNT(*) FROM workspace_contacts WHERE ${where}`).get(values);
  // All ids travel as one JSON text in a single parameter, so the SQL stays the same however many
  // there are. With no rows it is `[]`, which matches nothing.
  const ids = JSON.stringify(rows.map((row) => row.contact_id));
  for (const table of [
    'workspace_contact_attribute_assignments LEFT JOIN contact_attribute_options USING (viewer_id, organization_id, type, option_id)',
    'workspace_contact_subgroups',
    'workspace_contact_user_access',
  ]) {
    const sql = `SELECT * FROM ${table} WHERE ${ofViewer} AND contact_id IN (SELECT value FROM json_each(@ids))`;
    prepared(db, sql).all({ ...values, ids });
  }
}
