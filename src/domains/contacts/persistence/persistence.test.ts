/*
 * Runs the contact and label repositories against a real database and checks what readers see
 * after baselines, live events and repairs. Each case starts from new repositories; `load` brings
 * in a baseline, `apply` sends live events, and the small helpers read the result back. The later
 * cases cover the caches that hang on a contact, the list of tables that must be cleared with it,
 * and the search for labels.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { contactCacheTables, contactTables } from '../../../core/account';
import type { ContactAccessEntry, ContactProjectionEvent } from '../../../shared/contact-records';
import {
  bundleOf,
  createTestRepositories,
  eventOf,
  notesOf,
  optionOf,
  org,
  policy,
  rev,
  viewer,
} from '../testing';
import { includedPeopleRootHash } from './access-store';

/**
 * Made here once so that the first beforeEach has a database to close. The helpers below look
 * these variables up when they are called, so they work on the current set.
 */
let { db, contacts, labels, load } = createTestRepositories();
beforeEach(() => {
  db.close();
  ({ db, contacts, labels, load } = createTestRepositories());
});

const apply = (...events: ContactProjectionEvent[]) => contacts.applyLiveBatch(viewer, org, events);
const get = (id: string) => contacts.get(viewer, org, id);
const list = (request = {}) => contacts.listPage({ viewerId: viewer, organizationId: org, ...request });
const idsOf = ({ items }: { items: { id: string }[] }) => items.map(({ id }) => id);
/**
 * The same `at` goes to the event and to its bundle; of two events the one with the higher number
 * is the later.
 */
const upsert = (id: string, at: number, core = {}) => eventOf(id, at, { bundle: bundleOf(id, core, at) });
const hide = (id: string, at: number) =>
  eventOf(id, at, { eventKind: 'WORKSPACE_ACCESS_SET', granted: false });

/**
 * Stages one person and finishes the snapshot, with the contact id as the snapshot id too. The
 * root hash is that of the single entry, so an announcedCount of 2 is wrong in the count alone.
 */
function storePeople(contactId: string, announcedCount = 1): void {
  const entry: ContactAccessEntry = {
    id: `entry-${contactId}`,
    organizationId: org,
    contactId,
    telegramUserId: '2000',
    isRecordOwner: true,
    hasImportedAccess: true,
    hasGrantedAccess: false,
    importedAt: null,
    grantedAt: null,
    grantedByUserId: null,
    telegramState: 'active',
    blockedAt: null,
    rev: rev(1),
    capabilities: null,
  };
  const digest = { count: announcedCount, rootHash: includedPeopleRootHash([entry]) };
  const snapshot = { ...digest, snapshotId: contactId, accessRevision: rev(1), policyRevision: policy };
  contacts.stageAccessPage(contactId, viewer, org, contactId, [entry]);
  contacts.finishAccessSnapshot(snapshot, viewer, org, contactId, digest);
}

describe('the contacts', () => {
  it('are the same record whether a baseline or an event wrote them', () => {
    // Chosen to need tidying: a no-break space in front, capitals with accents, and label ids that
    // are out of order and repeated.
    const core = {
      name: '\u00a0ÉLODIE Ørsted ',
      firstName: 'Élodie',
      knownByUserIds: ['2', '1'],
      companyOptionIds: ['b', 'a', 'b'],
      subgroupAssignment: { id: 'c:s', organizationId: org, contactId: 'c', subgroupId: 's', rev: rev(1) },
    };
    labels.applyLiveBatch(viewer, org, [optionOf('a'), optionOf('b')]);
    // normalized_name is read from the table itself, because the order of the list depends on it.
    const read = () => [get('c'), db.prepare('SELECT normalized_name FROM workspace_contacts').pluck().get()];
    load(bundleOf('c', core));
    const loaded = read();
    // An empty baseline removes the contact, so the event below has to create the row and does not
    // merely update the loaded one.
    load();
    expect(get('c')).toBeNull();
    apply(upsert('c', 1, core));
    expect(read()).toEqual(loaded);
    // The repeated 'b' is gone and the ids are sorted. The normalized name is trimmed and in small
    // letters but keeps its accents.
    expect(loaded).toMatchObject([
      { companyOptionIds: ['a', 'b'], subgroupId: 's', lastName: null },
      'élodie ørsted',
    ]);
  });

  // Each case gives the events that follow the baseline and the name read afterwards; undefined
  // means that the contact is not there. Numbers decide, not arrival: once access is taken away at
  // 5, an upsert at 4 changes nothing, while one at 6 brings the contact back.
  it.each<[string, ContactProjectionEvent[], string | undefined]>([
    ['an older core is ignored', [upsert('c', 5, { name: 'new' }), upsert('c', 4, { name: 'old' })], 'new'],
    ['an equal revision overwrites', [upsert('c', 5), upsert('c', 5, { name: 'second' })], 'second'],
    ['nothing follows a deletion', [eventOf('c', 2, { op: 'REMOVE' }), upsert('c', 9)], undefined],
    ['a late event does not show a hidden contact', [hide('c', 5), upsert('c', 4)], undefined],
    ['a later grant does', [hide('c', 5), upsert('c', 6, { name: 'back' })], 'back'],
    [
      'a personal path keeps it',
      [eventOf('c', 5, { eventKind: 'VIEWER_ACCESS_SET', granted: true }), hide('c', 5)],
      'c',
    ],
  ])('%s', (_case, events, name) => {
    load(bundleOf('c'));
    apply(...events);
    expect(get('c')?.name).toBe(name);
  });

  it('keep their rights when a core arrives for the whole workspace; a new one has none yet', () => {
    load(bundleOf('c'));
    // Carries the shared core without a bundle, and so says nothing about the rights of this
    // viewer.
    const bare = (id: string) =>
      eventOf(id, 2, { sharedCore: bundleOf(id, { name: 'renamed' }, 2).sharedCore });
    apply(bare('c'), bare('new'));
    expect(get('c')).toMatchObject({
      name: 'renamed',
      capabilityFreshness: 'fresh',
      viewerCapabilities: { canView: true },
    });
    expect(get('new')).toMatchObject({
      capabilityFreshness: 'missing',
      viewerCapabilities: { canView: false },
    });
  });

  it('keep their rights when an event from before the last change of rights arrives late', () => {
    load(bundleOf('c'));
    // An event under the earlier policy is dropped without harm to the state: the name stays 'c'
    // and the status SYNCED. The case below shows that 'P2' asks for a repair instead.
    apply(eventOf('c', 2, { bundle: { ...bundleOf('c', { name: 'late' }, 2), policyRevision: 'P0' } }));
    expect(list()).toMatchObject({ status: 'SYNCED', items: [{ name: 'c', capabilityFreshness: 'fresh' }] });
  });

  it('take nothing of a batch with too many labels, or of one under another policy', () => {
    load();
    // Eleven labels, which is over the limit for one contact.
    const companyOptionIds = [...'abcdefghijk'];
    // The upsert of 'a' is valid and comes first; the total of 0 at the end shows that it was not
    // kept when 'b' failed.
    expect(() => apply(upsert('a', 2), upsert('b', 2, { companyOptionIds }))).toThrow(
      'CONTACT_COMPANY_ASSIGNMENT_LIMIT_EXCEEDED',
    );
    const other = eventOf('a', 2, { bundle: { ...bundleOf('a'), policyRevision: 'P2' } });
    // Refused even without changes, since accepting it would move the cursor to 'c2' under a
    // policy that the copy was not loaded for.
    expect(() => contacts.applyChanges(viewer, org, [], 'c2', 'P2')).toThrow(
      'CONTACT_POLICY_REVISION_CHANGED',
    );
    // Here the request names the right policy but one bundle in it does not; a staged page is held
    // to the same rule.
    expect(() => contacts.applyChanges(viewer, org, [other], 'c2', policy)).toThrow('MIXED_SYNC');
    expect(() => contacts.stagePage('s', viewer, org, policy, [other.bundle!])).toThrow('MIXED_SNAPSHOT');
    // A live event does not throw: it changes no contact and marks the copy for repair.
    expect(apply(other).size).toBe(0);
    // The cursor is still 'c1', so neither refused call to applyChanges moved it.
    expect(list()).toMatchObject({ total: 0, projectionRevision: 'c1', status: 'REPAIRING' });
  });

  it('are listed by name, each once, and found by name, username and subgroup', () => {
    const subgroupAssignment = {
      id: 'c2:s',
      organizationId: org,
      contactId: 'c2',
      subgroupId: 's',
      rev: rev(1),
    };
    // Three names are equal once normalized, so only the ids can order them. The fourth matches
    // "ann" by its username alone.
    load(
      bundleOf('c3', { name: 'ANN' }),
      bundleOf('c1', { name: 'Ann' }),
      bundleOf('c2', { name: 'ann ', subgroupAssignment }),
      bundleOf('c4', { name: 'Ölaf', username: 'Annie' }),
    );
    const seen: string[] = [];
    // A limit of 0 is raised to 1, so the pages break between equal names, where a cursor without
    // the id would lose contacts.
    let page = list({ limit: 0 });
    // The last page has no cursor and ends the loop before its items are collected; the
    // expectation below adds them.
    for (; page.nextCursor; page = list({ limit: 1, cursor: page.nextCursor })) seen.push(...idsOf(page));
    expect([...seen, ...idsOf(page), page.total]).toEqual(['c1', 'c2', 'c3', 'c4', 4]);
    // Trimmed, and with "_" standing for one character, it fits "ann" in three names and in the
    // username Annie.
    expect(list({ search: ' A_N ' }).total).toBe(4);
    for (const search of ['ÖL', 'olaf', '@ann']) expect(idsOf(list({ search }))).toEqual(['c4']);
    expect(idsOf(list({ subgroupId: 's' }))).toEqual(['c2']);
    expect(contacts.stats(viewer, org)).toEqual({ total: 4, unassigned: 3 });
    expect(contacts.subgroupCounts(viewer, org)).toEqual([{ subgroupId: 's', count: 1 }]);
    // 'x' is no contact and therefore has no entry.
    expect(contacts.importPresence(viewer, org, ['user-c1', 'x'])).toEqual([
      { telegramUserId: 'user-c1', status: 'workspace_visible' },
    ]);
    // Another viewer of the same workspace has neither rows nor a state, which reads as
    // UNINITIALIZED.
    expect(list({ viewerId: '2000' })).toMatchObject({
      items: [],
      status: 'UNINITIALIZED',
      initialized: false,
    });
  });

  it('hide a deleted label, and have the labels repaired for an unknown one', () => {
    // Makes 'gone' known as deleted and 'z' known as present; 'a' is never delivered.
    labels.applyChanges(
      viewer,
      org,
      [
        { op: 'REMOVE', option: optionOf('gone') },
        { op: 'UPSERT', option: optionOf('z') },
      ],
      'a1',
    );
    load(bundleOf('c', { companyOptionIds: ['gone', 'z'] }), bundleOf('d', { companyOptionIds: ['a', 'z'] }));
    expect(get('c')?.companyOptionIds).toEqual(['z']);
    // The baseline already holds 'd' with its unknown label, yet the state is in order until 'd'
    // is read. This check must therefore stay before that read.
    expect(labels.getState(viewer, org)?.status).toBe('SYNCED');
    // The unknown label keeps a placeholder, whereas the deleted one was left out.
    expect(get('d')?.companies.map(({ name }) => name)).toEqual(['z', 'Label unavailable']);
    expect(labels.getState(viewer, org)).toMatchObject({
      last_error_code: 'CONTACT_ATTRIBUTE_REFERENCE_MISSING',
    });
  });
});

describe('the caches', () => {
  // The last column lists the contacts whose cached rows remain. 'kept' shows that only the rows
  // of the lost contact go, except when the viewer changes and nothing may stay.
  it.each([
    ['it is deleted', () => apply(eventOf('c', 2, { eventKind: 'CONTACT_DELETE' })), ['kept']],
    ['access to it is lost', () => apply(hide('c', 2)), ['kept']],
    ['a baseline lacks it', () => load(bundleOf('kept')), ['kept']],
    ['another viewer signs in', () => contacts.activateViewer('2000'), []],
  ])('go with their contact when %s', (_case, act, left) => {
    expect(contacts.activateViewer(viewer)).toBe(false);
    load(bundleOf('c'), bundleOf('kept'));
    // Gives each contact one row in each of the tables checked below, so a leftover or a missing
    // row shows up in the comparison.
    for (const id of ['c', 'kept']) {
      contacts.replaceNotes(viewer, org, id, notesOf(1));
      contacts.cacheTimeline(viewer, org, id, [{ id: 'entry', kind: 'kind', payload: {} }]);
      storePeople(id);
    }
    act();
    // The staging tables are left out. The table name is passed as the message so that a failure
    // tells which one it was.
    for (const table of contactCacheTables.filter((name) => !name.endsWith('stage'))) {
      expect(db.prepare(`SELECT contact_id FROM ${table}`).pluck().all(), table).toEqual(left);
    }
  });

  it('judge the notes against the revisions of their contact, their hash and the policy', () => {
    load(bundleOf('c'));
    const status = (sharedNotesRev: string | null, privateNotesRev: string | null = null) =>
      contacts.inspectNotes(viewer, org, 'c', { sharedNotesRev, privateNotesRev }).status;
    // Each flaw spoils one field of a payload that is otherwise right; the last is a revision in
    // small letters, which isUlidOrNull refuses.
    for (const flaw of [{ hashVersion: 2 }, { sharedCount: 2 }, { sharedNotesRev: 'a'.repeat(26) }]) {
      expect(() => contacts.replaceNotes(viewer, org, 'c', { ...notesOf(2), ...flaw })).toThrow(
        'INTEGRITY_MISMATCH',
      );
    }
    // None of the refused payloads left anything behind.
    expect(status(null)).toBe('missing');
    contacts.replaceNotes(viewer, org, 'c', notesOf(2));
    // The stored shared revision is rev(2) and the private one null. The last pair is stale
    // because a private revision is expected and none is stored, although the shared ones are
    // equal.
    expect([status(rev(2)), status(rev(1)), status(null), status(rev(3)), status(rev(2), rev(1))]).toEqual([
      'fresh',
      'ahead',
      'ahead',
      'stale',
      'stale',
    ]);
    // Changes the text behind the store, so the stored hash no longer fits.
    db.exec("UPDATE workspace_contact_notes SET body = 'Altered'");
    expect(status(rev(2))).toBe('invalid');
    // While a baseline is under way the projection is not SYNCED, so readNotes gives null and the
    // altered notes count as missing, not invalid.
    contacts.beginBaseline(viewer, org);
    expect(status(rev(2))).toBe('missing');
  });

  it('serve the included people only whole and for the present access revision', () => {
    load(bundleOf('c'));
    storePeople('c');
    // Two people are announced and one was staged. The read that follows shows that the earlier
    // list survives the refusal.
    expect(() => storePeople('c', 2)).toThrow('CONTACT_ACCESS_INTEGRITY_MISMATCH');
    expect(contacts.readAccess(viewer, org, 'c', rev(1))).toMatchObject([
      { telegramUserId: '2000', isRecordOwner: true },
    ]);
    // Moves the contact to a later access revision: the list for 1 is out of date, none was
    // fetched for 2, and a snapshot that still names 1 is refused.
    apply(upsert('c', 2));
    expect([1, 2].map((at) => contacts.readAccess(viewer, org, 'c', rev(at)))).toEqual([null, null]);
    expect(() => storePeople('c')).toThrow('CONTACT_ACCESS_REVISION_CHANGED');
  });
});

// No cascade clears a table that lacks a foreign key, so its rows stay unless the code deletes
// them by name. The schema is asked for such tables, and a new one fails here until it is listed.
it('knows every table that keeps something of a contact without a foreign key to it', () => {
  const kept = db
    .prepare(
      `SELECT name FROM sqlite_master made WHERE type = 'table' AND name LIKE 'workspace_contact%'
         AND EXISTS (SELECT 1 FROM pragma_table_info(made.name) WHERE name = 'contact_id')
         AND NOT EXISTS (SELECT 1 FROM pragma_foreign_key_list(made.name))`,
    )
    .pluck()
    .all();
  // These two hold contact ids as well but are not among the caches, so they are named here.
  const own = ['workspace_contact_lifecycle', 'workspace_contact_snapshot_stage'];
  expect([...contactCacheTables, ...own].sort()).toEqual(kept.sort());
  expect(contactTables).toEqual(expect.arrayContaining(kept));
});

it('lists labels by the beginning of their name, archived ones only when a contact carries them', () => {
  // The newer 'a' comes first, so the outdated one must be ignored even within the same batch.
  labels.applyLiveBatch(viewer, org, [
    optionOf('a', { name: ' Acme Ltd', rev: rev(2) }),
    optionOf('a', { name: 'Outdated' }),
    optionOf('b', { name: 'The Acme' }),
    optionOf('c', { name: 'Acme Old', status: 'archived' }),
    optionOf('d', { name: 'Acme Gone', deleted: true }),
  ]);
  const page = (request: object) =>
    labels.listPage({ viewerId: viewer, organizationId: org, type: 'company', ...request });
  // 'The Acme' has the word but does not begin with it; the archived and the deleted label are
  // left out.
  expect(idsOf(page({ search: 'ACM' }))).toEqual(['a']);
  // An archived label that is asked for by id joins the list, while a deleted one is only reported
  // as deleted.
  expect(page({ search: 'acm', includeArchivedOptionIds: ['c', 'd'] })).toMatchObject({
    items: [{ id: 'a' }, { id: 'c' }],
    selectedOptions: [{ id: 'c' }],
    deletedOptionIds: ['d'],
  });
  // The page after 'Acme Ltd' goes on with 'The Acme' and passes over the archived 'Acme Old'
  // between them.
  expect(idsOf(page({ cursor: page({ limit: 1 }).nextCursor }))).toEqual(['b']);
  expect(labels.findByName(viewer, org, 'company', 'acme gone')).toBeNull();
  // One row for each of the four ids: archived and deleted labels are counted too, and 'a' only
  // once.
  expect(labels.integrityRows(viewer, org)).toHaveLength(4);
});
