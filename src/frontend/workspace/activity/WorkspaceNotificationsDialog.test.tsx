/*
 * Runs the dialog against scripted answers and scripted visibility on a fake clock. One test
 * checks when rows are reported as read and how long their marks stay, the other what a failed
 * older page leaves on screen. Both script the feed before rendering, since the dialog is mounted
 * open and asks for it at once.
 */
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { WorkspaceActivityEntry } from '../../../shared/workspace-records';
import { passTime, renderInPage, scriptBridge } from '../../foundation/testing';
import { scriptVisibility } from '../../telegram/media/testing';
import { press } from '../../workspace-kit/testing';
import { WorkspaceNotificationsDialog } from './WorkspaceNotificationsDialog';

const bridge = scriptBridge();
const entryOf = (position: string): WorkspaceActivityEntry => ({
  id: position,
  cursor: `at-${position}`,
  position,
  tsMs: 1,
  audience: 'workspace',
  contactId: null,
  payload: { category: 'chat', action: 'created', targetName: `Chat ${position}` },
  unread: true,
});
const feed = {
  entries: [entryOf('2'), entryOf('1')],
  readPosition: '0',
  cursor: 'at-2',
  olderCursor: null as string | null,
  unreadCount: 2,
};

// `shouldAdvanceTime` lets the fake clock also follow real time, so that `findBy…` can keep
// polling while the tests move time on by hand.
beforeEach(() => void vi.useFakeTimers({ shouldAdvanceTime: true }));
afterEach(() => void vi.useRealTimers());

const dialog = (isOpen = true) => (
  <WorkspaceNotificationsDialog isOpen={isOpen} orgId="w" onClose={() => {}} />
);
/**
 * A row carries the attribute only while it is marked, so this gives the sentences of the marked
 * rows in page order.
 */
const marked = () =>
  [...document.querySelectorAll('[data-unread-cursor]')].map((row) => row.querySelector('span')?.textContent);

it('marks as read what has stood in view for a moment, and shows it as new until it is left', async () => {
  const setInView = scriptVisibility();
  bridge.answer('org:activityCache', feed);
  // From here on the feed answers that all is read, which shows that a mounted row keeps its mark
  // whatever its `unread` flag becomes.
  bridge.answer('org:activityRead', () => {
    const entries = feed.entries.map((entry) => ({ ...entry, unread: false }));
    bridge.answer('org:activityCache', { ...feed, entries, readPosition: '2', unreadCount: 0 });
  });
  const page = renderInPage(dialog());
  await screen.findByText(/Chat 1/);
  setInView(true);
  // 300 ms falls short of the 500 ms that an entry must stay in view, and leaving view drops the
  // count.
  await passTime(300);
  setInView(false);
  await passTime(5_000);
  expect(bridge.calls('org:activityRead')).toEqual([]);
  setInView(true);
  // 500 ms in view and then the 400 ms delay make 900 ms, so the call falls within these 1,100 ms.
  await passTime(600);
  await passTime(500); // marked a little later, all at once
  expect(bridge.calls('org:activityRead')).toEqual([{ orgId: 'w', cursor: 'at-2' }]);
  await passTime(5_000);
  expect(marked()).toEqual(['Someone created Chat 2', 'Someone created Chat 1']);

  fireEvent.mouseMove(screen.getByText(/Chat 2/));
  expect(marked()).toEqual(['Someone created Chat 1']);
  // Closing unmounts the rows. Reopening builds them anew, and entries already seen start without
  // a mark.
  page.rerender(dialog(false));
  page.rerender(dialog());
  screen.getByText(/Chat 1/);
  expect(marked()).toEqual([]);
});

it('keeps its rows when an older page fails, and asks for that again on demand', async () => {
  scriptVisibility();
  bridge.answer('org:activityCache', { ...feed, olderCursor: 'older' });
  bridge.fail('org:activityMore', 'Upstream timed out');
  renderInPage(dialog());
  await screen.findByText(/Chat 1/);
  const list = document.querySelector('[data-long-list]')!;
  // Two scroll events in a row must lead to one request: the two calls counted at the end are that
  // one and the one made by the button.
  list.dispatchEvent(new Event('scroll', { bubbles: true }));
  list.dispatchEvent(new Event('scroll', { bubbles: true }));
  await screen.findByText('Upstream timed out');
  screen.getByText(/Chat 1/);
  bridge.answer('org:activityMore', undefined);
  await press('Try again');
  await vi.waitFor(() => expect(screen.queryByText('Upstream timed out')).toBeNull());
  expect(bridge.calls('org:activityMore')).toHaveLength(2);
});
