import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { TdChangeSet } from '../../../shared/events';
import type { ChatListPage } from '../../../shared/telegram-records';
import { SignedIn } from '../../foundation/session/testing';
import { runResets } from '../../foundation/stores';
import { type Deferred, deferred, type Sample, scriptBridge } from '../../foundation/testing';
import { useChatCatalog, useChatCatalogStore } from '.';
import { changesRows } from './changes';

const bridge = scriptBridge();
afterEach(() => vi.useRealTimers());

const state = useChatCatalogStore.getState;
const shown = () => state().chatIds.join('');
const summary = (chatId: string, title = 'Chat') => ({ chatId, title, positions: [] });

const change = (fields: Partial<TdChangeSet>): TdChangeSet => ({
  chatsChanged: [],
  listsChanged: [],
  foldersChanged: false,
  unreadCountsChanged: false,
  usersChanged: [],
  supergroupsChanged: [],
  supergroupFullInfoChanged: [],
  basicGroupsChanged: [],
  basicGroupFullInfoChanged: [],
  forumTopicsChanged: [],
  ...fields,
});

/** Holds the reads of a channel; the returned function answers the nth with one chat a digit. */
function holdReads(channel: 'td:listChats' | 'td:getChatSummaries' = 'td:listChats') {
  const reads: Deferred<Sample<ChatListPage>>[] = [];
  bridge.answer(channel, () => {
    reads.push(deferred());
    return reads.at(-1)!.promise;
  });
  return (nth: number, ids: string, { more = false, title = 'Chat' } = {}) =>
    act(async () =>
      reads[nth]!.resolve({
        items: [...ids].map((id) => summary(id, title)),
        nextCursor: more ? { chatId: ids.at(-1) } : null,
      }),
    );
}

it('drops the answer for a list that was left, and refreshes once after the first page', async () => {
  const answer = holdReads();
  void state().loadInitial('main');
  void state().loadInitial('archive');
  await state().refreshList();
  await state().refreshList();
  await answer(0, '12');
  expect([shown(), state().isLoadingInitial]).toEqual(['', true]);
  await answer(1, '3');
  await answer(2, '43');
  expect([shown(), bridge.calls('td:listChats').length]).toEqual(['43', 3]);
});

it('leaves the rows to a next page that overtakes a refresh', async () => {
  const answer = holdReads();
  void state().loadInitial('main');
  await answer(0, '12', { more: true });
  void state().refreshList();
  void state().loadMore();
  void state().loadMore();
  await answer(2, '23');
  await answer(1, '12', { title: 'Renamed' });
  expect([shown(), state().chatSummaryById[1]?.title, state().isLoadingMore]).toEqual([
    '123',
    'Renamed',
    false,
  ]);
  expect(bridge.calls('td:listChats')).toHaveLength(3);
});

it('loses no change of a chat whose read another one supersedes', async () => {
  const answer = holdReads('td:getChatSummaries');
  void state().refreshVisible([1]);
  void state().refreshVisible([2]);
  await answer(1, '21');
  void state().refreshVisible([3]);
  expect(bridge.calls('td:getChatSummaries').map(({ chatIds }) => chatIds.join(''))).toEqual([
    '1',
    '21',
    '3',
  ]);
});

it('takes no answer after a sign-out', async () => {
  const answer = holdReads();
  void state().loadInitial('archive');
  runResets('telegram');
  await answer(0, '12');
  expect(state()).toMatchObject({ currentListKey: 'main', chatIds: [], isLoadingInitial: false });
});

it('passes a failure on, unless the account is merely not active yet', async () => {
  bridge.fail('td:listChats', 'ACCOUNT_IDENTITY_PENDING');
  await state().loadInitial();
  bridge.fail('td:listChats', 'disk full');
  await expect(state().loadInitial()).rejects.toThrow('disk full');
  expect(state().isLoadingInitial).toBe(false);
});

it.each([
  [{ listsChanged: ['main'] }, {}, true],
  [{ listsChanged: ['archive'], chatsChanged: ['1'] }, { category: 'all' }, false],
  [{ chatsChanged: ['1'] }, { category: 'channels' }, true],
  [{ chatsChanged: ['1'] }, { workspaceId: 'w' }, true],
  [{ usersChanged: ['1'] }, { category: 'bots' }, true],
  [{ unreadCountsChanged: true }, { category: 'unread' }, true],
  [{ unreadCountsChanged: true }, { category: 'all' }, false],
] satisfies [Partial<TdChangeSet>, Parameters<typeof changesRows>[2], boolean][])(
  '%j under %j may move rows: %s',
  (fields, filters, moves) => {
    expect(changesRows(change(fields), 'main', filters)).toBe(moves);
  },
);

it('reads the visible chats of a burst of changes once, and keeps the other rows', async () => {
  vi.useFakeTimers();
  const answer = holdReads();
  bridge.answer('td:getChatSummaries', ({ chatIds }) => ({
    items: chatIds.map((id) => summary(String(id), 'Renamed')),
  }));
  const { result } = renderHook(() => useChatCatalog({ listKey: 'main' }), { wrapper: SignedIn });
  await answer(0, '1234');
  const before = result.current.chats;

  result.current.setVisibleChatIds([1, 2, 3]);
  for (const chatId of ['1', '4', '2']) bridge.emit('td:changed', change({ chatsChanged: [chatId] }));
  await act(() => vi.advanceTimersByTimeAsync(50));
  expect(bridge.calls('td:getChatSummaries')).toEqual([{ chatIds: ['1', '2'] }]);
  expect(result.current.chats.map((chat, at) => chat === before[at] || chat.title)).toEqual([
    'Renamed',
    'Renamed',
    true,
    true,
  ]);
});

it('lets a slow refresh finish under a stream of changes, and re-reads a changed row when it comes into view', async () => {
  vi.useFakeTimers();
  const answer = holdReads();
  bridge.answer('td:getChatSummaries', { items: [summary('1', 'Renamed')] });
  const { result } = renderHook(() => useChatCatalog({ listKey: 'main' }), { wrapper: SignedIn });
  const announce = (fields: Partial<TdChangeSet>) =>
    act(async () => {
      bridge.emit('td:changed', change(fields));
      await vi.advanceTimersByTimeAsync(50);
    });
  await answer(0, '12');

  await announce({ listsChanged: ['main'] });
  await announce({ listsChanged: ['main'], chatsChanged: ['1'] });
  await answer(1, '21');
  expect(shown()).toBe('21');
  await announce({});
  await answer(2, '21');

  await act(async () => result.current.setVisibleChatIds([1]));
  expect(result.current.chats[1]?.title).toBe('Renamed');
});
