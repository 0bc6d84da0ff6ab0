/*
 * Checks the workspace reads from end to end: rows are written straight into the database of a new
 * test core, asked for over the invoke channels a page uses, and the answers compared with lists
 * worked out by hand. Before each test registerDbIpc is wired to that core, with two variables
 * left to the tests: incompleteLists collects the workspaces reported through onUnknownMembers,
 * and search is what searchOf answers. As the rows go in by plain SQL, a change is announced only
 * where a test broadcasts it. The last test fills its tables through the notification cache
 * instead.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { AnswerOf, InvokeChannel, PayloadOf } from '../../core/bridge/contract';
import { createTestCore, type TestCore } from '../../core/testing';
import type { MembershipPageRequest } from '../../shared/workspace-records';
import type { MemberSearch } from '../../telegram/runtime';
import { registerDbIpc } from './db-channels';
import { createOrgNotificationCache } from './notification-cache';

let core: TestCore;
let incompleteLists: string[];
/**
 * Handed over as a function, so a test can change it after the channels are registered.
 */
let search: MemberSearch;

beforeEach(async () => {
  core = await createTestCore();
  incompleteLists = [];
  search = 'complete';
  core.activate('1');
  registerDbIpc({
    registry: core.registry,
    getDb: () => core.db,
    broadcasts: core.broadcasts,
    files: { allowEmbeddedLocalFiles() {} },
    clock: core.clock,
    onUnknownMembers: (orgId) => incompleteLists.push(orgId),
    searchOf: () => search,
  });
});
afterEach(() => core.dispose());

const ask = <C extends InvokeChannel>(channel: C, payload?: PayloadOf<C>) =>
  core.page.invoke(channel, payload) as Promise<AnswerOf<C>>;

/** Adds rows; what is not given is an active record of the workspace "org". */
function insert(table: string, ...rows: Array<Record<string, unknown>>): void {
  // Each row gets a statement of its own, so rows of one call may have different columns. Table
  // and column names become part of the SQL text, and only the values are bound.
  for (const row of rows) {
    const columns = Object.keys(row);
    core.db
      .prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`)
      .run(...Object.values(row));
  }
}

const inWorkspace = { organizationId: 'org', status: 'active', rev: '1' };
/**
 * The changes are spread last, so they win over the defaults: { status: 'removed' } replaces the
 * 'active' that comes from inWorkspace.
 */
const member = (userId: string, role = 'member', changes: object = {}) =>
  insert('memberships', {
    id: `org:${userId}`,
    entityId: 'org',
    entityType: 'organization',
    telegramUserId: userId,
    role,
    invitationStatus: 'accepted',
    ...inWorkspace,
    ...changes,
  });
/**
 * Adds only the row for the subgroup; organizationId stays "org". Somebody who should also belong
 * to the workspace itself needs a member() row besides, as '3' and '9' have below.
 */
const teammate = (userId: string, subgroupId: string, role = 'member', changes: object = {}) =>
  member(userId, role, {
    id: `${subgroupId}:${userId}`,
    entityId: subgroupId,
    entityType: 'subgroup',
    ...changes,
  });
/**
 * A member without such a row is a stranger to the lists: no name to sort by, and set apart when
 * collapseUndiscovered is on. In the lists below these are '20' and '100'.
 */
const person = (userId: string, firstName: string | null, lastName = '', username = '') =>
  insert('td_users', {
    user_id: userId,
    first_name: firstName,
    last_name: lastName,
    username,
    raw_json: JSON.stringify({ _: 'user', id: Number(userId) }),
  });

describe('member lists', () => {
  const page: MembershipPageRequest = {
    orgId: 'org',
    entityType: 'organization',
    entityId: 'org',
    limit: 3,
    cursor: null,
    filter: null,
  };
  const list = async (changes: Partial<MembershipPageRequest> = {}) =>
    (await ask('db:org:memberships:listEntityCursor', { ...page, limit: 50, ...changes })).items.map(
      ({ telegramUserId }) => telegramUserId,
    );

  beforeEach(() => {
    member('10', 'owner');
    member('9', 'admin');
    for (const id of ['2', '3', '4', '5', '100', '20']) member(id);
    member('6', 'member', { status: 'removed' });
    teammate('3', 'team', 'team_lead');
    teammate('9', 'team');
    person('9', 'Zoë');
    person('2', 'Ülkü', 'Şahin', 'ulku');
    person('3', 'Bea');
    person('4', 'anna');
    person('5', 'Anna', '', 'second');
    person('10', 'Olga');
  });

  it('sorts by role, then the reader, then names without letter case and accents, then numbers', async () => {
    // Owner '10' and admin '9' lead. '3' is a plain member of the workspace but leads a team,
    // which puts it before the other members. '20' and '100' have no name and come before those
    // who have one, as numbers and not as text. 'anna' and 'Anna' are equal without case, so 4
    // goes before 5, and 'Ülkü' sorts under u. '6' is removed and missing.
    const expected = ['10', '9', '3', '20', '100', '4', '5', '2'];
    expect(await list()).toEqual(expected);
    // The reader moves up only within the plain members: '2' goes from last place to the fourth,
    // still behind the team lead.
    expect(await list({ currentUserId: '2' })).toEqual(['10', '9', '3', '2', '20', '100', '4', '5']);
    // The index counts from zero in the order without a reader: 10, 9, 3, 20 and 100 stand before
    // '4'.
    expect(await ask('db:org:memberships:getSortedIndex', { orgId: 'org', telegramUserId: '4' })).toBe(5);
    expect(await ask('db:org:memberships:getSortedIndex', { orgId: 'org', telegramUserId: '6' })).toBeNull();
    const second = await ask('db:org:memberships:listPaged', { orgId: 'org', limit: 3, offset: 3 });
    expect(second.map(({ telegramUserId, role }) => [telegramUserId, role])).toEqual([
      ['20', 'member'],
      ['100', 'member'],
      ['4', 'member'],
    ]);
  });

  it.each([undefined, '2', '3', '10'])('pages through everybody once, read by %s', async (currentUserId) => {
    const seen: string[] = [];
    let { cursor } = page;
    // The first cursor is null, so the body has to run once before the condition is looked at.
    // Eight members at three to a page arrive as 3, 3 and 2; a repeated or skipped member at a
    // page border would show in the comparison with the whole list.
    do {
      const { items, nextCursor } = await ask('db:org:memberships:listCursor', {
        ...page,
        currentUserId,
        cursor,
      });
      seen.push(...items.map(({ telegramUserId }) => telegramUserId));
      cursor = nextCursor;
    } while (cursor);
    expect(seen).toEqual(await list({ currentUserId }));
  });

  it('keeps its order when people, roles and names change', async () => {
    // Reads the list once before anything changes, so an order kept from this read would show up
    // as a wrong answer below.
    await list();
    core.db.prepare("UPDATE td_users SET first_name = 'Aaron' WHERE user_id = '2'").run();
    core.db.prepare("UPDATE memberships SET role = 'admin' WHERE id = 'org:4'").run();
    core.db.prepare("DELETE FROM memberships WHERE id = 'org:100'").run();
    member('7');
    person('7', 'Áa');
    // '4' is an admin now and 'anna' sorts before 'Zoë'. '7' is 'aa' without its accent, which
    // puts it before 'Aaron', and '2' has passed '5'.
    expect(await list()).toEqual(['10', '4', '9', '3', '20', '7', '2', '5']);
    // The row exists inside the transaction only. A list that had taken it in at the insert would
    // still show '8' after the rollback.
    expect(() =>
      core.db.transaction(() => {
        member('8', 'owner');
        throw new Error('rolled back');
      })(),
    ).toThrow();
    expect(await list()).not.toContain('8');
  });

  it('prepares the list of an opened workspace, and misses nothing that changes meanwhile', async () => {
    // Two thousand more members without names make the list long enough for changes to arrive
    // while it may still be in preparation.
    for (let id = 1_000; id < 3_000; id++) member(String(id));
    core.broadcasts.broadcastSyncState({ orgId: 'org', status: 'SYNCED' });
    // Both changes follow the broadcast at once, with no pause between, and neither is announced.
    core.db.prepare("UPDATE td_users SET first_name = 'Aaron' WHERE user_id = '2'").run();
    core.db.prepare("DELETE FROM memberships WHERE id = 'org:1000'").run();
    await new Promise((resolve) => setTimeout(resolve, 50));
    const everybody = await list({ limit: 3_000 });
    // Eight active members from the setup and 2,000 new ones, less the deleted '1000'. The named
    // ones close the list, with '2' now first among them as 'Aaron'.
    expect(everybody).toHaveLength(2_007);
    expect(everybody.slice(-3)).toEqual(['2', '4', '5']);
    expect(everybody).not.toContain('1000');
  });

  // Spaces around the query and letter case do not count, and 'ülkü ş' runs across first and last
  // name. The signs _ and % work as wildcards: 'b_a' finds 'Bea' and 'a%na' finds 'anna'. 'n%a%n'
  // finds nobody, since no n follows the last a of 'Anna'. The row with thirty % signs is a long
  // pattern that has to end without a match.
  it.each([
    [' ANN ', ['4', '5']],
    ['ülkü ş', ['2']],
    ['ŞAHİN', ['2']],
    ['SECOND', ['5']],
    ['b_a', ['3']],
    ['a%na', ['4', '5']],
    ['n%a%n', []],
    [`a${'%'.repeat(30)}z`, []],
    ['nobody', []],
  ])('finds %s', async (query, expected) => {
    const { items } = await ask('db:org:memberships:searchEntityCursor', { ...page, query });
    expect(items.map(({ telegramUserId }) => telegramUserId)).toEqual(expected);
  });

  it('can keep the list of strangers for the last page', async () => {
    teammate('100', 'team');
    const request = {
      ...page,
      entityType: 'subgroup',
      entityId: 'team',
      limit: 1,
      collapseUndiscovered: true,
      undiscoveredOnLastPage: true,
    } as const;
    // With a limit of 1 the two known members of the team fill two pages, '9' and then '3'. The
    // first page already tells how many strangers there are but not who; the second has no next
    // cursor and names '100'.
    const first = await ask('db:org:memberships:listEntityCursor', request);
    const last = await ask('db:org:memberships:listEntityCursor', { ...request, cursor: first.nextCursor });
    expect(first).toMatchObject({ undiscoveredCount: 1, undiscoveredMembers: [] });
    // One entry for each of the two reads: the workspace is reported again with the second page.
    expect(incompleteLists).toEqual(['org', 'org']);
    expect(last).toMatchObject({ nextCursor: null, undiscoveredMembers: [{ telegramUserId: '100' }] });
  });

  it.each([
    ['running', { undiscoveredCount: 0, undiscoveredMembers: [], isDiscovering: true }],
    ['partial', { undiscoveredCount: 2, undiscoveredMembers: [], isDiscovering: false }],
    [
      'complete',
      {
        undiscoveredCount: 2,
        undiscoveredMembers: [{ telegramUserId: '20' }, { telegramUserId: '100' }],
        isDiscovering: false,
      },
    ],
  ] as const)('calls strangers undiscovered only after the search for them: %s', async (state, expected) => {
    search = state;
    const request = { ...page, limit: 60, collapseUndiscovered: true };
    expect(await ask('db:org:memberships:listEntityCursor', request)).toMatchObject(expected);
    // The report does not depend on the state of the search: '20' and '100' are unknown in the
    // three cases alike, and one read reports the workspace once.
    expect(incompleteLists).toEqual(['org']);
  });

  it('tells no number of a photo that an earlier run has stored: it may be another file’s now', async () => {
    const profile_photo = { small: { id: 44 }, big: { id: 45 } };
    // Without a WHERE this changes each stored person, so the first item, '10', has the photo too.
    // The stored id carries the mark 'earlier', and the numbers 44 and 45 must come back as 0.
    core.db
      .prepare("UPDATE td_users SET avatar_small_file_id = 'earlier:44', raw_json = ?")
      .run(JSON.stringify({ _: 'user', profile_photo }));
    const { items } = await ask('db:org:memberships:listEntityCursor', page);
    expect(items[0]?.cachedUser).toMatchObject({ profile_photo: { small: { id: 0 }, big: { id: 0 } } });
  });

  it('ranks the workspace’s managers first in a subgroup, and lists strangers apart', async () => {
    teammate('100', 'team');
    const answer = await ask('db:org:memberships:listEntityCursor', {
      ...page,
      entityType: 'subgroup',
      entityId: 'team',
      collapseUndiscovered: true,
    });
    // '9' is a plain member of the team but an admin of the workspace, and that outranks the team
    // lead '3'. The effective role is null for '3', who is only a member of the workspace.
    expect(answer).toMatchObject({
      items: [
        { telegramUserId: '9', role: 'member', effectiveOrganizationRole: 'admin', cachedUser: { id: 9 } },
        { telegramUserId: '3', role: 'team_lead', effectiveOrganizationRole: null },
      ],
      nextCursor: null,
      undiscoveredCount: 1,
      undiscoveredMembers: [{ telegramUserId: '100', role: 'member' }],
    });
    // '3', '9' and '100' have a row in the team by now, so five of the eight remain, in the usual
    // order.
    expect(await list({ filter: 'without_subgroup' })).toEqual(['10', '20', '4', '5', '2']);
  });

  // Numbers below one become 1 and fractions are cut off. A limit that is not a number is not
  // converted: '20' gives the default of 60, not 20.
  it.each([
    [0, 1],
    [-5, 1],
    ['20' as unknown as number, 60],
    [2.9, 2],
  ])('takes a limit of %s for %i', async (limit, expected) => {
    // Makes 78 members with the eight from the setup, so an answer of 60 comes from the limit and
    // not from a short list.
    for (let id = 1_000; id < 1_070; id++) member(String(id));
    expect((await ask('db:org:memberships:listCursor', { ...page, limit })).items).toHaveLength(expected);
  });

  it('answers the small questions of the add-member dialogs', async () => {
    insert('subgroups', { id: 'team', name: 'Team', ...inWorkspace });
    // '7' is only invited to the workspace, yet has an accepted row in the team. The answers below
    // differ in whether such a person counts.
    member('7', 'member', { invitationStatus: 'pending' });
    teammate('7', 'team');
    const users = { orgId: 'org', userIds: ['3', '3', '', '7', '9', '404'] };
    // The one broadcast of this test, and the source of revision 1 in the answers below.
    core.broadcasts.broadcastDbChanged({ tables: ['memberships'] });
    // '3' is asked for twice and told once, '404' is no member, and the invited '7' counts as
    // contained.
    expect(await ask('db:org:memberships:containsUsers', users)).toEqual({
      userIds: ['3', '7', '9'],
      revision: 1,
    });
    expect(await ask('db:org:memberships:teamLeadForUsers', users)).toEqual([
      { telegramUserId: '3', entityId: 'team' },
    ]);
    // '7' is left out here, although the count of the team below includes it.
    expect(await ask('db:org:memberships:subgroupPairsForUsers', users)).toEqual([
      { telegramUserId: '3', entityId: 'team', role: 'team_lead' },
      { telegramUserId: '9', entityId: 'team', role: 'member' },
    ]);
    expect(await ask('db:org:memberships:subgroupCounts', { orgId: 'org' })).toEqual([
      { entityId: 'team', count: 3 },
    ]);
    // The eight active members and the invited '7'; the removed '6' is not counted.
    expect(await ask('db:org:memberships:count', { orgId: 'org' })).toEqual({
      count: 9,
      roleCounts: { owner: 1, admin: 1, member: 7 },
      revision: 1,
    });
    expect(await ask('db:memberships:byUser', { telegramUserId: '9' })).toHaveLength(2);
    expect(await ask('db:org:memberships:subgroupMembers', { orgId: '', subgroupId: 'team' })).toEqual([]);
  });
});

describe('workspaces and their parts', () => {
  it('lists what is not removed, with quick links that can be read', async () => {
    const org = { name: 'B', status: 'active', rev: '1' };
    insert(
      'organizations',
      { id: 'b', ...org },
      { id: 'a', ...org, name: 'A' },
      { id: 'c', ...org, status: 'removed' },
      { id: 'd', ...org, name: 'Ёлка' },
      { id: 'e', ...org, name: 'ёж' },
      { id: 'f', ...org, name: 'a team' },
    );
    insert(
      'organization_quick_links',
      { organization_id: 'a', links_json: '[{"id":"1"}]' },
      { organization_id: 'b', links_json: 'damaged' },
    );
    const organizations = await ask('db:organizations:list');
    // Folding letter case puts 'a team' between 'A' and 'B', and 'ёж' before 'Ёлка'. The removed
    // 'c' is missing. Links are null both for damaged text, as in 'b', and where there is no row.
    expect(organizations.map(({ id, quickLinks }) => [id, quickLinks])).toEqual([
      ['a', [{ id: '1' }]],
      ['f', null],
      ['b', null],
      ['e', null],
      ['d', null],
    ]);
    expect(organizations[0]).not.toHaveProperty('updated_at_ms');
    expect(await ask('db:organizations:get', { orgId: 'c' })).toBeUndefined();
    for (const [id, name] of [
      ['2', 'Team 10'],
      ['3', 'team 2'],
      ['1', 'Team 2'],
    ]) {
      insert('subgroups', { id, name, ...inWorkspace });
    }
    const subgroups = await ask('db:org:subgroups:list', { orgId: 'org' });
    // Numbers in names compare by value, so 'Team 10' comes last. 'Team 2' and 'team 2' are equal
    // by name and fall back to their ids, 1 before 3.
    expect(subgroups.map(({ id }) => id)).toEqual(['1', '3', '2']);
  });

  it('counts people, chats and what needs attention', async () => {
    member('1', 'owner');
    member('2', 'admin', { invitationStatus: 'pending' });
    member('3');
    member('4', 'member', { invitationStatus: 'ignored' });
    teammate('1', 'a', 'team_lead');
    teammate('3', 'a', 'team_lead');
    teammate('4', 'b', 'team_lead', { status: 'removed' });
    insert('subgroups', { id: 'b', name: 'B', ...inWorkspace }, { id: 'a', name: 'A', ...inWorkspace });
    const status = (kind: string, more = {}) => JSON.stringify({ _: `chatMemberStatus${kind}`, ...more });
    const chats: Array<[string, string | null, string | null]> = [
      ['-1001', 'a', status('Creator')],
      ['-1002', 'uncategorized', status('Administrator')],
      ['-1003', null, status('Restricted', { is_member: true })],
      ['-1004', 'gone', status('Restricted', { is_member: false })],
      ['-1005', 'b', null],
    ];
    for (const [id, subgroupId, statusRaw] of chats) {
      insert('group_chats', { id, telegramChatId: id, subgroupId, ...inWorkspace });
      // '-1005' gets neither a td_chats nor a td_supergroups row: a chat of the workspace that
      // this account knows nothing about.
      if (!statusRaw) continue;
      // Cuts '-100' off the chat id: '-1003' belongs to supergroup 3, which ties the two td rows
      // together.
      const number = Number(id.slice(4));
      insert('td_chats', {
        chat_id: id,
        type: 'chatTypeSupergroup',
        raw_json: JSON.stringify({ type: { _: 'chatTypeSupergroup', supergroup_id: number } }),
      });
      insert('td_supergroups', { supergroup_id: String(number), status_raw: statusRaw });
    }
    // Each person counts once, under the highest role: '1' as owner although also a team lead, '3'
    // as the one team lead. Only '2' is pending, since an ignored invitation does not count.
    // 'uncategorized', null and the unknown 'gone' make three uncategorized chats. '2' and '4'
    // have no subgroup, because the row of '4' in 'b' is removed, and for the same reason 'b' has
    // no lead.
    expect(await ask('db:org:dashboard:overview', { orgId: 'org' })).toEqual({
      people: { total: 4, owners: 1, admins: 1, teamLeads: 1, members: 1, pending: 1 },
      chats: { total: 5, owners: 1, admins: 1, members: 1, notPart: 2 },
      subgrouping: { subgroups: 2, categorizedChats: 2, uncategorizedChats: 3 },
      health: { nonAdminChats: 3, membersWithoutSubgroup: 2, subgroupIdsWithoutTeamLead: ['b'] },
      revision: 0,
    });
  });

  it('refuses everything while no account is active', async () => {
    core.account.accountLifecycle.markIdentityPending();
    await expect(ask('db:organizations:list')).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
  });
});

it('remembers the change log that was seen, and what of it is unread', async () => {
  const cache = createOrgNotificationCache(core.db, core.clock);
  const item = (cursor: string) => ({
    cursor,
    tsMs: 1,
    op: 'UPSERT',
    entityType: 'subgroup',
    entityId: 's',
    payload: { name: cursor },
  });
  const state = () => ask('db:org:notifications:state', { orgId: 'org' });
  expect(await state()).toBeNull();
  cache.cachePage({ orgId: 'org', items: [item('5'), item('4')], nextCursor: '4' });
  cache.cacheReadState({ orgId: 'org', latestCursor: '9', readCursor: '4', readAtMs: 7, unreadCount: 1 });
  // An older page without a nextCursor ends the log: the oldest cursor moves to '2', hasMore
  // becomes 0, and the newest cursor and the read state stay as they were.
  cache.cachePage({ orgId: 'org', items: [item('3'), item('2')] });
  expect(await state()).toMatchObject({
    newestLoadedCursor: '5',
    oldestLoadedCursor: '2',
    nextCursor: null,
    hasMore: 0,
    readCursor: '4',
    readAtMs: 7,
    unreadCount: 1,
  });
  const stored = await ask('db:org:notifications:list', { orgId: 'org' });
  expect(stored.map(({ cursor, payloadJson }) => [cursor, payloadJson])[0]).toEqual(['5', '{"name":"5"}']);
  cache.cacheReadState({
    orgId: 'org',
    latestCursor: null,
    readCursor: null,
    readAtMs: null,
    unreadCount: 0,
  });
  cache.cachePage({ orgId: 'org', items: [] });
  // With the read cursor gone, the four stored entries 5, 4, 3 and 2 count as unread, although the
  // read state just given said 0.
  expect((await state())?.unreadCount).toBe(4);
});
