/*
 * Tests the order of pins, the choice of sections to load, and the loading of a workspace's
 * sections. The first two need only plain function calls. The others script the answers or
 * failures of the Telegram calls, then look at the store of `WorkspaceSections` or at the groups
 * that the hook returns.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import type { ChatListPage } from '../../../shared/telegram-records';
import { deferred, type Sample, scriptBridge } from '../../foundation/testing';
import { layOutSections, wantsNextPage } from './chatGroup';
import { movePin, permutePins, pinDisplacement } from './pinnedOrder';
import { useWorkspaceGroupedChats } from './useWorkspaceGroupedChats';
import { WorkspaceSections } from './workspaceSections';

const bridge = scriptBridge();

it('moves the shown pins within their own places', () => {
  // The pin dragged from 0 to 2 moves by 2 - 0 = 2, pins 1 and 2 move back by one to fill its
  // place, and pin 3 lies outside the range.
  expect([0, 1, 2, 3].map((index) => pinDisplacement(index, 0, 2))).toEqual([2, -1, -1, 0]);
  expect(movePin([1, 2, 3, 4], 0, 2)).toEqual([2, 3, 1, 4]);
  // Chat 9 was unpinned elsewhere in the meantime.
  expect(permutePins([1, 2, 3, 4], [4, 9, 2])).toEqual([1, 4, 3, 2]);
});

it('loads only the open sections in view that have not failed', () => {
  const more = { title: 'Section', chats: [], hasMore: true, onLoadMore: async () => {} };
  // No group has an id, so the keys are indexes and '1' collapses the second section. Each section
  // takes one item, so they start at 0, 1, 2 and 3. The last is refused because the view ends at
  // 2, before its start.
  const sections = layOutSections([more, more, { ...more, error: 'No' }, more], new Set(['1']));
  expect(sections.map((section) => wantsNextPage(section, { startIndex: 0, endIndex: 2 }))).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

const workspace = () =>
  new WorkspaceSections({ grouped: false, listKey: 'main', filters: { workspaceId: 'w' } });

it('reloads a section to its depth, keeps unchanged rows, and keeps them all when it fails', async () => {
  // The cursor is the last chat of the page before: one at chat 50 with a limit of 2 gives chats
  // 51 and 52.
  bridge.answer('td:listChats', ({ cursor, limit = 0 }) => {
    const from = Number(cursor?.chatId ?? 0);
    const items = Array.from({ length: limit }, (_, index) => ({ chatId: String(from + index + 1) }));
    return { items, nextCursor: items.at(-1) };
  });
  const sections = workspace();
  const held = () => sections.store.getState().pages.a!;
  await sections.loadMore('a');
  await sections.loadMore('a');
  const { rows } = held();
  await sections.reload();
  expect(held().rows).toHaveLength(100);
  // `toBe` compares identity. The answers are new objects each time, so this passes only if the
  // reload kept the old row.
  expect(held().rows[99]).toBe(rows[99]);

  bridge.fail('td:listChats', 'gone');
  await sections.reload();
  expect(held()).toMatchObject({ rows, pending: null, error: new Error('gone') });
});

it('drops a page that arrives after the list was left', async () => {
  const page = deferred<Sample<ChatListPage>>();
  bridge.answer('td:listChats', () => page.promise);
  const sections = workspace();
  // Not awaited yet, since the page resolves only after `stop`.
  const loading = sections.loadMore('a');
  sections.stop();
  page.resolve({ items: [{ chatId: '1' }], nextCursor: null });
  await loading;
  expect(sections.store.getState().pages).toEqual({});
});

function showSections(subgroups: { id: string; name: string }[]) {
  const filters = { workspaceId: 'w' };
  return renderHook(
    (membershipRevision) =>
      useWorkspaceGroupedChats({ enabled: true, listKey: 'main', filters, subgroups, membershipRevision }),
    { initialProps: 0 },
  );
}

it('adds no loading line to a section that is only read again', async () => {
  bridge.answer('td:getWorkspaceSubgroupCounts', { items: [{ subgroupId: 'a', count: 1 }] });
  bridge.answer('td:listChats', { items: [{ chatId: '1', positions: [] }], nextCursor: null });
  const { result, rerender } = showSections([{ id: 'a', name: 'Sales' }]);
  await act(async () => result.current[0]?.onLoadMore?.());

  // This answer never arrives, so the checks below see the section while its reload is still
  // pending.
  bridge.answer('td:listChats', deferred<Sample<ChatListPage>>().promise);
  rerender(1);
  expect(bridge.calls('td:listChats')).toHaveLength(2);
  // One row and no status row; a loading line would make it 2.
  expect(layOutSections(result.current)).toMatchObject([{ key: 'a', itemCount: 1 }]);
});

it('offers a retry when the counts of a workspace without subgroups fail', async () => {
  bridge.fail('td:getWorkspaceSubgroupCounts', 'gone');
  const { result } = showSections([]);
  await waitFor(() => expect(result.current).toMatchObject([{ error: 'Could not load subgroup counts' }]));

  // A count of 2 for chats without a subgroup replaces the untitled fallback section with
  // 'Uncategorized'.
  bridge.answer('td:getWorkspaceSubgroupCounts', { items: [{ subgroupId: null, count: 2 }] });
  await act(async () => result.current[0]?.onLoadMore?.());
  expect(result.current).toMatchObject([{ title: 'Uncategorized', totalCount: 2, hasMore: true }]);
});
