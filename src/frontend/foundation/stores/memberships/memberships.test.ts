/*
 * Tests the member-list and presence stores through a scripted bridge, with each test deciding
 * when a database read is answered. A list is opened with `ensureGridContext` and `loadGridPage`;
 * change events, answers and resets are then interleaved to check that revisions and session
 * boundaries decide which answers count. Presence lookups are checked in the same way, with
 * answers that come too late.
 */
import { act } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { MembershipListPage } from '../../../../shared/workspace-records';
import { type Deferred, deferred, type Sample, scriptBridge } from '../../testing';
import {
  ensureGridContext,
  getGridContext,
  loadGridPage,
  type MembershipGridQuery,
  refreshMembershipPresence,
  requestMembershipPresence,
  runResets,
  setGridTombstone,
  useMembershipGridStore,
  useMembershipPresenceStore,
} from '..';

const bridge = scriptBridge();
afterEach(() => vi.useRealTimers());

const LIST = 'db:org:memberships:listEntityCursor';
const CONTAINS = 'db:org:memberships:containsUsers';

const query = (change: Partial<MembershipGridQuery> = {}): MembershipGridQuery => ({
  orgId: 'w1',
  entityType: 'organization',
  entityId: 'w1',
  currentUserId: '42',
  searchQuery: '',
  pageSize: 2,
  filter: null,
  collapseUndiscovered: false,
  ...change,
});

/** A member list whose reads the test resolves in order. */
function openList() {
  // Reads still unanswered, oldest first. `answer` takes from the front, so answers reach the
  // reads in the order in which they were made.
  const open: Deferred<Sample<MembershipListPage>>[] = [];
  bridge.answer(LIST, () => {
    open.push(deferred());
    return open.at(-1)!.promise;
  });
  const key = ensureGridContext(query());
  void loadGridPage(key);
  /** One letter per member; "x" has been removed. */
  const answer = (members: string, { revision = 1, more = false } = {}) =>
    act(async () =>
      open.shift()!.resolve({
        items: [...members].map((id) => ({
          telegramUserId: id,
          status: id === 'x' ? 'removed' : 'active',
          cachedUser: { first_name: id },
        })),
        nextCursor: more ? { telegramUserId: members.at(-1) } : null,
        undiscoveredCount: 0,
        undiscoveredMembers: [],
        revision,
      }),
    );
  const context = () => getGridContext(key)!;
  return { key, answer, open, context, shown: () => context().orderedUserIds.join('') };
}

const announce = (revision: number, tables = ['memberships']) =>
  bridge.emit('db:changed', { orgId: 'w1', tables, revision });

describe('a member list', () => {
  it('is shared by queries that differ only in how the search is written', () => {
    const asked = { filter: 'without_subgroup', collapseUndiscovered: true };
    const keys = [' Ann ', 'ann'].map((searchQuery) => ensureGridContext(query({ ...asked, searchQuery })));
    // Trimming and lower-casing turn both spellings into `ann`, so they get one key. The page size
    // is not part of it.
    expect(new Set(keys)).toEqual(
      new Set(['w1:organization:w1:42:ann:without_subgroup:collapse-undiscovered']),
    );
  });

  it('pages with one read at a time, without removed rows, until the cursor stands still', async () => {
    const { key, answer, context, shown } = openList();
    // The first page is still being read, so this call must not add a read; the total of two below
    // proves it.
    void loadGridPage(key);
    await answer('xab', { more: true });
    void loadGridPage(key);
    // The cursor after the first page was `b` and is `b` again, so the list ends although the
    // answer still carries a cursor. The repeated `b` is not listed twice.
    await answer('cb', { more: true });
    expect([shown(), context().hasMore, await loadGridPage(key)]).toEqual(['abc', false, false]);
    expect(bridge.calls(LIST)).toHaveLength(2);
  });

  it('drops an answer that a change has overtaken and reads again once', async () => {
    const { answer, context, shown } = openList();
    announce(6);
    announce(7);
    // Revision 6 is behind the 7 announced since, so these rows are not shown and one further read
    // follows.
    await answer('ab', { revision: 6 });
    expect(context()).toMatchObject({ initialized: false, loading: true });
    await answer('ac', { revision: 7 });
    announce(8, ['subgroups']);
    expect([shown(), bridge.calls(LIST).length]).toEqual(['ac', 2]);
  });

  it('keeps every object, and its length, through a re-read that the main process cuts short', async () => {
    const { answer, context } = openList();
    await answer('abcd', { more: true });
    const [before, users] = [context(), useMembershipGridStore.getState().usersById];
    announce(2, []);
    // The re-read has to restore four rows. The first answer brings three, so a second read
    // fetches `d`; equal results then keep the old objects, and identity comparisons see no
    // change.
    await answer('abc', { revision: 2, more: true });
    await answer('d', { revision: 2, more: true });
    expect(context().revision).toBe(2);
    for (const field of ['orderedUserIds', 'membershipsByUserId', 'cursor', 'undiscoveredMembers'] as const) {
      expect(context()[field]).toBe(before[field]);
    }
    expect(useMembershipGridStore.getState().usersById).toBe(users);
  });

  it('hides a removed member until the database has dropped them', async () => {
    const { key, answer, context, shown } = openList();
    await answer('ab');
    setGridTombstone(key, 'a', true);
    announce(2);
    // The database still returns `a` at revision 2, so the tombstone has to stay or the row would
    // reappear.
    await answer('ab', { revision: 2 });
    expect([shown(), context().tombstones]).toEqual(['b', { a: true }]);
    announce(3);
    await answer('b', { revision: 3 });
    expect(context().tombstones).toEqual({});
  });

  it('keeps its rows when a read fails', async () => {
    const { answer, open, context, shown } = openList();
    await answer('ab');
    announce(2);
    await act(async () => open.shift()!.reject(new Error('locked')));
    expect([shown(), context().error?.message, context().loading]).toEqual(['ab', 'locked', false]);
  });

  it('takes no answer from before a sign-out, even when it has been opened again', async () => {
    const before = openList();
    runResets('account');
    const after = openList();
    // Answers the read made before the reset. Both lists have the same key, so the key alone could
    // not tell this answer from one for the new list.
    await before.answer('ab');
    expect(after.context()).toMatchObject({ orderedUserIds: [], loading: true });
    expect(useMembershipGridStore.getState().usersById).toEqual({});
  });

  it('is held for the three workspaces used last', () => {
    vi.useFakeTimers();
    for (const orgId of ['w1', 'w2', 'w3', 'w1', 'w4']) {
      // Gives each use its own time. `w1` is used again before `w4` arrives, which leaves `w2` as
      // the one used longest ago.
      vi.advanceTimersByTime(1);
      ensureGridContext(query({ orgId }));
    }
    expect(Object.values(useMembershipGridStore.getState().contexts).map(({ orgId }) => orgId)).toEqual([
      'w1',
      'w3',
      'w4',
    ]);
  });
});

describe('membership presence', () => {
  const known = () => useMembershipPresenceStore.getState().byOrganization;

  async function askAboutTwo() {
    const late = deferred<{ userIds: string[]; revision: number }>();
    bridge.answer(CONTAINS, late.promise);
    await act(async () => {
      // Both requests fall in one turn, so they share a lookup: the number 1 becomes text and the
      // empty id is left out.
      requestMembershipPresence('w1', [1]);
      requestMembershipPresence('w1', ['2', '']);
    });
    expect(bridge.calls(CONTAINS)).toEqual([{ orgId: 'w1', userIds: ['1', '2'] }]);
    return () => act(async () => late.resolve({ userIds: ['1'], revision: 3 }));
  }

  it('asks again when a change overtakes the very first lookup', async () => {
    const answerLate = await askAboutTwo();
    bridge.answer(CONTAINS, { userIds: ['2'], revision: 4 });
    // No user is known yet, so this raises the required revision to 4 without looking anybody up.
    // The late answer has revision 3 and is dropped, which makes the store ask for both users
    // again.
    refreshMembershipPresence('w1', 4);
    await answerLate();
    expect(known()).toEqual({ w1: { 1: false, 2: true } });
  });

  it('takes no answer after a sign-out', async () => {
    const answerLate = await askAboutTwo();
    runResets('account');
    // The reset also clears the revisions, so 3 would pass the comparison with 0; the session
    // guard is what rejects the answer.
    await answerLate();
    expect(known()).toEqual({});
  });
});
