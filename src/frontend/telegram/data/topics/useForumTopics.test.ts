/*
 * Runs `useForumTopics` with the real topic cache and override store, and scripts only the bridge
 * to the main process. The tests cover which answers reach the list and the cache, how pending
 * changes are laid over the rows, and when row objects keep their identity. Change events on the
 * bridge trigger further reads, and deferred answers let a test act while a read is still open.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import type { ForumTopicRow } from '../../../../shared/telegram-records';
import { runResets } from '../../../foundation/stores';
import { deferred, scriptBridge } from '../../../foundation/testing';
import { getCachedForumTopics, putCachedForumTopics } from './forumTopicsCache';
import { clearTopicStateOverrideField, setTopicStateOverride } from './topicStateOverrides';
import { useForumTopics } from './useForumTopics';

const bridge = scriptBridge();
/**
 * The raw JSON does not parse, so a mute override on this topic produces an object with nothing
 * but notification settings.
 */
const topic = {
  chatId: '1',
  messageThreadId: '4',
  name: 'News',
  isClosed: 0,
  rawJson: '{broken',
} as ForumTopicRow;

it('keeps the cached topics through an empty first answer, but not through a later one', async () => {
  putCachedForumTopics(1, [topic]);
  const first = deferred<{ items: ForumTopicRow[] }>();
  bridge.answer('td:listForumTopics', first.promise);
  const { result } = renderHook(() => useForumTopics(1, true));
  await act(async () => first.resolve({ items: [] }));
  expect(result.current.topics).toEqual([topic]);

  // The second read gets the same empty answer, but it is no longer the first, so the list is now
  // taken as truly empty.
  bridge.emit('td:changed', { forumTopicsChanged: ['1'] });
  await waitFor(() => expect(result.current.topics).toEqual([]));
});

it("shows a pending change until it is cleared, and never another chat's topics", async () => {
  bridge.answer('td:listForumTopics', ({ chatId }) => ({ items: chatId === '1' ? [topic] : [] }));
  const { result, rerender } = renderHook((chatId) => useForumTopics(chatId, true), { initialProps: 1 });
  await waitFor(() => expect(result.current.topics).toEqual([topic]));
  // Kept to compare identity: once both fields are cleared the override map is empty, and the hook
  // must return this very array, not an equal copy.
  const confirmed = result.current.topics;

  act(() => setTopicStateOverride(1, 4, { isClosed: true, isMuted: true }));
  expect(result.current.topics[0]?.isClosed).toBe(1);
  expect(JSON.parse(result.current.topics[0]!.rawJson!)).toEqual({
    notification_settings: { use_default_mute_for: false, mute_for: 31622401 },
  });
  act(() => {
    clearTopicStateOverrideField(1, 4, 'isClosed');
    clearTopicStateOverrideField(1, 4, 'isMuted');
  });
  expect(result.current.topics).toBe(confirmed);

  rerender(2);
  // Checked without waiting, because the topics are reset during the render itself and not in an
  // effect.
  expect(result.current.topics).toEqual([]);
  // Exactly one watch has ended, and it is the one that was opened for the first chat.
  expect(bridge.calls('topics:unwatch')).toEqual([bridge.calls('topics:watch')[0]?.subscriptionId]);
});

it('caches no answer that comes after a sign-out', async () => {
  const answer = deferred<{ items: ForumTopicRow[] }>();
  bridge.answer('td:listForumTopics', answer.promise);
  const { result } = renderHook(() => useForumTopics(1, true));
  // Requests made from here on fail, so the answer still open from before the reset is the only
  // possible source of topics.
  bridge.fail('td:listForumTopics', 'signed out');
  await act(async () => {
    runResets('cache');
    answer.resolve({ items: [topic] });
  });
  expect([result.current.topics, getCachedForumTopics(1)]).toEqual([[], undefined]);
});

it('asks only for what has changed, and keeps the identity of the other rows', async () => {
  const rides = { ...topic, messageThreadId: '5', updatedAt: 1 };
  const news = { ...topic, updatedAt: 1 };
  bridge.answer('td:listForumTopics', {
    items: [news, rides, { ...topic, messageThreadId: '6', updatedAt: 1 }],
  });
  const { result } = renderHook(() => useForumTopics(7, true));
  await waitFor(() => expect(result.current.topics).toHaveLength(3));

  const trips = { ...rides, name: 'Trips', updatedAt: 2 };
  // The answer holds two changed rows, and `order` lists the topics that remain: 5 moves before 4,
  // and 6 is dropped because it is missing there.
  bridge.answer('td:listForumTopics', { items: [trips, { ...news, updatedAt: 2 }], order: ['5', '4'] });
  bridge.emit('td:changed', { forumTopicsChanged: ['7'] });
  await waitFor(() => expect(result.current.topics).toEqual([trips, news]));
  // Only `updatedAt` differs for this row, and that is not a displayed field, so the old object
  // stays in the list.
  expect(result.current.topics[1]).toBe(news);
  // The versions sent are those of the first answer, including topic 6, since the request goes out
  // before the second answer is applied.
  expect(bridge.calls('td:listForumTopics').at(-1)?.known).toEqual({ 4: 1, 5: 1, 6: 1 });
});
