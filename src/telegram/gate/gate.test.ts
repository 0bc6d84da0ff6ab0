import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import type { BulkProgressEvent } from '../../shared/events';
import { telegramFailure } from '../../shared/telegram-failures';
import { createChatsRepository } from '../mirror';
import { madeChat, telegramError } from '../runtime/testing';
import { createTestPage, type TestPage } from './testing';

let page: TestPage;
let warnings: MockInstance<typeof console.warn>;
let errors: MockInstance<typeof console.error>;
beforeEach(async () => {
  // Set up before the page is created, so that a warning during its start is recorded too; some
  // tests compare the complete list.
  warnings = vi.spyOn(console, 'warn');
  errors = vi.spyOn(console, 'error');
  page = await createTestPage();
});
// Disposes the page that is current at the end. A test that puts another in its place must dispose
// the first one itself.
afterEach(() => page.dispose());

type Fields = Record<string, unknown>;

/**
 * Refusals arrive as answers with a code, not as rejections. 'passed' means only that there is no
 * code: a plain { error: 'Not Found' } counts as passed as well.
 */
const code = async (method: string, params?: Record<string, unknown>) =>
  ((await page.invoke(method, params)) as { code?: string }).code ?? 'passed';

describe('a request of the page', () => {
  // A type inside the fields must agree with the method: getChat within getChats is refused, while
  // getChats passes. For setOption the name of the option decides, and a missing name is refused.
  it.each([
    ['getChats', { _: 'getChat' }, 'INVALID_TDLIB_REQUEST'],
    ['getChats', { '@type': 'getChat' }, 'INVALID_TDLIB_REQUEST'],
    [7, undefined, 'INVALID_TDLIB_REQUEST'],
    ['getChats', { _: 'getChats' }, 'passed'],
    ['setOption', { name: 'online' }, 'passed'],
    ['setOption', { name: 'use_storage_optimizer' }, 'TDLIB_METHOD_NOT_ALLOWED'],
    ['setOption', undefined, 'TDLIB_METHOD_NOT_ALLOWED'],
    ['deleteAccount', {}, 'TDLIB_METHOD_NOT_ALLOWED'],
    ['sendPhoneNumberCode', {}, 'TDLIB_METHOD_NOT_ALLOWED'],
    ['checkPhoneNumberCode', {}, 'TDLIB_METHOD_NOT_ALLOWED'],
    ['recoverPassword', {}, 'TDLIB_METHOD_NOT_ALLOWED'],
    ['logOut', {}, 'ACCOUNT_LIFECYCLE_CONTROLLER_REQUIRED'],
  ])('%s %o: %s', async (method, params, expected) => {
    // Counted first because creating the page may already have sent requests of its own.
    const before = page.telegram.requests.length;
    expect(await code(method as string, params as never)).toBe(expected);
    // A refusal must happen before anything is sent, so the count may not have grown.
    if (expected !== 'passed') expect(page.telegram.requests).toHaveLength(before);
  });

  it('is one to sign in with until an account is active', async () => {
    page.account.accountLifecycle.markIdentityPending();
    for (const method of ['getMe', 'searchPublicChat', 'sendMessage', 'getAccentColors'])
      expect(await code(method)).toBe('passed');
    for (const method of ['getChats', 'bulkMessaging.send', 'setChatDraftMessage'])
      expect(await code(method)).toBe('ACCOUNT_IDENTITY_PENDING');
    // Shutdown and the removal of the IPC handlers must still end in the same coded answer; a
    // rejection would make this test fail.
    page.account.accountLifecycle.beginShutdown();
    page.disposeIpc();
    expect(await code('getChats')).toBe('ACCOUNT_IDENTITY_PENDING');
  });

  it('fails as an answer, without giving away what was typed to sign in', async () => {
    const { telegram } = page;
    telegram.answers.getChatMessageByDate = () => {
      throw telegramError(404, 'Not Found');
    };
    // Both methods fail in exactly the same way, so the difference in what is logged can come only
    // from the method.
    telegram.answers.checkAuthenticationPassword = telegram.answers.getChatMessageByDate;
    expect(await page.invoke('getChatMessageByDate')).toEqual({ error: 'Not Found' });
    expect(await page.invoke('checkAuthenticationPassword', { password: 'secret' })).toEqual({
      error: 'Not Found',
    });
    expect(errors.mock.calls).toEqual([]);
    // Compared in full: the ordinary request logs nothing, and the entry for the sign-in request
    // holds its method alone, without the password.
    expect(warnings.mock.calls).toEqual([
      ['telegram.auth.invoke_failed', { method: 'checkAuthenticationPassword' }],
    ]);
    telegram.answers.getCallbackQueryAnswer = () => {
      throw telegramError(502, 'The bot is not responding');
    };
    // The answer must keep enough of Telegram's error for telegramFailure to recognise a bot that
    // does not respond.
    expect(telegramFailure(await page.invoke('getCallbackQueryAnswer'))).toBe('bot_silent');
    // With an active account this method gets beyond the identity check, which refused it in the
    // test above, and ends in this message.
    expect(await page.invoke('bulkMessaging.send')).toEqual({
      error: 'Campaigns is temporarily unavailable.',
    });
  });

  it('needs a client, but for the accent colours', async () => {
    // The page made by beforeEach is signed in, so it is replaced by one that is not.
    await page.dispose();
    page = await createTestPage({ signedIn: false });
    expect(await page.invoke('getMe')).toEqual({ error: 'TDLib client not initialized' });
    expect(await page.invoke('getAccentColors')).toEqual({ accentColors: null, profileAccentColors: null });
  });
});

describe('a draft that arrives together with a message', () => {
  it.each([
    ['before it is cleared', ['save', 'send'], null],
    ['after it stays', ['send', 'save'], { _: 'draftMessage' }],
  ] as const)('%s', async (_case, order, expected) => {
    const requests = {
      save: () => page.invoke('setChatDraftMessage', { chat_id: 5, draft_message: { _: 'draftMessage' } }),
      send: () =>
        page.ask('messaging:send', { requestId: 'one', method: 'sendMessage', params: { chat_id: 5 } }),
    };
    // Both requests start in the same turn, without waiting for the first to finish, so the result
    // depends on the order in which they arrive.
    await Promise.all(order.map((name) => requests[name]()));
    expect(page.telegram.sent('sendMessage')).toHaveLength(1);
    // The last draft that Telegram received is the one that remains. If none had been sent the
    // value would be undefined, which does not equal the expected null.
    expect(page.telegram.sent('setChatDraftMessage').at(-1)?.draft_message).toEqual(expected);
  });
});

describe('a file of this machine', () => {
  // The path is of unknown type so that a test can also pass something that is not a string.
  const message = (path: unknown) => ({
    chat_id: 1,
    input_message_content: {
      _: 'inputMessageDocument',
      document: { _: 'inputFileLocal', path },
    },
  });
  // Wraps the value in the given number of objects and arrays: a depth of 2 gives { inner: [{
  // inner: [value] }] }. This shows that the check searches the fields at any level the test uses,
  // here 40.
  const buried = (value: Fields, depth: number): Fields =>
    depth ? { inner: [buried(value, depth - 1)] } : value;

  it('reaches Telegram only when the page may read it', async () => {
    const secret = page.writeFile('home/.ssh/id_rsa');
    const granted = page.writeFile('home/picture.jpg');
    page.guard.grantUserFile(granted);
    // The link lies in the directory for pasted media, but its target does not. Writing a note
    // there first puts the directory in place, since symlinkSync does not create it.
    const link = join(page.guard.pastedMediaDir, 'link');
    page.writeFile('userData/pasted-media/note.txt');
    symlinkSync(secret, link);

    expect(await code('sendMessage', message(granted))).toBe('passed');
    // Among these are a link that leads outside, a granted path wrapped in an object, and an album
    // in which one permitted file stands beside a forbidden one. A single forbidden file is enough
    // to refuse the whole request.
    const refused = [
      message(secret),
      message(link),
      message({ path: granted }),
      message(join(page.guard.pastedMediaDir, '..', '..', 'home', '.ssh', 'id_rsa')),
      { album: [message(granted), message(secret)] },
      buried({ '@type': 'inputFileLocal', path: secret }, 40),
      { input_message_content: { document: { _: 2056030919, path: secret } } }, // the same type by its number
    ];
    for (const params of refused) expect(await code('sendMessage', params)).toBe('LOCAL_FILE_NOT_ALLOWED');
    // Only the granted file was sent, so none of the refused requests got through in part.
    expect(page.telegram.sent('sendMessage')).toEqual([{ ...message(granted), _: 'sendMessage' }]);
  });

  it('stays here when the account is locked while it is checked', async () => {
    // Locks the account during the check and then allows the path. The refusal can therefore come
    // only from looking at the account again after the check.
    vi.spyOn(page.guard, 'isPathAllowedForPage').mockImplementation(async () => {
      page.account.accountLifecycle.markIdentityPending();
      return true;
    });
    expect(await code('sendMessage', message('/slow drive/film.mp4'))).toBe('ACCOUNT_IDENTITY_PENDING');
    expect(page.telegram.sent('sendMessage')).toEqual([]);
  });

  it('becomes the photo of a chat when it is a picture', async () => {
    const { guard, telegram } = page;
    const image = sharp({ create: { width: 200, height: 200, channels: 3, background: 'red' } });
    const path = page.writeFile('home/group.png', await image.png().toBuffer());
    guard.grantUserFile(path);
    let format: string | undefined;
    // Reads the format of the file that Telegram is given while the request is still running. When
    // the photo is null there is no file, and format keeps its value.
    telegram.answers.setChatPhoto = async ({ photo }) => {
      const sent = (photo as { photo?: { path: string } } | null)?.photo;
      if (sent) ({ format } = await sharp(sent.path).metadata());
    };
    const photo = (_: string, file: object) => ({ chat_id: 1, photo: { _, photo: file } });
    const local = { _: 'inputFileLocal', path };
    expect(await page.invoke('setChatPhoto', photo('inputChatPhotoStatic', local))).toEqual({ _: 'ok' });
    // The file on disk is a PNG, so the picture was converted on its way.
    expect(format).toBe('jpeg');
    const refusal = { error: 'Choose a local JPG, PNG, or WebP image.' };
    // The same picture is refused under another photo type, and so is a file known only by its id,
    // which is not a local file to read.
    expect(await page.invoke('setChatPhoto', photo('inputChatPhotoAnimation', local))).toEqual(refusal);
    expect(
      await page.invoke('setChatPhoto', photo('inputChatPhotoStatic', { _: 'inputFileId', id: 1 })),
    ).toEqual(refusal);
    // Null takes the photo away; it has no picture to check and must pass.
    await page.invoke('setChatPhoto', { chat_id: 1, photo: null });
    // Two entries for four calls: the picture and the removal were sent, the two refusals were
    // not.
    expect(telegram.sent('setChatPhoto').map(({ photo }) => photo === null)).toEqual([false, true]);
  });
});

describe('a fulfilled request', () => {
  // Chat -9 belongs to supergroup 9, so refreshing the chat leads on to the group.
  const group = { _: 'chatTypeSupergroup', supergroup_id: 9, is_channel: false };

  it('shows in the mirror before it is answered', async () => {
    const { db, telegram } = page;
    telegram.answers.getChat = () => madeChat(-9, { title: 'New', type: group });
    telegram.answers.getSupergroup = () => ({ _: 'supergroup', id: 9 });
    expect(await page.invoke('setChatTitle', { chat_id: -9, title: 'New' })).toEqual({ _: 'ok' });
    // Read straight after the answer, without any wait, which shows that the mirror was written
    // first.
    expect(db.prepare('SELECT title FROM td_chats').pluck().all()).toEqual(['New']);
    // The chat comes first because its type names the supergroup; the two reads of the group
    // follow.
    expect(telegram.requests.slice(-3).map(({ _ }) => _)).toEqual([
      'getChat',
      'getSupergroup',
      'getSupergroupFullInfo',
    ]);
    await page.invoke('setSupergroupUsername', { supergroup_id: 9, username: 'team' });
    // One request from the chat's refresh and one from this change: the copy stored a moment ago
    // is not used again.
    expect(telegram.sent('getSupergroup')).toHaveLength(2);
  });

  it('stays one when the mirror cannot follow', async () => {
    const { db, telegram } = page;
    // A chat marked as unavailable cannot be read again, so the refresh after leaving it fails.
    createChatsRepository(db).markAccessUnavailable('5', 1);
    expect(await page.invoke('leaveChat', { chat_id: 5 })).toEqual({ _: 'ok' });
    telegram.answers.toggleChatIsMarkedAsUnread = () => {
      throw telegramError(400, 'FAILED');
    };
    expect(await page.invoke('openChat', { chat_id: 5 })).toEqual({ _: 'ok' });
    expect(telegram.sent('toggleChatIsMarkedAsUnread')).toMatchObject([
      { chat_id: 5, is_marked_as_unread: false },
    ]);
    // Only the first argument is compared, as the second is the error itself. There is one warning
    // for each failed step, in the order of the requests.
    expect(warnings.mock.calls.map((call) => call[0])).toEqual([
      'chat.projection_refresh_failed',
      'Failed to clear marked-unread state after opening chat:',
    ]);
  });

  it('lets the administrators of a chat be asked for again', async () => {
    const { ask, telegram } = page;
    telegram.answers.getChat = () => madeChat(-9, { type: group });
    telegram.answers.getChatAdministrators = () => ({ _: 'chatAdministrators', administrators: [] });
    // Asks twice and returns how many requests Telegram has had so far. The second question is
    // answered from what is kept, so each call adds one at most, and adds it only after the list
    // was forgotten.
    const ask2 = async () => {
      await ask('entity:administrators', { chatId: -9 });
      await ask('entity:administrators', { chatId: -9 });
      return telegram.sent('getChatAdministrators').length;
    };
    expect(await ask2()).toBe(1);
    await page.invoke('setChatMemberStatus', { chat_id: -9 });
    expect(await ask2()).toBe(2);
    await page.invoke('setChatMemberTag', { chat_id: -9 });
    expect(await ask2()).toBe(3);
  });

  it('lets the page load the files that its answer names', async () => {
    // No grant is given for this path; naming it in the answer is what opens it to the page.
    const path = page.writeFile('elsewhere/a.jpg');
    page.telegram.answers.getUser = () => ({ _: 'user', photo: { _: 'localFile', path } });
    await page.invoke('getUser');
    expect(await page.guard.isPathAllowedForPage(path)).toBe(true);
  });
});

describe('membership changes', () => {
  const operation = { operationId: 'bulk_1_abc', organizationId: 'o' };
  // A function, because each call must see the events received up to then.
  const progress = () => page.page.received('bulk:progress') as BulkProgressEvent[];

  it('tell every window how far they are, where they have a name', async () => {
    const { ask, clock, telegram } = page;
    // Chat -3 refuses both users, so of the 2 × 3 = 6 pairs 4 succeed and 2 fail.
    telegram.answers.addChatMember = ({ chat_id }) => {
      if (chat_id === -3) throw telegramError(400, 'CHAT_ADMIN_REQUIRED');
      return { _: 'failedToAddMembers', failed_to_add_members: [] };
    };
    const request = { userIds: [1, 2], chatIds: [-1, -2, -3] };
    const run = async (payload: object) => {
      // Not awaited until the clock has moved, so that pauses timed by the test clock can pass in
      // between.
      const answer = ask('td:bulkAddUsersToChats', payload);
      await clock.advance(60_000);
      return answer;
    };
    expect(await run(request)).toMatchObject({ total: 6, succeeded: 4, failed: 2 });
    expect(progress()).toEqual([]);

    await run({ ...request, operation });
    // One event for the start and one for each of the 6 pairs.
    expect(progress()).toHaveLength(7);
    expect(progress()[0]).toEqual({
      ...operation,
      operationType: 'add_users_to_chats',
      label: 'Adding members to chats',
      itemLabel: 'chat assignments',
      status: 'started',
      totalItems: 6,
      processedItems: 0,
      failedItems: 0,
      totalChunks: 1,
      completedChunks: 0,
      tsMs: expect.any(Number),
    });
    // 'completed' means that all pairs were dealt with, not that all succeeded. The single chunk
    // counts as done: ceil(6 / 30) = 1.
    expect(progress().at(-1)).toMatchObject({
      status: 'completed',
      processedItems: 6,
      failedItems: 2,
      successfulItems: 4,
      alreadyCorrectItems: 0,
      completedChunks: 1,
    });
  });

  it('show at once who is no longer an administrator', async () => {
    const { ask, clock, telegram } = page;
    telegram.answers.getChatAdministrators = () => ({ _: 'chatAdministrators', administrators: [] });
    // Fills the kept answer; without this first question the second would reach Telegram in any
    // case and prove nothing.
    await ask('entity:administrators', { chatId: -1 });
    const removed = ask('td:bulkRemoveUsersFromChats', { pairs: [{ userId: 1, chatId: -1 }] });
    await clock.advance(1_000);
    expect(await removed).toMatchObject({ succeeded: 1 });
    await ask('entity:administrators', { chatId: -1 });
    expect(telegram.sent('getChatAdministrators')).toHaveLength(2);
  });

  it('tell of a failure', async () => {
    // Rejects without reporting any progress, so the count of failed items has to come from the
    // request, which holds one pair.
    vi.spyOn(page.runtime.membership, 'bulkRemoveUsersFromChats').mockRejectedValue(new Error('no'));
    const request = { pairs: [{ userId: 1, chatId: -1 }], operation: { ...operation, label: 'Cleaning up' } };
    // The caller sees the error itself, in addition to the event. The event carries the label from
    // the request instead of the default.
    await expect(page.ask('td:bulkRemoveUsersFromChats', request)).rejects.toThrow('no');
    expect(progress().at(-1)).toMatchObject({
      label: 'Cleaning up',
      status: 'failed',
      failedItems: 1,
      errorMessage: 'no',
    });
  });

  it('go on in the background exactly while an account is active', async () => {
    await page.dispose();
    const calls: unknown[][] = [];
    // Answers every property with a function that records its name and arguments, so the methods
    // of the jobs need not be listed here.
    const jobs = new Proxy({} as never, {
      get:
        (_target, name) =>
        (...args: unknown[]) =>
          void calls.push([name, ...args]),
    });
    page = await createTestPage({ membershipJobs: jobs });
    // Taking the calls out with splice empties the list, so each comparison sees only what
    // happened since the one before.
    expect(calls.splice(0)).toEqual([['start']]);
    await page.ask('td:bulkMembershipJobs:report', { jobId: 'j', offset: 5, search: 'Ada' });
    await page.ask('td:bulkMembershipJobs:retryFailures', { jobId: 'j' });
    // The fields are passed by position, and those missing from the request arrive as undefined.
    expect(calls.splice(0)).toEqual([
      ['report', 'j', 5, undefined, undefined, 'Ada'],
      ['retryFailures', 'j'],
    ]);
    page.account.accountLifecycle.markIdentityPending();
    expect(calls.splice(0)).toEqual([['stop']]);
    // Draining stops the jobs once more although the lock has already done so, so stop must
    // tolerate being called twice.
    await page.account.taskDrain.stopAndDrain();
    expect(calls.splice(0)).toEqual([['stop']]);
  });
});
