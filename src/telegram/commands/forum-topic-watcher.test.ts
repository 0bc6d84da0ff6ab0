/*
 * Drives the forum topic watcher through a test page, with scripted Telegram answers and a clock
 * that the tests move by hand. The first group covers watching: a window names a forum, its topics
 * are fetched, and later chat changes fetch them again only while the mirror has none. The second
 * group covers requests that change a topic: their answer is held back until the mirror shows the
 * change, the time runs out or the session ends. Counting getForumTopics requests tells in both
 * groups whether a fetch took place.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createTestPage, type TestPage } from '../gate/testing';
import { createForumTopicsRepository } from '../mirror';
import { laterAnswer } from '../runtime/testing';

/**
 * Requests carry it as a number, while the mirror and the change bus key chats by text, hence the
 * String(chatId) below.
 */
const chatId = -100;
let page: TestPage;
beforeEach(async () => {
  page = await createTestPage();
});
afterEach(() => page.dispose());

const info = (fields: object = {}) => ({ _: 'forumTopicInfo', forum_topic_id: 7, name: 'Plans', ...fields });
const topic = (fields: object = {}) => ({
  _: 'forumTopic',
  info: info(),
  order: '1',
  is_pinned: false,
  ...fields,
});

/** Writes the topic into the mirror and announces it, as the projection does with an update. */
function show(fields: object = {}) {
  // Both factories default to topic 7, the id that pending() sends, so a test has to pass only the
  // fields that changed.
  createForumTopicsRepository(page.db).upsertFromForumTopic(String(chatId), topic(fields) as never, 1);
  page.tdChangeBus.markForumTopicsChanged(String(chatId));
  // Waiting callers test their condition when this delivery reaches them, not when the row is
  // written, so without it they would sit until their timeout.
  page.tdChangeBus.flushNow();
}

/**
 * Counts requests that reached Telegram, so callers that share one fetch add only one.
 */
const loads = () => page.telegram.sent('getForumTopics').length;
const watch = (subscriptionId = 'a', contents = page.page) =>
  contents.invoke('topics:watch', { subscriptionId, chatId });

describe('the topics of a forum on screen', () => {
  it('are loaded once for all windows, and again when they are missing', async () => {
    const { shell, tdChangeBus, telegram } = page;
    const answer = laterAnswer();
    telegram.answers.getForumTopics = () => answer.promise;
    const other = await shell.openPage();
    // Both windows use the subscription id 'a' on purpose: interests are kept per sender, so
    // neither replaces the other. The answer is still held back, which makes the second call join
    // the first fetch.
    const answers = [watch(), watch('a', other.contents)];
    answer.give({ _: 'forumTopics', total_count: 0, topics: [] });
    expect(await Promise.all(answers)).toEqual(Array(2).fill({ ok: true, count: 0, fullyLoaded: true }));
    expect(loads()).toBe(1);

    const chatChanged = async () => {
      tdChangeBus.markChatChanged(String(chatId));
      tdChangeBus.flushNow();
      await page.clock.advance(0);
      return loads();
    };
    // The answer held no topics, so the mirror is still empty and a change of the chat fetches
    // again: 1 becomes 2.
    expect(await chatChanged()).toBe(2);
    show();
    expect(await chatChanged()).toBe(2);
    // The mirror is empty again, which would cause a third fetch if either window were still
    // interested; one closes and the other unwatches, so the count stays at 2.
    createForumTopicsRepository(page.db).deleteByChatId(String(chatId));
    other.close();
    await page.ask('topics:unwatch', 'a');
    expect(await chatChanged()).toBe(2);
  });

  // The id must be a safe integer, so the text '-100' fails although it reads as one, and a
  // missing request is treated like an empty one.
  it.each([{ subscriptionId: 'a', chatId: '-100' }, { subscriptionId: 1, chatId }, {}, undefined])(
    'belong to a chat: %o',
    async (request) => {
      await expect(page.ask('topics:watch', request)).rejects.toThrow('INVALID_TOPIC_INTEREST');
    },
  );
});

describe('a change of a topic', () => {
  const pending = async (method: string, params: object = {}) => {
    let isAnswered = false;
    const answer = page.invoke(method, { chat_id: chatId, forum_topic_id: 7, ...params }).then((value) => {
      isAnswered = true;
      return value;
    });
    await page.clock.advance(0);
    // The promise is wrapped in an object because an async function that returned it directly
    // would wait for it, and the tests need to look before it settles.
    return { answer, isAnswered: () => isAnswered };
  };
  const muted = (mute_for: number) => ({ use_default_mute_for: false, mute_for });

  // Mirrored values need not equal the requested ones: a tab in a name counts as a space, and 9
  // seconds of mute match 3,600 because only muted or not muted is compared.
  it.each<[string, object, object]>([
    ['editForumTopic', { name: 'New\tideas' }, { info: info({ name: 'New ideas' }) }],
    ['toggleForumTopicIsPinned', { is_pinned: true }, { is_pinned: true }],
    ['toggleForumTopicIsClosed', { is_closed: true }, { info: info({ is_closed: true }) }],
    [
      'setForumTopicNotificationSettings',
      { notification_settings: muted(3_600) },
      { notification_settings: muted(9) },
    ],
  ])('is answered when the mirror shows it: %s', async (method, params, shown) => {
    show();
    // Taken before the request, so that the last check proves the wait has cancelled its timeout.
    const timers = page.clock.pending;
    const { answer, isAnswered } = await pending(method, params);
    expect(isAnswered()).toBe(false);
    show(shown);
    expect(await answer).toEqual({ _: 'ok' });
    expect(loads()).toBe(0);
    expect(page.clock.pending).toBe(timers);
  });

  it('may be a new topic, which Telegram names in its answer', async () => {
    // The request has no topic id, so the watcher takes 7 from this answer; the mirror already
    // shows that topic and nothing is waited for.
    page.telegram.answers.createForumTopic = () => info();
    show();
    expect(await page.invoke('createForumTopic', { chat_id: chatId, name: 'Plans' })).toEqual(info());
    expect(loads()).toBe(0);
  });

  it('that does not show in time has the topics loaded', async () => {
    show();
    const { answer, isAnswered } = await pending('editForumTopic', { name: 'Ideas' });
    // The wait lasts 2,000 ms: at 1,999 nothing has happened, and one more millisecond starts the
    // fetch.
    await page.clock.advance(1_999);
    expect([isAnswered(), loads()]).toEqual([false, 0]);
    await page.clock.advance(1);
    await answer;
    expect(loads()).toBe(1);
  });

  it('that removes one has them loaded at once', async () => {
    // A removal never waits for the mirror, so the answer comes without the clock moving on.
    await (await pending('deleteForumTopic')).answer;
    expect(loads()).toBe(1);
  });

  it('is not waited for after the session', async () => {
    const { answer } = await pending('editForumTopic', { name: 'Ideas' });
    // Ending the session cancels the wait, so the request is answered without the timeout, and the
    // outdated caller skips its fetch.
    page.account.accountLifecycle.markIdentityPending();
    await answer;
    expect(loads()).toBe(0);
  });
});
