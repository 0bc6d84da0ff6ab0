/*
 * Runs the subgroup member panel and the membership directory hook against a scripted bridge.
 * Before each test the panel is rendered with one member, Mina, and its first read is awaited, so
 * the tests start from a loaded list. They then change what the bridge answers and emit change
 * events, and check which reads follow and what stays on screen. The answers are functions, so a
 * later read sees the current state.
 */
import { act, fireEvent, renderHook, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Organization, Subgroup } from '../../../shared/workspace-records';
import { type MembershipGridRow, useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { SubgroupMembersPanel } from './SubgroupMembersPanel';
import { useMembershipDirectory } from './useMembershipDirectory';

const LIST = 'db:org:memberships:listEntityCursor';
const bridge = scriptBridge();
const row = {
  telegramUserId: '2',
  role: 'member',
  status: 'active',
  cachedUser: { id: 2, first_name: 'Mina' },
} as unknown as MembershipGridRow;
const card = () => screen.findByRole('article', { name: 'Mina' });
let revision: number;

beforeEach(async () => {
  // Tests raise this number before they emit a change, and the list answer reads it at call time,
  // so a read that follows reports at least the revision of the event.
  revision = 1;
  bridge.answer(LIST, () => ({
    items: [row],
    nextCursor: null,
    undiscoveredCount: 0,
    undiscoveredMembers: [],
    revision,
  }));
  useUserStore.setState({ user_id: '1' });
  useSelectedWorkspaceStore.setState({ organization: { id: 'w' } as Organization, myRole: 'admin' });
  renderInPage(
    <SubgroupMembersPanel
      subgroup={{ id: 's', organizationId: 'w', name: 'Rowers' } as Subgroup}
      onNavigateToChat={() => {}}
    />,
  );
  // Waits for the first read to finish, so that its call is already counted and the card can be
  // used.
  await card();
});

test.each([
  [1, 1],
  [100, 2],
])('%i changes cost %i reads', async (changes, reads) => {
  // Emits the whole burst in one go, with no pause in which a read could finish between two
  // changes.
  await act(async () => {
    for (let change = 0; change < changes; change++)
      bridge.emit('db:changed', { orgId: 'w', tables: ['memberships'], revision: ++revision });
  });
  // The 1 is the read from the setup. A hundred changes must share their reads, giving 1 + 2 = 3
  // calls and not 101.
  await waitFor(() => expect(bridge.calls(LIST)).toHaveLength(1 + reads));
});

test('a removed card goes at once, and returns with a word when the removal fails', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Keeps the removal pending, so that the missing card below is seen before the outcome is known.
  const removal = deferred<never>();
  bridge.answer('org:removeUserFromSubgroup', () => removal.promise);
  fireEvent.keyDown(screen.getByRole('button', { name: 'More options' }), { key: 'Enter' });
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Remove from subgroup' }));
  expect(screen.queryByRole('article')).toBeNull();

  removal.reject(new Error('Not allowed'));
  const notice = await screen.findByText('Could not remove the member. Please try again.');
  await card();
  // The found text is the title of the notice; the person's name stands beside it in the body,
  // hence the look at the parent.
  expect(notice.parentElement?.textContent).toContain('Mina');
});

test('the choice of a role outlasts the card, and closes with a word once a colleague has removed the person', async () => {
  // Changed in place later on. Each read gets a copy, so an array handed out earlier does not
  // change with it.
  const stored = [
    { entityId: 'w', role: 'member' },
    { entityId: 's', role: 'team_lead' },
  ];
  bridge.answer('db:memberships:byUser', () => [...stored] as never);
  const change = () =>
    bridge.emit('db:changed', { orgId: 'w', tables: ['memberships'], revision: ++revision });
  fireEvent.keyDown(screen.getByRole('button', { name: 'More options' }), { key: 'Enter' });
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Manage roles' }));
  await screen.findByRole('dialog', { name: 'Manage Roles' });

  // The list loses the person while the stored memberships still hold them, so the card must go
  // but the dialog must stay.
  bridge.answer(LIST, () => ({
    items: [],
    nextCursor: null,
    undiscoveredCount: 0,
    undiscoveredMembers: [],
    revision,
  }));
  act(change);
  // An open dialog can hide the page behind it from role queries. With hidden: true the query
  // finds such a card as well, so null means it is really gone.
  await waitFor(() => expect(screen.queryByRole('article', { hidden: true })).toBeNull());
  expect(screen.getByRole('button', { name: /^Team Lead/, pressed: true })).toBeDefined();

  // Takes away the subgroup entry and leaves the workspace entry, so leaving the subgroup alone
  // must close the dialog.
  stored.pop();
  act(change);
  await screen.findByText('Mina is no longer a member of “Rowers”.');
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('members appear as Telegram describes them', async () => {
  const listed = [row];
  bridge.answer(LIST, () => ({
    items: [...listed],
    nextCursor: { telegramUserId: '9' },
    undiscoveredCount: 1,
    undiscoveredMembers: [],
    revision,
  }));
  const query = {
    orgId: 'w',
    entityType: 'organization',
    entityId: 'w',
    searchQuery: '',
    filter: null,
  } as const;
  const { result } = renderHook(() => useMembershipDirectory({ ...query, collapseUndiscovered: true }));
  await waitFor(() => expect(result.current.orderedUserIds).toEqual(['2']));
  listed.push({ ...row, telegramUserId: '7' });
  // No database change is emitted and the revision stays the same: the news about user 7 must by
  // itself cause the list to be read again.
  act(() => bridge.emit('td:changed', { usersChanged: ['7'] } as never));
  await waitFor(() => expect(result.current.orderedUserIds).toEqual(['2', '7']));
});

test('asks Telegram for the people whose photo was numbered by an earlier run', async () => {
  const cachedUser = { id: 7, profile_photo: { small: { id: 0 } } } as never;
  bridge.answer(LIST, () => ({
    items: [{ ...row, telegramUserId: '7', cachedUser }],
    nextCursor: null,
    undiscoveredCount: 0,
    undiscoveredMembers: [],
    revision,
  }));
  renderHook(() =>
    useMembershipDirectory({
      orgId: 'x',
      entityType: 'organization',
      entityId: 'x',
      searchQuery: '',
      filter: null,
      collapseUndiscovered: false,
    }),
  );
  // The person is asked for although a cached user exists. The exact match also shows that Mina,
  // cached without a photo, caused no request.
  await waitFor(() => expect(bridge.calls('entity:hydrateUsers')).toEqual([{ userIds: ['7'] }]));
});
