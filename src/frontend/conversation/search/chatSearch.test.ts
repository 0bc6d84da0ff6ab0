/*
 * Runs `ChatSearch` and `findFirstMessageInRange` against scripted Telegram answers. Fake timers
 * stand still until a test advances them, so the typing pause and the order in which answers
 * arrive are under the test's control.
 */
import type * as Td from 'tdlib-types';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { deferred, scriptBridge } from '../../foundation/testing';
import { ChatSearch } from './chatSearch';
import { findFirstMessageInRange } from './findFirstMessageInRange';

const bridge = scriptBridge();
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The date defaults to the id, so a range of Unix times can be read as a range of ids.
 */
const message = (id: number, date = id) => ({ _: 'message', id, date }) as Td.message;
/**
 * A `next` of 0 means that there is no further page; the total of -1 makes the search count the
 * loaded results instead.
 */
const found = (ids: number[], next = 0) => ({
  _: 'foundChatMessages' as const,
  total_count: -1,
  messages: ids.map((id) => message(id)),
  next_from_message_id: next,
});

function startSearch() {
  const shown: number[] = [];
  const search = new ChatSearch({ chatId: 5, messageThreadId: null, onNavigate: ({ id }) => shown.push(id) });
  return { search, shown };
}

it('asks once after a pause, shows the newest first and steps on into the next page', async () => {
  bridge.answerTelegram('searchChatMessages', (asked) =>
    asked.from_message_id ? found([1]) : found([3, 2], 2),
  );
  const { search, shown } = startSearch();
  search.setQuery('a');
  search.setQuery('ab');
  // The second `setQuery` cancels the timer of the first, so 300 ms later only "ab" is asked.
  await vi.advanceTimersByTimeAsync(300);
  expect(bridge.telegramCalls('searchChatMessages')).toMatchObject([{ query: 'ab' }]);

  // Step one closes the list and shows 3, step two shows 2, step three loads the page from message
  // 2 and shows 1, and step four finds nothing more. `goPrev` then returns to 2.
  for (let step = 0; step < 4; step += 1) await search.goNext();
  search.goPrev();
  expect(shown).toEqual([3, 2, 1, 2]);
});

it('drops the answer to an earlier question', async () => {
  const late = deferred<ReturnType<typeof found>>();
  bridge.answerTelegram('searchChatMessages', ({ query }) => (query === 'old' ? late.promise : found([2])));
  const { search } = startSearch();
  for (const query of ['old', 'new']) {
    search.setQuery(query);
    await vi.advanceTimersByTimeAsync(300);
  }
  // The answer to "old" arrives after the one to "new" has been stored; advancing by 0 ms lets its
  // handlers run before the state is checked.
  late.resolve(found([1]));
  await vi.advanceTimersByTimeAsync(0);
  expect(search.state.getState()).toMatchObject({ results: [{ id: 2 }], loading: false });
});

it("finds a day's first message across pages, and none on a day without any", async () => {
  const history = Array.from({ length: 300 }, (_, index) => message(300 - index));
  bridge.answerTelegram('getChatMessageByDate', ({ date }) => message(Math.min(date ?? 0, 300)));
  bridge.answerTelegram('getChatHistory', ({ from_message_id: from }) => ({
    _: 'messages',
    total_count: 100,
    // In a part of the history that is not cached yet, Telegram often returns a single message.
    messages: history.filter(({ id }) => id < (from ?? 0)).slice(0, from === 280 ? 1 : 70),
  }));
  // The anchor is message 280. The page after it holds only 279, yet reading must go on until a
  // page reaches below 40.
  expect(await findFirstMessageInRange(5, null, 40, 280)).toMatchObject({ message: { id: 40 } });
  // The last message before 500 is 300, which lies before the range, so the result is empty
  // without reading any history.
  expect(await findFirstMessageInRange(5, null, 400, 500)).toEqual({ status: 'empty' });
});
