/*
 * Tests how changes to forum topics are noticed, fetched again and loaded in bulk. The detector is
 * tried on plain update objects. The refresher is handed activities directly and works against
 * mocks for the request, the store and the removal, on a manual clock that moves only when a test
 * advances it. The pager is fed prepared pages and judged by the topics it keeps and the requests
 * it makes.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import { detectForumTopicActivity } from './forum-topic-activity';
import { createForumTopicRefresher, type ForumTopicRefresher } from './forum-topic-refresher';
import { loadAllForumTopics } from './forum-topics-pager';

const messageIn = (topic_id: object, content = 'messageText') => ({
  _: 'updateNewMessage',
  message: { chat_id: -1, topic_id, content: { _: content } },
});
const forumTopic = { _: 'messageTopicForum', forum_topic_id: 2 };

// Ids go in as numbers and come out as text. A message counts only if its topic is of the forum
// kind; the notice that a topic was edited gives null although it lies in one. An update without a
// topic id gives null too.
test.each([
  [messageIn(forumTopic), { chatId: '-1', topicId: '2', source: 'updateNewMessage' }],
  [messageIn(forumTopic, 'messageForumTopicEdited'), null],
  [messageIn({ _: 'messageTopicThread', message_thread_id: 2 }), null],
  [
    { _: 'updateForumTopic', chat_id: -1, forum_topic_id: 2, last_read_inbox_message_id: 8 },
    { chatId: '-1', topicId: '2', source: 'updateForumTopic', lastReadInboxMessageId: '8' },
  ],
  [{ _: 'updateForumTopic', chat_id: -1 }, null],
  [null, null],
])('%j tells of %j', (update, activity) => {
  expect(detectForumTopicActivity(update)).toEqual(activity);
});

describe('the refresher', () => {
  let clock: ManualClock;
  let refresher: ForumTopicRefresher;
  let readMarker: number;
  const invoke = vi.fn(async () => ({ info: { forum_topic_id: 2 }, last_read_inbox_message_id: readMarker }));
  const store = vi.fn();
  const remove = vi.fn();

  beforeEach(() => {
    clock = new ManualClock(1_000);
    readMarker = 8;
    // Clearing forgets the calls but keeps the implementation, so the default answer with the read
    // marker stays in force.
    invoke.mockClear();
    store.mockClear();
    remove.mockClear();
    refresher = createForumTopicRefresher({
      invoke,
      upsertForumTopic: store,
      deleteForumTopic: remove,
      markForumTopicsChanged: () => {},
      clock,
    });
  });

  const message = () => refresher.schedule({ chatId: '-1', topicId: '2', source: 'updateNewMessage' });
  const update = (lastReadInboxMessageId?: string) =>
    refresher.schedule({ chatId: '-1', topicId: '2', source: 'updateForumTopic', lastReadInboxMessageId });

  test.each([
    ['Not Found', 1],
    ['Chat not found', 0],
  ])('after the refusal "%s" it forgets a topic %i times', async (refusal, times) => {
    invoke.mockRejectedValueOnce(new Error(refusal));
    message();
    await clock.advance(400);
    // With 0 times the expected list is empty: a refusal that concerns the chat must not remove
    // the topic.
    expect(remove.mock.calls).toEqual(Array(times).fill(['-1', '2']));
  });

  test('fetches a topic once for a burst of messages', async () => {
    // Messages come at 0, 300 and 600 ms and the loop ends at 900. Each message starts the wait
    // anew, so the fetch goes out at 1,000, which is 400 ms after the last one.
    for (let count = 0; count < 3; count++) {
      message();
      await clock.advance(300);
    }
    expect(invoke).not.toHaveBeenCalled();
    await clock.advance(100);
    expect(invoke).toHaveBeenCalledExactlyOnceWith({ _: 'getForumTopic', chat_id: -1, forum_topic_id: 2 });
    expect(store).toHaveBeenCalledOnce();
  });

  test('fetches a topic that is never quiet after 2 seconds', async () => {
    // Messages 250 ms apart never leave 400 ms of quiet, so the limit of 2 seconds decides: over
    // the loop's 4,000 ms there is a fetch at 2,000 and another at 4,000.
    for (let count = 0; count < 16; count++) {
      message();
      await clock.advance(250);
    }
    expect(invoke).toHaveBeenCalledTimes(2);
  });

  test('keeps still for as long as Telegram demands', async () => {
    invoke.mockRejectedValueOnce(new Error('Too Many Requests: retry after 60'));
    message();
    await clock.advance(400);
    // The refusal came at 400 ms, so the pause lasts until 60,400. This message is held rather
    // than lost: nothing is sent up to 59,400, and the second request goes out at 60,400.
    message();
    await clock.advance(59_000);
    expect(invoke).toHaveBeenCalledTimes(1);
    await clock.advance(1_000);
    expect(invoke).toHaveBeenCalledTimes(2);
  });

  test('does not answer the updates that its own fetch causes, unless they tell more', async () => {
    message();
    await clock.advance(400);
    await clock.advance(1_000);
    // The fetch has already told of marker 8, so neither a missing marker nor an equal one is
    // news. Only 9 lies beyond it.
    update();
    update('8');
    await clock.advance(400);
    expect(invoke).toHaveBeenCalledTimes(1);
    update('9');
    await clock.advance(400);
    expect(invoke).toHaveBeenCalledTimes(2);
  });

  test('looks at what came during a load of the whole chat when that ends', async () => {
    const finish = refresher.beginChatSnapshot('-1');
    update();
    update('9');
    await clock.advance(5_000);
    expect(invoke).not.toHaveBeenCalled();
    // The loaded topic carries marker 9, which covers both updates held back during the load, so
    // no fetch follows.
    finish([{ info: { forum_topic_id: 2 }, last_read_inbox_message_id: 9 }]);
    await clock.advance(400);
    expect(invoke).not.toHaveBeenCalled();

    // This load is never ended. The end of a later load of the same chat releases the held update,
    // and since that end brings no topics, nothing covers marker 10.
    refresher.beginChatSnapshot('-1');
    update('10');
    refresher.beginChatSnapshot('-1')();
    await clock.advance(400);
    expect(invoke).toHaveBeenCalledTimes(1);
  });

  test('writes nothing after it was stopped', async () => {
    let answer = (_topic: never) => {};
    // The request stays open until the test resolves it, so the stop falls between request and
    // answer. The second message leaves further work waiting, which the stop must cancel as well.
    invoke.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
    message();
    await clock.advance(400);
    message();
    refresher.stop();
    answer({ info: { forum_topic_id: 2 } } as never);
    await clock.advance(2_000);
    expect(store).not.toHaveBeenCalled();
    expect(clock.pending).toBe(0);
  });
});

describe('loading all topics', () => {
  // Offsets that are left out count as 0 in the pager, so a page without a next topic has an
  // offset of zeros and is taken as the last.
  const page = (ids: number[], nextTopic = 0) => ({
    topics: ids.map((forum_topic_id) => ({ info: { forum_topic_id } })),
    next_offset_forum_topic_id: nextTopic,
  });
  const load = async (...pages: object[]) => {
    const invoke = vi.fn(async () => pages.shift() ?? page([]));
    const { topics, fullyLoaded } = await loadAllForumTopics(invoke, -1);
    return {
      ids: topics.map((topic) => topic.info?.forum_topic_id),
      fullyLoaded,
      requests: invoke.mock.calls.length,
    };
  };

  test('goes on to the last page and takes each topic once', async () => {
    // Topic 2 is on both pages and is kept once. The second page ends the load by its zero offset;
    // in the next case an empty page does so, which costs a request of its own.
    expect(await load(page([1, 2], 2), page([2, 3]))).toEqual({
      ids: [1, 2, 3],
      fullyLoaded: true,
      requests: 2,
    });
    expect(await load(page([1], 2))).toEqual({ ids: [1], fullyLoaded: true, requests: 2 });
  });

  test('gives up when Telegram goes round in circles', async () => {
    // The first page records offset 0:0:7 and the second names it again, so the load stops after 2
    // of the 9 pages.
    const circle = Array.from({ length: 9 }, () => page([1], 7));
    expect(await load(...circle)).toEqual({ ids: [1], fullyLoaded: false, requests: 2 });
    // Here each page names a new offset, so only the limit of 100 pages ends the load.
    const endless = Array.from({ length: 200 }, (_, index) => page([index + 1], index + 1));
    expect(await load(...endless)).toMatchObject({ fullyLoaded: false, requests: 100 });
  });
});
