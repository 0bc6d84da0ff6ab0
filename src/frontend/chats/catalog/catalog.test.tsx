/*
 * Tests the chat list hook against scripted answers to `td:listChats`, with fake timers, so the
 * tests decide when a read ends and when a batch of changes is due. `showList` renders the hook
 * and holds back its reads until `answer` resolves them. Rows and requests are then compared, to
 * show which chats a change has read again; the rule for moved rows is tested on its own.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { TdChangeSet } from '../../../shared/events';
import type { ChatListPage } from '../../../shared/telegram-records';
import { SignedIn } from '../../foundation/session/testing';
import { type Deferred, deferred, type Sample, scriptBridge } from '../../foundation/testing';
import { type ChatCatalogOptions, useChatCatalog } from '.';
import { changesRows } from './changes';

const bridge = scriptBridge();
beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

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

/** Chats ordered by id, highest first. The test decides when the responses arrive. */
function showList(initialProps: ChatCatalogOptions = { listKey: 'main' }) {
  // One entry per request in the order made, so `answer(1, ...)` settles the second read however
  // late the first one is.
  const reads: Deferred<Sample<ChatListPage>>[] = [];
  bridge.answer('td:listChats', () => {
    reads.push(deferred());
    return reads.at(-1)!.promise;
  });
  const { result, rerender } = renderHook(useChatCatalog, { initialProps, wrapper: SignedIn });
  return {
    result,
    rerender,
    // A read of named chats shows as their joined ids, a page read as its list: '42' means that
    // chats 4 and 2 were asked for.
    calls: () => bridge.calls('td:listChats').map(({ among, listKey }) => among?.join('') ?? listKey),
    titles: () => result.current.chats.map(({ id, title }) => `${id}${title}`).join(' '),
    answer: (nth: number, ids: string, title = '') =>
      act(async () =>
        reads[nth]!.resolve({
          items: [...ids].map((chatId) => ({ chatId, title, positions: [] })),
          nextCursor: null,
        }),
      ),
    announce: (...changes: Partial<TdChangeSet>[]) =>
      act(async () => {
        for (const fields of changes) bridge.emit('td:changed', change(fields));
        // Lets the catalog's batch delay of 50 ms run out, so that changes given together are
        // handled as one batch.
        await vi.advanceTimersByTimeAsync(50);
      }),
  };
}

it('drops the answer for a list that was left', async () => {
  const list = showList();
  list.rerender({ listKey: 'archive' });
  // The first read belongs to the main list, so its late answer must neither show rows nor end the
  // loading of the archive.
  await list.answer(0, '12');
  expect([list.titles(), list.result.current.isLoadingInitial]).toEqual(['', true]);
  await list.answer(1, '3');
  expect([list.titles(), list.result.current.isLoadingInitial]).toEqual(['3', false]);
});

it('goes on loading while Telegram has yet to send the first chats', async () => {
  const list = showList();
  // The first read already waits for its own deferred answer; this one is for the archive's reads,
  // which repeat every 100 ms while it says `isLoading`.
  bridge.answer('td:listChats', { items: [], nextCursor: null, isLoading: true });
  await list.answer(0, '');
  expect(list.result.current.isLoadingInitial).toBe(false); // an account without chats
  list.rerender({ listKey: 'archive' });
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  expect(list.result.current.isLoadingInitial).toBe(true);
  bridge.answer('td:listChats', {
    items: [{ chatId: '1', title: 'Ada', positions: [] }],
    nextCursor: null,
  });
  await act(() => vi.advanceTimersByTimeAsync(100));
  expect([list.titles(), list.result.current.isLoadingInitial]).toEqual(['1Ada', false]);
});

it('logs a failure, unless the account is merely not active yet', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const message of ['ACCOUNT_IDENTITY_PENDING', 'disk full']) {
    bridge.fail('td:listChats', message);
    const { unmount } = renderHook(useChatCatalog, { initialProps: { listKey: 'main' }, wrapper: SignedIn });
    // Lets the failed read reach the log before the hook is unmounted.
    await act(async () => {});
    unmount();
  }
  expect(logged.mock.calls).toEqual([['[td:catalog] projection read failed', new Error('disk full')]]);
});

// With all chats shown, only a change of the list itself moves rows; a category can also gain or
// lose a chat through a change to the chat, its user or its unread count.
it.each([
  [{ listsChanged: ['main'] }, 'all', true],
  [{ listsChanged: ['archive'], chatsChanged: ['1'] }, 'all', false],
  [{ chatsChanged: ['1'] }, 'channels', true],
  [{ usersChanged: ['1'] }, 'bots', true],
  [{ unreadCountsChanged: true }, 'unread', true],
  [{ unreadCountsChanged: true }, 'all', false],
] satisfies [Partial<TdChangeSet>, Parameters<typeof changesRows>[2], boolean][])(
  '%j under %j may move rows: %s',
  (fields, category, moves) => {
    expect(changesRows(change(fields), 'main', category)).toBe(moves);
  },
);

it('reads the visible chats of a burst of changes once, and the others when they come into view', async () => {
  const list = showList();
  await list.answer(0, '4321');
  const before = list.result.current.chats;

  act(() => list.result.current.setVisibleChatIds([4, 3, 2]));
  // No row can move, so only the visible changed chats 4 and 2 are read; chat 1 stays marked until
  // it is in view.
  await list.announce({ chatsChanged: ['4'] }, { chatsChanged: ['1'] }, { forumTopicsChanged: ['2'] });
  await list.answer(1, '42', '!');
  expect([list.titles(), list.calls()]).toEqual(['4! 3 2! 1', ['main', '42']]);
  expect(list.result.current.chats[1]).toBe(before[1]);

  act(() => list.result.current.setVisibleChatIds([2, 1]));
  await list.answer(2, '1', '!');
  expect([list.titles(), list.calls()]).toEqual(['4! 3 2! 1!', ['main', '42', '1']]);
});

it('lets a slow read finish under a stream of changes', async () => {
  const list = showList();
  await list.answer(0, '21');
  // The first change starts a read of chat 1. The next two arrive while it runs, and must not
  // restart it but wait together for one read of 2 and 1.
  for (const chatId of ['1', '2', '1'])
    await list.announce({ listsChanged: ['main'], chatsChanged: [chatId] });
  await list.answer(1, '1', '!');
  expect([list.titles(), list.calls()]).toEqual(['2 1!', ['main', '1', '21']]);
});
