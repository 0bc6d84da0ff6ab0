/*
 * Calls the view endpoints as a page would and checks which requests reach a scripted Telegram.
 * Each test starts with a fresh runtime and two windows, `test.page` and `other`; watch and
 * visibility calls enter through `invoke`, and updates come from `telegram.emit`. The tracker's
 * answers are read from the recorded requests and from each window's protection flag. Closing a
 * chat and lifting protection have no caller that waits for them, so tests advance the clock by 0
 * before they check such work.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { ScriptedWindow } from '../../platform/scripted/windows';
import type { TelegramObject } from '../port';
import { createTestRuntime, laterAnswer, type TestRuntime, telegramError } from '../runtime/testing';
import { ChatViewTracker } from '.';

let test: TestRuntime;
let other: ScriptedWindow;

beforeEach(async () => {
  test = await createTestRuntime();
  const { account, clock, registry, runtime, shell } = test;
  const tracker = new ChatViewTracker({
    send: runtime.invokeDirect,
    account: account.accountStore,
    windows: shell.windows,
    clock,
  });
  tracker.register(registry);
  runtime.observeUpdates((update) => tracker.update(update));
  account.accountLifecycle.subscribe(({ state }) => state !== 'active' && tracker.reset());
  test.runtime.ensureClient();
  test.activate();
  other = await shell.openPage();
  // Emptied last, so that requests from start-up and activation do not appear in `told()`.
  test.telegram.requests.length = 0;
});
afterEach(() => test.dispose());

/**
 * A page that calls this twice with the default `subscriptionId` replaces its first view. The same
 * id in another window is a separate view.
 */
const watchChat = (chatId: number, { page = test.page, subscriptionId = 'chat', protect = false } = {}) =>
  page.invoke('view:watchChat', { subscriptionId, chatId, protect });
/**
 * `more` is spread last, so a test can override a default field, even with `undefined`.
 */
const watchMessages = (chatId: number, messageIds: number[], more: object = {}) =>
  test.page.invoke('view:watchMessages', {
    subscriptionId: 'rows',
    chatId,
    messageIds,
    source: null,
    ...more,
  });

/** What Telegram was told, in short. */
function told(): string[] {
  // Requests without an entry here are left out of `told()`, so `getChat` and
  // `toggleChatIsMarkedAsUnread` have to be checked through `telegram.sent`. An array of ids is
  // joined by commas in the text, as in `viewMessages 1,2`.
  const described: Record<string, (request: TelegramObject) => unknown> = {
    openChat: ({ chat_id }) => chat_id,
    closeChat: ({ chat_id }) => chat_id,
    viewMessages: ({ message_ids }) => message_ids,
    setOption: ({ value }) => (value as { value: boolean }).value,
  };
  return test.telegram.requests.flatMap((request) =>
    request._ in described ? `${request._} ${described[request._]!(request)}` : [],
  );
}

describe('chats on screen', () => {
  it('opens a chat once for two windows, and closes it once when both are gone', async () => {
    // Both calls wait in the lane of chat 5. The first opens the chat, and the second finds it in
    // `opened` and sends nothing.
    await Promise.all([watchChat(5), watchChat(5, { page: other.contents })]);
    expect(told()).toEqual(['openChat 5']);
    await test.page.invoke('view:unwatchChat', 'chat');
    await test.clock.advance(0);
    expect(told()).toEqual(['openChat 5']);
    // The view goes with its window here; no unwatch call is made for it.
    other.close();
    await test.clock.advance(0);
    expect(told()).toEqual(['openChat 5', 'closeChat 5']);
    expect(test.telegram.sent('toggleChatIsMarkedAsUnread')).toEqual([
      { _: 'toggleChatIsMarkedAsUnread', chat_id: 5, is_marked_as_unread: false },
    ]);
  });

  it('closes the chats of a page that is reloaded, each time', async () => {
    // The second round shows that the page's views are still cleared after it has been reloaded
    // once.
    for (const chatId of [5, 6]) {
      await watchChat(chatId, { subscriptionId: `view of ${chatId}` });
      test.page.reload();
      await test.clock.advance(0);
    }
    expect(told()).toEqual(['openChat 5', 'closeChat 5', 'openChat 6', 'closeChat 6']);
  });

  it('closes the chat that a view leaves for another', async () => {
    await watchChat(5);
    await watchChat(6);
    await test.clock.advance(0);
    // Sorted because chats 5 and 6 have separate lanes, so the closing of one and the opening of
    // the other have no fixed order.
    expect(told().sort()).toEqual(['closeChat 5', 'openChat 5', 'openChat 6']);
  });

  it('leaves a group marked as unread while only comments in it are shown', async () => {
    const unmarked = () => test.telegram.sent('toggleChatIsMarkedAsUnread').length;
    await test.page.invoke('view:watchChat', {
      subscriptionId: 'post',
      chatId: 5,
      protect: false,
      isPart: true,
    });
    expect(unmarked()).toBe(0);
    // The chat is already open, so no second `openChat` follows, but the mark is looked at again
    // on each reconciliation and is taken away now that the whole chat is shown.
    await watchChat(5);
    expect([unmarked(), told()]).toEqual([1, ['openChat 5']]);
  });

  it('tells nobody of what an earlier session showed', async () => {
    const opened = laterAnswer();
    test.telegram.answers.openChat = () => opened.promise;
    const watched = watchChat(5);
    await test.clock.advance(0);
    // The account stops being active while `openChat` is still unanswered. The late answer must
    // lead to no `closeChat`, and the pending call still resolves.
    test.account.accountLifecycle.markIdentityPending();
    opened.give({ _: 'ok' });
    await watched;
    await expect(watchChat(5)).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
    expect(told()).toEqual(['openChat 5']);
  });
});

describe('messages on screen', () => {
  it('are reported once while they stay, and again when they come back', async () => {
    await watchMessages(5, [1, 2]);
    expect(told()).toEqual([]); // the chat itself is not shown
    await watchChat(5);
    // Opening the chat has sent 1 and 2, so only 3 is new, and its duplicate vanishes in a set.
    // The `pinned` interest has the same source and topic, so 3 counts as known there too.
    // Reducing `rows` to 3 forgets 1 and 2, which is why 1 is sent again at the end.
    await watchMessages(5, [1, 2, 3, 3]);
    await watchMessages(5, [3], { subscriptionId: 'pinned' });
    await watchMessages(5, [3]);
    await watchMessages(5, [3, 1]);
    expect(told()).toEqual(['openChat 5', 'viewMessages 1,2', 'viewMessages 3', 'viewMessages 1']);
  });

  it('are reported for each place where they are seen', async () => {
    await watchChat(5);
    // Messages are remembered by source type and topic: `default:none` for the first interest and
    // `messageSourceForumTopicHistory:7` for the second. Message 1 is unknown in the second group
    // and is sent once more.
    const source = { _: 'messageSourceForumTopicHistory' };
    await watchMessages(5, [1]);
    await watchMessages(5, [1], { subscriptionId: 'topic', source, forumTopicId: 7 });
    expect(test.telegram.sent('viewMessages')).toEqual([
      { _: 'viewMessages', chat_id: 5, message_ids: [1], source: null, force_read: true },
      { _: 'viewMessages', chat_id: 5, message_ids: [1], source, force_read: true },
    ]);
  });

  it('are reported again after a failure, at the next occasion', async () => {
    await watchChat(5);
    test.telegram.answers.viewMessages = () => {
      throw telegramError(500, 'Internal');
    };
    await expect(watchMessages(5, [1])).rejects.toThrow('Internal');
    delete test.telegram.answers.viewMessages;
    // The failed ids were never noted as sent, so the change to online sends them again. The slice
    // skips `openChat` and the failed attempt.
    await test.page.invoke('view:visibility', true);
    expect(told().slice(2)).toEqual(['setOption true', 'viewMessages 1']);
  });

  // Each row spoils an otherwise valid interest. The last one replaces the default `null` by
  // `undefined`: a missing source is refused, while `null` is accepted.
  it.each([
    ['too many of them', { messageIds: Array.from({ length: 1001 }, (_, i) => i + 1) }],
    ['an id that is none', { messageIds: [0] }],
    ['no name', { subscriptionId: '' }],
    ['a topic without its id', { source: { _: 'messageSourceForumTopicHistory' } }],
    ['another source', { source: { _: 'messageSourceSearch' } }],
    ['no source', { source: undefined }],
  ])('are refused with %s', async (_name, fault) => {
    await expect(watchMessages(5, [1], fault)).rejects.toThrow('INVALID_MESSAGE_INTEREST');
  });
});

describe('being online', () => {
  it('follows the windows, and reports what came meanwhile only once the user is back', async () => {
    await watchChat(5);
    await watchMessages(5, [1]);
    const show = (isVisible: boolean, page = test.page) => page.invoke('view:visibility', isVisible);
    test.telegram.requests.length = 0;
    await show(true);
    // The user is online already, so this sends no option, and message 1 is known.
    await show(true, other.contents);
    expect(told()).toEqual(['setOption true', 'viewMessages 1']);
    await show(false);
    // `other` still counted as attended when the first window was left. Its end makes the user
    // offline, which gives the single `setOption false`.
    other.close();
    await test.clock.advance(0);
    await watchMessages(5, [1, 2]);
    expect(told().slice(2)).toEqual(['setOption false']);
    // Message 1 goes out again with 2, since what was sent is forgotten once no attended window
    // shows it.
    await show(true);
    expect(told().slice(3)).toEqual(['setOption true', 'viewMessages 1,2']);
  });

  it('is no reason to count as read what another window shows', async () => {
    await watchChat(5);
    // Has to be said outright: a window that has reported nothing yet counts as one where the user
    // is.
    await test.page.invoke('view:visibility', false);
    await other.contents.invoke('view:visibility', true);
    await watchMessages(5, [1]);
    expect(test.telegram.sent('viewMessages')).toEqual([]);
    await test.page.invoke('view:visibility', true);
    expect(test.telegram.sent('viewMessages')).toMatchObject([{ message_ids: [1] }]);
  });

  it('is not needed for messages to count as read: Telegram may refuse to note it', async () => {
    await watchChat(5);
    await test.page.invoke('view:visibility', false);
    await watchMessages(5, [1]);
    // The messages are sent even when `setOption` fails, and the error still reaches the caller
    // afterwards.
    test.telegram.answers.setOption = () => {
      throw telegramError(500, 'Internal');
    };
    await expect(test.page.invoke('view:visibility', true)).rejects.toThrow('Internal');
    expect(test.telegram.sent('viewMessages')).toMatchObject([{ message_ids: [1] }]);
  });
});

describe('protected content', () => {
  const tell = (chat_id: number, has_protected_content: boolean) =>
    test.telegram.emit({ _: 'updateChatHasProtectedContent', chat_id, has_protected_content });

  it('stays protected until Telegram says that it needs no protection', async () => {
    // Held back so that the chat is still unknown at the first check; an unknown chat counts as
    // protected.
    const chat = laterAnswer();
    test.telegram.answers.getChat = () => chat.promise;
    await watchChat(5, { protect: true });
    expect(test.window.contentProtected).toBe(true);
    chat.give({ _: 'chat', id: 5, has_protected_content: false });
    await test.clock.advance(0);
    expect(test.window.contentProtected).toBe(false);
    tell(5, true);
    expect([test.window.contentProtected, other.contentProtected]).toEqual([true, false]);
    tell(5, false);
    expect(test.window.contentProtected).toBe(true); // for one turn
    await test.clock.advance(0);
    expect(test.window.contentProtected).toBe(false);
  });

  it('believes news over an answer that was on its way', async () => {
    const chat = laterAnswer();
    test.telegram.answers.getChat = () => chat.promise;
    await watchChat(5, { protect: true });
    // The update removes the pending question, so the answer given next no longer matches and is
    // dropped.
    tell(5, true);
    chat.give({ _: 'chat', id: 5, has_protected_content: false });
    await test.clock.advance(0);
    expect(test.window.contentProtected).toBe(true);
    // The chat is still known as protected, but no view asks for protection any more, so it is
    // lifted a turn later.
    await test.page.invoke('view:unwatchChat', 'chat');
    await test.clock.advance(0);
    expect(test.window.contentProtected).toBe(false);
  });
});
