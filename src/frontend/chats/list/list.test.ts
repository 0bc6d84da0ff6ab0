import { expect, it } from 'vitest';
import type { ChatListPage } from '../../../shared/telegram-records';
import { deferred, type Sample, scriptBridge } from '../../foundation/testing';
import { layOutSections, wantsNextPage } from './chatGroup';
import { movePin, permutePins, pinDisplacement } from './pinnedOrder';
import { WorkspaceSections } from './workspaceSections';

const bridge = scriptBridge();

it('moves the shown pins within their own places', () => {
  expect([0, 1, 2, 3].map((index) => pinDisplacement(index, 0, 2))).toEqual([2, -1, -1, 0]);
  expect(movePin([1, 2, 3, 4], 0, 2)).toEqual([2, 3, 1, 4]);
  // 9 was unpinned elsewhere in the meantime.
  expect(permutePins([1, 2, 3, 4], [4, 9, 2])).toEqual([1, 4, 3, 2]);
});

it('loads only the open sections in view that have not failed', () => {
  const more = { title: 'Section', chats: [], hasMore: true, onLoadMore: async () => {} };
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
  bridge.answer('td:listChats', ({ cursor, limit = 0 }) => {
    const from = Number(cursor?.chatId ?? 0);
    const items = Array.from({ length: limit }, (_, index) => ({ chatId: String(from + index + 1) }));
    return { items, nextCursor: items.at(-1) };
  });
  const sections = workspace();
  const held = () => sections.store.getState().pages.a!;
  await sections.loadMore('a');
  await sections.loadMore('a');
  const { items } = held();
  await sections.reload();
  expect(held().items).toHaveLength(100);
  expect(held().items[99]).toBe(items[99]);

  bridge.fail('td:listChats', 'gone');
  await sections.reload();
  expect(held()).toMatchObject({ items, loading: false, error: 'Could not load chats' });
});

it('drops a page that arrives after the list was left', async () => {
  const page = deferred<Sample<ChatListPage>>();
  bridge.answer('td:listChats', () => page.promise);
  const sections = workspace();
  const loading = sections.loadMore('a');
  sections.stop();
  page.resolve({ items: [{ chatId: '1' }], nextCursor: null });
  await loading;
  expect(sections.store.getState().pages.a?.items).toEqual([]);
});
