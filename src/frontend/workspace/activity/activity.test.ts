/*
 * Checks the feed from stored entries to finished sentences: the pure functions with tables of
 * cases, the two hooks with scripted bridge answers. Entries pass through `itemOfEntry` first, so
 * the tables also cover how events and older records are told apart. The hook tests script an
 * answer, render, and then page on, emit changes or switch the workspace to see what is asked for
 * and shown.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import type { WorkspaceActivityEntry } from '../../../shared/workspace-records';
import { useUserStore } from '../../foundation/stores';
import { scriptBridge } from '../../foundation/testing';
import { computeReadThroughCursor, type Fields, itemOfEntry, mergeActivityEntries } from './activityItems';
import { type ActivityNames, describeActivityEntry } from './activityTexts';
import { useActivityNames } from './useActivityNames';
import { useOrganizationActivity } from './useOrganizationActivity';

const bridge = scriptBridge();

/**
 * The entries share one time, so merging orders them by cursor text, and only `position` tells
 * which is older.
 */
const entry = (position: string, payload: Fields = {}): WorkspaceActivityEntry => ({
  id: position,
  cursor: `at-${position}`,
  position,
  tsMs: 1,
  audience: 'workspace',
  contactId: null,
  payload,
  unread: true,
});
/**
 * The type field makes `itemOfEntry` spread the old record into the payload instead of keeping it
 * as an event.
 */
const legacy = (legacyEntityType: string, legacyPayload: Fields) => ({
  legacyEntityType,
  legacyEntityId: 'x',
  legacyPayload,
});

/**
 * The entry at 11 lists two events and becomes `11:activity:0` and `11:activity:1`, both at
 * position 11. As text, 10 sorts before 9, so the cases below hold only if positions are compared
 * as numbers.
 */
const items = mergeActivityEntries(
  [entry('9'), entry('10'), entry('11', legacy('subgroup', { activity: [{}, {}] }))].map((it) =>
    itemOfEntry('w', it),
  ),
);

// An unseen entry stops the mark: with only 10 seen, 9 comes before it and the result is null. If
// older pages exist, the oldest loaded position must not lie above the read position, so 9 against
// 0 gives null and 9 against 9 gives `at-9`. One half of entry 11 leaves the mark at 10, since
// both halves share a position.
it.each([
  [['9', '10'], false, '0', 'at-10'],
  [['10'], false, '0', null],
  [['9', '10'], true, '0', null],
  [['9'], true, '9', 'at-9'],
  [['9', '10', '11:activity:0'], false, '0', 'at-10'],
  [['9', '10', '11:activity:0', '11:activity:1'], false, '0', 'at-11'],
])('with %j seen (older pages: %s, read to %s) marks through %s', (seen, hasMore, readPosition, cursor) => {
  expect(computeReadThroughCursor({ items, seenCursors: new Set(seen), hasMore, readPosition })).toBe(cursor);
});

/**
 * User 3 has no entry here, which leads to the `User 3` sentence below.
 */
const names: ActivityNames = {
  userNames: new Map([
    ['1', 'Ada'],
    ['2', 'Ben'],
  ]),
  subgroupNames: new Map([['s', 'Crew']]),
  chatNames: new Map([['c', 'Lobby']]),
  groupChatsById: new Map(),
  orgName: 'Harbour',
};
const onBen = { category: 'member', actorId: '1', targetId: '2' };
const inCrew = { subgroupId: 's', subgroupName: 'Crew' };

// `constructor` is a key that plain objects inherit, so its row proves that an unlisted action
// becomes `updated`. Leaving `s` without a `subgroupName` says the subgroup is deleted although
// `s` has a name here, because events bring their own subgroup names. The row with
// `telegram_user_id` needs the snake_case lookup and the removal of `subgroup#`.
it.each<[string, Fields]>([
  ['Ada assigned Ben as Team Lead in Crew', { ...onBen, ...inCrew, action: 'added', role: 'team_lead' }],
  ["Ada changed Ben's role to Member", { ...onBen, action: 'role_changed' }],
  ['Ada left a deleted subgroup', { ...onBen, action: 'left', subgroupId: 's' }],
  [
    'System (member departure) removed Ben from Crew',
    { ...onBen, ...inCrew, action: 'removed', origin: 'system', actorId: 'system:member-departure' },
  ],
  ['User 3 added Lobby', { category: 'chat', action: 'onboarded', actorId: '3', targetId: 'group_chat#c' }],
  ['Someone updated a chat', { category: 'chat', action: 'constructor' }],
  [
    'Ben is now Team Lead in Crew',
    legacy('membership', {
      telegram_user_id: '2',
      type: 'subgroup',
      entity_id: 'subgroup#s',
      role: 'team_lead',
    }),
  ],
  ['Lobby was removed from the workspace', legacy('group_chat', { id: 'group_chat#c', status: 'removed' })],
])('says "%s"', (sentence, payload) => {
  expect(describeActivityEntry(itemOfEntry('w', entry('1', payload)), names)).toBe(sentence);
});

it('shows what is stored page by page, and only then asks for what is older', async () => {
  const stored = Array.from({ length: 3 }, (_, index) => entry(String(9 - index)));
  // Obeys the limit, so a first page of 2 leaves one of the 3 stored entries for the next step.
  bridge.answer('org:activityCache', ({ limit = 0 }) => ({
    entries: stored.slice(0, limit),
    cursor: 'at-9',
    olderCursor: 'at-7',
    unreadCount: 0,
  }));
  bridge.answer('org:activityMore', undefined);
  const { result } = renderHook(() => useOrganizationActivity('w', true, 2));
  await waitFor(() => expect(result.current.items).toHaveLength(2));
  act(() => result.current.fetchMore());
  await waitFor(() => expect(result.current.items).toHaveLength(3));
  expect(bridge.calls('org:activityMore')).toEqual([]);
  // Waits for the page to settle, so that the next `fetchMore` counts as a new request.
  await waitFor(() => expect(result.current.isLoadingMore).toBe(false));
  act(() => result.current.fetchMore());
  await waitFor(() => expect(bridge.calls('org:activityMore')).toHaveLength(1));
});

it('follows its own workspace, keeps the feed while disabled, and never shows it for another', async () => {
  bridge.answer('org:activityCache', {
    entries: [entry('1')],
    cursor: 'at-1',
    olderCursor: null,
    unreadCount: 1,
  });
  const { result, rerender } = renderHook(({ orgId, enabled }) => useOrganizationActivity(orgId, enabled), {
    initialProps: { orgId: 'w', enabled: true },
  });
  await waitFor(() => expect(result.current.items).toHaveLength(1));
  // The first load is one call, so the total of two leaves a single reload for these three
  // changes.
  for (const [orgId, table] of [
    ['other', 'memberships'],
    ['w', 'group_chats'],
    ['w', 'memberships'],
  ] as const) {
    await act(async () => bridge.emit('db:changed', { orgId, tables: [table] }));
  }
  expect(bridge.calls('org:activityCache')).toHaveLength(2);

  // Disabling keeps the rows of the same workspace, while another id empties them at once although
  // nothing is loaded for it.
  rerender({ orgId: 'w', enabled: false });
  expect(result.current.items).toHaveLength(1);
  rerender({ orgId: 'other', enabled: false });
  expect(result.current.items).toEqual([]);
});

it('names a person whom Telegram meets only after the feed was shown', async () => {
  const shown = [itemOfEntry('w', entry('1', { category: 'chat', action: 'created', actorId: '7' }))];
  // A failed lookup shows the placeholder but does not end the search: the change event for user 7
  // makes the hook read again.
  bridge.fail('entity:user', 'User not found');
  const { result } = renderHook(() => useActivityNames('w', shown));
  await waitFor(() => expect(result.current.userNames.get('7')).toBe('Unknown user'));
  bridge.answer('entity:user', { _: 'user', id: 7, first_name: 'Noor', last_name: 'Dahl' });
  await act(async () => bridge.emit('td:changed', { usersChanged: ['7'] }));
  await waitFor(() => expect(result.current.userNames.get('7')).toBe('Noor Dahl'));
});

it('knows the user’s own name at once, and everybody else’s without waiting for a person who is slow to find', async () => {
  const actors = ['7', '8', '9'];
  const shown = actors.map((actorId) =>
    itemOfEntry('w', entry(actorId, { category: 'chat', action: 'created', actorId })),
  );
  useUserStore.setState({ user: { _: 'user', id: 7, first_name: 'Ada' } as never });
  // Lookups of 7 and 8 never settle. The name of 7 can therefore only come from the store, and 9
  // has to arrive without waiting for 8.
  bridge.answer('entity:user', ({ userId }: { userId: number }) =>
    userId === 9 ? { _: 'user', id: 9, first_name: 'Noor' } : new Promise(() => {}),
  );
  const { result } = renderHook(() => useActivityNames('w', shown));
  expect(result.current.userNames.get('7')).toBe('Ada');
  await waitFor(() => expect(result.current.userNames.get('9')).toBe('Noor'));
  // A lookup without an answer leaves no entry, unlike a failed one, which gives the placeholder.
  expect(result.current.userNames.has('8')).toBe(false);
});
