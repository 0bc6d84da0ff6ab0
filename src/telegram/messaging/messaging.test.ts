/*
 * Follows messages and drafts from the page's call to the requests that reach Telegram, with a
 * test runtime standing in for both ends. The setup builds a new service for each test, so request
 * ids such as 'one' can be used again from test to test. Messages enter through the registered
 * channels, while drafts are saved on the same service directly, because its count of saves
 * decides whether a sent message may clear a draft. Where timing matters, a test holds a step back
 * with a gate and acts before it opens.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createTestRuntime, laterAnswer, type TestRuntime, telegramError } from '../runtime/testing';
import { MessagingService } from '.';

let test: TestRuntime;
let messaging: MessagingService;
let checkFiles: () => Promise<void>;

beforeEach(async () => {
  test = await createTestRuntime();
  checkFiles = async () => {};
  messaging = new MessagingService({
    send: test.runtime.invokeDirect,
    account: test.account.accountStore,
    // Looks `checkFiles` up at each call, so a test can replace it after the service was built.
    assertLocalFilesAllowed: () => checkFiles(),
  });
  messaging.register(test.registry);
  // Any state but 'active' resets the service, which makes a send still waiting for its files fail
  // with ACCOUNT_CHANGED.
  test.account.accountLifecycle.subscribe(({ state }) => state !== 'active' && messaging.reset());
  test.runtime.ensureClient();
  test.activate();
  test.telegram.answers.sendMessage = () => ({ _: 'message', id: 1 });
});
afterEach(() => test.dispose());

/**
 * `clear_draft` starts as true so that a test can see the service turn it off.
 */
const text = (words: string) => ({ _: 'inputMessageText', text: { text: words }, clear_draft: true });
/**
 * `more` replaces whole fields: when it brings `params`, the text comes from there and `words` has
 * no effect.
 */
const sending = (words = 'Hello', more: object = {}) => ({
  requestId: 'one',
  method: 'sendMessage',
  params: { chat_id: 5, input_message_content: text(words) },
  ...more,
});
const send = (request: object) => test.page.invoke('messaging:send', request);
const saveDraft = (words: string) =>
  messaging.setDraft({
    chat_id: 5,
    message_thread_id: 0,
    draft_message: { input_message_text: text(words) },
  });
/**
 * One entry for each draft write, in order: a save followed by a clear gives ['a draft', null].
 */
const savedDrafts = () =>
  test.telegram.sent('setChatDraftMessage').map(({ draft_message }) => draft_message && 'a draft');

describe('sending', () => {
  it('sends one message for two requests of one id', async () => {
    const both = await Promise.all([send(sending()), send(sending())]);
    const again = await send(sending());
    // A set compares objects by identity, so the answers are compared as JSON; three equal ones
    // shrink to one entry.
    expect(new Set([...both, again].map((answer) => JSON.stringify(answer)))).toEqual(
      new Set([JSON.stringify({ result: { _: 'message', id: 1 }, draftCleanupError: null })]),
    );
    expect(test.telegram.sent('sendMessage')).toHaveLength(1);
    expect(await send(sending('Another text'))).toEqual({
      result: { error: 'REQUEST_ID_REUSED' },
      draftCleanupError: null,
    });
  });

  it('clears the draft with the message, and afterwards whatever the user deletes', async () => {
    // The save raises the chat's version to 1; the send notes 1 and still finds 1 afterwards, so
    // it writes null.
    await saveDraft('Hello');
    await send(sending());
    expect(savedDrafts()).toEqual(['a draft', null]);
    // An empty text without a reply is written as null, even though the service itself has just
    // cleared this draft.
    await saveDraft(''); // what another device has written since
    expect(savedDrafts()).toEqual(['a draft', null, null]);
  });

  it('clears the draft that the message came from, and leaves that to nobody else', async () => {
    await saveDraft('Hel');
    await send(sending());
    expect(savedDrafts()).toEqual(['a draft', null]);
    expect(test.telegram.sent('sendMessage')[0]).toMatchObject({
      input_message_content: { clear_draft: false },
    });
    // A topic in the request and `preserveDraft` each skip the clearing, so the two writes from
    // above stay the only ones.
    const params = { ...sending().params, topic_id: { _: 'messageTopicForum', forum_topic_id: 3 } };
    await send(sending('', { requestId: 'two', params }));
    await send(sending('', { requestId: 'three', preserveDraft: true }));
    expect(savedDrafts()).toHaveLength(2);
  });

  it.each(['while the files are checked', 'while Telegram takes the message'])(
    'keeps a draft that is saved %s',
    async (moment) => {
      const gate = laterAnswer<void>();
      if (moment.includes('files')) checkFiles = () => gate.promise;
      else test.telegram.answers.sendMessage = () => gate.promise.then(() => ({ _: 'message', id: 1 }));
      const sent = send(sending());
      // Lets the send note version 0 before the next save raises it to 1; the clearing then sees 0
      // against 1 and writes nothing.
      await test.clock.advance(0);
      await saveDraft('The next one');
      gate.give();
      expect(await sent).toMatchObject({ result: { id: 1 }, draftCleanupError: null });
      expect(savedDrafts()).toEqual(['a draft']);
    },
  );

  it('keeps the order of a chat, whose slow files hold up no other', async () => {
    const gate = laterAnswer<void>();
    // Only the first check takes the gate; later ones shift undefined from the empty list and pass
    // at once.
    const checks = [gate.promise];
    checkFiles = async () => checks.shift();
    const both = [send(sending('album')), send(sending('document', { requestId: 'two' }))];
    const elsewhere = { ...sending('elsewhere').params, chat_id: 6 };
    // Chat 6 has a lane of its own. If it shared one with chat 5, this would wait forever, as the
    // gate opens only afterwards.
    await send(sending('', { requestId: 'three', params: elsewhere }));
    gate.give();
    await Promise.all(both);
    const words = test.telegram
      .sent('sendMessage')
      .map(({ input_message_content: content }) => (content as ReturnType<typeof text>).text.text);
    expect(words).toEqual(['elsewhere', 'album', 'document']);
  });

  it('sends nothing for another account than the one that asked', async () => {
    const gate = laterAnswer<void>();
    checkFiles = () => gate.promise;
    const sent = send(sending());
    // The account is active again before the gate opens, so it is the raised epoch that stops the
    // send, right after the file check.
    test.account.accountLifecycle.markIdentityPending();
    test.activate();
    gate.give();
    expect(await sent).toMatchObject({ result: { error: 'ACCOUNT_CHANGED' } });
    expect(test.telegram.sent('sendMessage')).toEqual([]);
  });

  it('answers every failure, and tells a sent message from a draft that stayed', async () => {
    // The message has already gone out when the clearing fails, so the answer keeps its result and
    // reports the draft separately.
    test.telegram.answers.setChatDraftMessage = () => {
      throw telegramError(500, 'Internal');
    };
    expect(await send(sending())).toEqual({
      result: { _: 'message', id: 1 },
      draftCleanupError: 'Internal',
    });
    test.telegram.answers.sendMessage = () => {
      throw telegramError(400, 'CHAT_WRITE_FORBIDDEN');
    };
    const failure = (error: string) => ({ result: { error }, draftCleanupError: null });
    expect(await send(sending('', { requestId: 'two' }))).toEqual(failure('CHAT_WRITE_FORBIDDEN'));
    // Each of these is refused at a different stage: the method by `sendMessage`, the empty id by
    // the registry, and the pending account by the handler before either is asked.
    expect(await send(sending('', { method: 'forwardMessages' }))).toEqual(failure('INVALID_SEND'));
    expect(await send(sending('', { requestId: '' }))).toEqual(failure('INVALID_REQUEST_ID'));
    test.account.accountLifecycle.markIdentityPending();
    expect(await send(sending())).toEqual(failure('ACCOUNT_IDENTITY_PENDING'));
  });

  it('cannot be made to send another request than the checked one', async () => {
    const params = { '@type': 'deleteAccount', _: 'deleteAccount', ...sending().params };
    await send(sending('', { params }));
    const request = test.telegram.sent('sendMessage')[0];
    expect(request).not.toHaveProperty('@type');
  });

  it('fails an edit as a whole', async () => {
    const edit = (request: object) => test.page.invoke('messaging:edit', request);
    const params = { chat_id: 5, message_id: 9, input_message_content: text('Better') };
    const editing = { requestId: 'one', method: 'editMessageText', params };
    // Without a `message_id` the edit fails before the registry sees it. The edit channel rejects,
    // where the send channel would answer with an error.
    await expect(edit({ ...editing, params: { chat_id: 5 } })).rejects.toThrow('INVALID_EDIT');
    test.telegram.answers.editMessageText = () => {
      throw telegramError(400, 'MESSAGE_NOT_MODIFIED');
    };
    await expect(edit(editing)).rejects.toThrow('MESSAGE_NOT_MODIFIED');
  });
});

describe('forwarding', () => {
  const forward = (destinations: object[], messageIds = [7, 8]) =>
    test.page.invoke('messaging:forward', { requestId: 'one', fromChatId: 9, messageIds, destinations });

  it('goes to each destination once and tells of each how it went', async () => {
    test.telegram.answers.forwardMessages = ({ chat_id }) => {
      if (chat_id === 2) throw telegramError(400, 'CHAT_WRITE_FORBIDDEN');
      // Chat 3 loses one of two messages, chat 4 both; chats not listed here receive two.
      const forwarded: Record<number, unknown> = { 3: [{ id: 1 }, null], 4: [] };
      return { _: 'messages', messages: forwarded[Number(chat_id)] ?? [{ id: 1 }, { id: 2 }] };
    };
    // The second chat 1 has the same key, '1:0', as the first and is dropped; with thread 4 the
    // key is '1:4', a destination of its own.
    const destinations = [{ chatId: 1 }, { chatId: 2 }, { chatId: 1 }, { chatId: 3 }, { chatId: 4 }];
    expect(await forward([...destinations, { chatId: 1, messageThreadId: 4 }])).toEqual({
      outcomes: [
        { chatId: 1, error: null },
        { chatId: 2, error: 'CHAT_WRITE_FORBIDDEN' },
        { chatId: 3, error: '1 of 2 messages could not be forwarded', arrivedCount: 1 },
        { chatId: 4, error: 'The messages could not be forwarded' },
        { chatId: 1, messageThreadId: 4, error: null },
      ],
    });
    expect(test.telegram.sent('forwardMessages').at(-1)).toEqual({
      _: 'forwardMessages',
      chat_id: 1,
      from_chat_id: 9,
      message_ids: [7, 8],
      topic_id: { _: 'messageTopicForum', forum_topic_id: 4 },
    });
  });

  it('refuses what it cannot read', async () => {
    // One more than the limit of 1,000; the ids 0 to 1000 are all valid, so only the count can be
    // the reason.
    const many = Array.from({ length: 1001 }, (_, chatId) => ({ chatId }));
    await expect(forward(many)).rejects.toThrow('INVALID_FORWARD');
    // A numeric string is not converted and does not count as an id.
    await expect(forward([{ chatId: '1' }])).rejects.toThrow('INVALID_FORWARD');
    await expect(forward([{ chatId: 1 }], [])).rejects.toThrow('INVALID_FORWARD');
  });
});
