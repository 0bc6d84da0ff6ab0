/*
 * Exercises the Telegram runtime as a whole: opening and closing its client, handing on updates,
 * sending requests, writing the mirror, shutting down and resetting. Each test gets its own
 * runtime, with a Telegram whose answers the test sets, a clock it moves by hand and a database it
 * reads directly. Updates go in through `telegram.emit`, and the results are read from the stored
 * tables, the recorded requests or what the page was sent. Order matters in most setups: what is
 * emitted before the account is active, while the projection is stopped or while an answer is held
 * back takes a different path into the mirror.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { filterUpdateForRenderer } from './dispatcher';
import {
  createTestRuntime,
  laterAnswer,
  madeChat,
  serveChats,
  type TestRuntime,
  telegramError,
} from './testing';

/**
 * Replaced before each test and disposed of after it, so recorded requests, stored rows and clock
 * time do not carry over.
 */
let test: TestRuntime;

beforeEach(async () => {
  test = await createTestRuntime();
});
afterEach(() => test.dispose());

/**
 * Titles in the order of their chat ids, compared as numbers: as text, 10 would come before 2.
 */
const storedTitles = () =>
  test.db.prepare('SELECT title FROM td_chats ORDER BY CAST(chat_id AS INTEGER)').pluck().all();

/**
 * Ids come back as text and in numerical order, not in the order the list is shown in, so this
 * tells which chats are in the list but not how they are sorted.
 */
const storedMainList = () =>
  test.db
    .prepare(
      "SELECT chat_id FROM td_chat_positions WHERE list_kind = 'main' ORDER BY CAST(chat_id AS INTEGER)",
    )
    .pluck()
    .all();

describe('the client', () => {
  it('is made once, with the profile’s folders, and asked for nothing after the shutdown has begun', async () => {
    const { runtime, telegram } = test;
    await expect(runtime.invokeDirect('getMe')).rejects.toThrow('TDLib client not initialized');
    const client = runtime.ensureClient();
    expect(runtime.ensureClient()).toBe(client);
    const profile = test.shell.app.getPath('userData');
    expect(telegram.opened).toEqual([
      expect.objectContaining({
        databaseDirectory: join(profile, 'tdlib-db'),
        filesDirectory: join(profile, 'tdlib-files'),
        systemLanguageCode: 'de-DE',
        deviceModel: 'Zulvo Desktop',
      }),
    ]);
    expect(existsSync(join(profile, 'tdlib-files'))).toBe(true);

    // Holding back the answer to the close keeps the runtime in the middle of its shutdown, which
    // is where the next two refusals are checked.
    const closing = laterAnswer<void>();
    telegram.closing = closing.promise;
    const shutdown = runtime.shutdown();
    expect(() => runtime.ensureClient()).toThrow('TDLib runtime is shutting down');
    await expect(runtime.invokeDirect('getMe')).rejects.toThrow('TDLib runtime is shutting down');
    closing.give();
    await shutdown;
    expect(runtime.getClient()).toBeNull();
    expect(test.connected).toEqual([true, false]);
  });

  // The key fails only for the first call. The second `ensureClient` must then make a client, so a
  // failed attempt must leave nothing behind that blocks the next one.
  it('leaves no client behind when its key is not prepared', () => {
    vi.spyOn(test.telegramKey, 'getTelegramDatabaseKey').mockImplementationOnce(() => {
      throw new Error('Telegram encryption is not initialized.');
    });
    expect(() => test.runtime.ensureClient()).toThrow('Telegram encryption is not initialized.');
    expect(test.runtime.getClient()).toBeNull();
    expect(test.runtime.ensureClient()).toBeTruthy();
  });

  it('leads out of a refused database key once, after closing the client', async () => {
    const { runtime, telegram, recoveryDialogs } = test;
    runtime.ensureClient();
    // An error of another kind must not lead to the recovery dialog. The refusal is then reported
    // twice in a row, before the closing can finish, and still gives one close and one dialog.
    telegram.fail(telegramError(500, 'Something else'));
    expect(recoveryDialogs).toEqual([]);
    telegram.fail(telegramError(401, 'Wrong database encryption key'));
    telegram.fail(telegramError(401, 'Wrong database encryption key'));
    await test.clock.advance(0);
    expect(telegram.sent('close')).toHaveLength(1);
    expect(recoveryDialogs).toHaveLength(1);
    expect(recoveryDialogs[0]?.[0]).toMatchObject({ code: 'unreadable' });
  });

  it('offers to close again when it does not close after a refused key', async () => {
    test.runtime.ensureClient();
    // A close that never settles. After 12,000 ms the runtime stops waiting, and the dialog
    // carries `unavailable` instead of the `unreadable` that follows a completed close.
    test.telegram.closing = new Promise(() => {});
    test.telegram.fail(telegramError(401, 'Wrong database encryption key'));
    await test.clock.advance(12_000);
    expect(test.recoveryDialogs).toEqual([
      [expect.objectContaining({ code: 'unavailable' }), expect.anything()],
    ]);
  });
});

describe('updates', () => {
  it('reach the observers, the notifications and the page, and a failing observer stops nobody', () => {
    const { runtime, telegram } = test;
    runtime.ensureClient();
    const seen: string[] = [];
    // The failing observer is registered before the recording one, so the recording one hears
    // updates only if the error is caught for each observer.
    runtime.observeUpdates(() => {
      throw new Error('broken');
    });
    const forget = runtime.observeUpdates((update) => void seen.push(update._));
    const message = { _: 'updateNewMessage', message: { id: 1, chat_id: 2 } };
    telegram.emit(message);
    expect([test.notified, test.forwarded()]).toEqual([[], []]); // the account is not active yet
    test.activate();
    telegram.emit(message);
    expect([test.notified, test.forwarded()]).toEqual([[message], [message]]);
    forget();
    telegram.emit(message);
    // Two entries for three updates: observers hear the one sent before the account was active and
    // the one after it, but not the one sent after `forget`. Notifications and the page had to
    // wait for the activation.
    expect(seen).toEqual(['updateNewMessage', 'updateNewMessage']);
  });

  // Each row holds an update's name, its fields and the fields that may pass; null means the whole
  // update is held back. A sent message keeps its ids but loses its content. The id 2 ** 53 lies
  // one above the largest safe integer, so it may stand for a neighbouring id, and that update is
  // expected not to pass.
  it.each([
    ['updateAuthorizationState', {}, {}],
    ['updateAccentColors', { colors: [] }, { colors: [] }],
    ['updateNewMessage', { message: { id: 1, chat_id: 2 } }, null],
    [
      'updateMessageSendSucceeded',
      { old_message_id: 5, message: { id: 6, chat_id: 7, content: 'secret' } },
      { old_message_id: 5, message: { id: 6, chat_id: 7 } },
    ],
    ['updateMessageSendFailed', { old_message_id: 2 ** 53, message: { id: 6, chat_id: 7 } }, null],
  ])('shows the page of a locked account %s no further than it needs', (_, fields, shown) => {
    // A null expectation stays null, while an empty object is truthy and becomes an update with
    // nothing but its name.
    expect(filterUpdateForRenderer({ _, ...fields }, false)).toEqual(shown && { _, ...shown });
  });

  it('tell who is signed in, and the accent colours, until the account is reset', async () => {
    const { runtime, telegram } = test;
    const heard: boolean[] = [];
    runtime.onAuthorizationChanged((authorized) => void heard.push(authorized));
    runtime.ensureClient();
    expect(runtime.getCachedAccentColors()).toEqual({ accentColors: null, profileAccentColors: null });
    telegram.signIn();
    // The repeated sign-in adds no second `true` to the list below: listeners are told of a
    // change, not of every authorization update.
    telegram.signIn();
    telegram.emit({ _: 'updateAccentColors', colors: [1] });
    expect(runtime.getCachedAccentColors()).toMatchObject({ accentColors: { colors: [1] } });
    await runtime.resetAccount();
    expect(heard).toEqual([false, true, false]);
    expect(runtime.getCachedAccentColors().accentColors).toBeNull();
  });
});

describe('requests', () => {
  it('carry the method’s name whatever the fields say, and name a closed client only where asked to', async () => {
    const { runtime, telegram } = test;
    const client = runtime.ensureClient();
    // The `_` in the fields competes with the method's name. If the fields were spread last, the
    // request would go out as `other`.
    const fields: Record<string, unknown> = { _: 'other' };
    await runtime.invokeDirect('getMe' as string, fields);
    expect(telegram.requests).toEqual([{ _: 'getMe' }]);
    await client.close();
    await expect(runtime.invokeDirect('getChat', { chat_id: 1 })).rejects.toThrow('closed client');
    // Both calls meet the same closed client. Only this one turns the failure into a fixed text
    // that ends with the method's name, and the anchors make sure that nothing surrounds it.
    await expect(runtime.invokeWithRecovery('getChat', { chat_id: 1 })).rejects.toThrow(
      /^TDLIB_CLIENT_CLOSED_RESTART_REQUIRED:getChat$/,
    );
  });
});

describe('the projection', () => {
  it('takes over what came before the account was active, and nothing while it is stopped', async () => {
    const { runtime, telegram, clock } = test;
    serveChats(telegram, { main: [madeChat(1, { title: 'Early' }), madeChat(3, { title: 'Late' })] });
    runtime.ensureClient();
    // This start binds nothing because the account is not active, but it leaves the binding
    // enabled, so the update that follows is kept for later.
    runtime.startAccountProjection(); // the account is still locked
    telegram.emit({ _: 'updateNewChat', chat: madeChat(1, { title: 'Early' }) });
    telegram.signIn();
    test.activate();
    runtime.startAccountProjection();
    // The clock has not moved: binding takes over the kept updates and flushes a first piece
    // before `startAccountProjection` returns.
    expect(storedTitles()).toEqual(['Early']);

    runtime.stopAccountProjection();
    // Stopping disables the binding, so this update is neither kept nor projected. Chat 2 is not
    // among the served chats either, so nothing brings it back later.
    telegram.emit({ _: 'updateNewChat', chat: madeChat(2, { title: 'Unheard' }) });
    runtime.startAccountProjection();
    telegram.emit({ _: 'updateNewChat', chat: madeChat(3, { title: 'Late' }) });
    await clock.advance(100);
    expect(storedTitles()).toEqual(['Early', 'Late']);
  });

  it('asks for what it has missed while stopped, and lets newer updates win', async () => {
    const { runtime, telegram, clock } = test;
    serveChats(telegram, { main: [1, 2, 3].map((id) => madeChat(id)) });
    test.establish();
    await clock.advance(1_000);
    const state = laterAnswer();
    // With the whole state held back, the test can send an update between the request for it and
    // its arrival.
    telegram.answers.getCurrentState = () => state.promise;
    runtime.stopAccountProjection();
    telegram.emit({ _: 'updateChatTitle', chat_id: 1, title: 'Missed' });
    runtime.startAccountProjection();
    // Arrives while the gateway is paused for the catch-up. The state below still calls chat 2
    // `Outdated`; it is applied first and the waiting updates after it, so `Newest` remains. Chat
    // 1 gets its missed title from the state alone.
    telegram.emit({ _: 'updateChatTitle', chat_id: 2, title: 'Newest' });
    const titles = ['Missed', 'Outdated', 'Chat 3'];
    const updates = titles.map((title, index) => ({
      _: 'updateNewChat',
      chat: madeChat(index + 1, { title }),
    }));
    state.give({ _: 'updates', updates });
    await clock.advance(1_000);
    expect(storedTitles()).toEqual(['Missed', 'Newest', 'Chat 3']);
    expect(test.tdListPrimer.isReconciled('main')).toBe(true);
  });

  it('asks for everything when early updates were lost, and reconciles the lists then', async () => {
    const { runtime, telegram, clock } = test;
    const chat = madeChat(1, { title: 'Lost' });
    serveChats(telegram, { main: [chat] });
    // TDLib answers `loadChats` with a 404 when there are no more chats to load, so the missing
    // chat cannot arrive this way.
    telegram.answers.loadChats = () => {
      throw telegramError(404, 'Not Found'); // it was announced before
    };
    telegram.answers.getCurrentState = () => ({ _: 'updates', updates: [{ _: 'updateNewChat', chat }] });
    runtime.ensureClient();
    telegram.signIn();
    // 5,001 updates, more than are kept before a binding. The first gateway starts as overflowed
    // and is replaced by one that begins with Telegram's whole state.
    for (let count = 0; count <= 5_000; count++) telegram.emit({ _: 'updateOption', name: String(count) });
    test.activate();
    runtime.startAccountProjection();
    await clock.advance(5_000);
    expect(storedTitles()).toEqual(['Lost']);
    // No `getChat` was sent, so the title came from the one `getCurrentState`, and the list was
    // reconciled only after that.
    expect([telegram.sent('getCurrentState').length, telegram.sent('getChat').length]).toEqual([1, 0]);
    expect(test.tdListPrimer.isReconciled('main')).toBe(true);
  });

  it('asks for everything when updates were lost during a snapshot', async () => {
    const { telegram, clock } = test;
    const lost = madeChat(2, { title: 'Lost' });
    const chats = { main: [madeChat(1), lost] };
    serveChats(telegram, chats);
    const snapshot = laterAnswer();
    // A snapshot of the list pauses the projection until this answer comes, so everything sent
    // meanwhile has to wait in the gateway.
    telegram.answers.getChats = () => snapshot.promise;
    telegram.answers.getCurrentState = () => ({
      _: 'updates',
      updates: [{ _: 'updateNewChat', chat: lost }],
    });
    test.establish();
    await clock.advance(1_000);
    expect(telegram.sent('getChats')).toHaveLength(1);
    telegram.emit({ _: 'updateChatTitle', chat_id: 2, title: 'Never heard' });
    // Together with the title these are 5,001 waiting updates, more than the gateway keeps. The
    // loss is noticed when the projection resumes after the snapshot, and a new gateway then asks
    // for the whole state.
    for (let count = 0; count < 5_000; count++) telegram.emit({ _: 'updateOption', name: String(count) });
    serveChats(telegram, chats);
    snapshot.give({ _: 'chats', chat_ids: [] });
    await clock.advance(5_000);
    expect(storedTitles()).toContain('Lost');
    expect(telegram.sent('getCurrentState')).toHaveLength(1);
    expect(test.tdListPrimer.isReconciled('main')).toBe(true);
  });

  it('binds again by itself when that has failed, and has lost nothing', async () => {
    const { runtime, telegram, clock, db } = test;
    runtime.ensureClient();
    telegram.signIn();
    test.activate();
    // Binding reads the folder ids before it creates the gateway, so without this table it fails
    // with no gateway set. That is why the update sent next is kept rather than lost.
    db.exec('ALTER TABLE td_folders RENAME TO mislaid');
    runtime.startAccountProjection();
    telegram.emit({ _: 'updateNewChat', chat: madeChat(1) });
    db.exec('ALTER TABLE mislaid RENAME TO td_folders');
    // Just past the 5,000 ms after which the binding is tried again.
    await clock.advance(5_100);
    expect(storedTitles()).toEqual(['Chat 1']);
  });

  it('works off a large backlog in pieces, and loads no chats before its end', async () => {
    const { runtime, telegram, clock } = test;
    runtime.ensureClient();
    telegram.signIn();
    // More than one piece of a flush can hold. The first piece is applied during the start, and
    // the others follow on timers of 0 ms, so 10 ms are enough for the rest.
    for (let id = 1; id <= 1_200; id++) telegram.emit({ _: 'updateChatTitle', chat_id: id, title: 'Early' });
    const loadedAt: number[] = [];
    telegram.answers.loadChats = () => {
      // Notes how many chats are stored at each request. The first entry must be 1,200, because
      // the primer is authorized only once a flush reports that nothing is left.
      loadedAt.push(storedTitles().length);
      throw telegramError(404, 'Not Found');
    };
    test.activate();
    runtime.startAccountProjection();
    expect(storedTitles().length).toBeLessThan(1_200);
    await clock.advance(10);
    expect(loadedAt[0]).toBe(1_200);
  });

  it('tries its first flush until it succeeds, and loads no chats before that', async () => {
    const { telegram, clock, db, runtime } = test;
    runtime.ensureClient();
    telegram.signIn();
    telegram.emit({ _: 'updateNewChat', chat: madeChat(1) });
    test.activate();
    // Makes every insert into `td_chats` fail, so the first flush cannot succeed while the trigger
    // exists.
    db.exec("CREATE TRIGGER broken BEFORE INSERT ON td_chats BEGIN SELECT RAISE(ABORT, 'broken'); END");
    runtime.startAccountProjection();
    // A failed first flush is repeated after 250 ms. At 240 ms the repetition is still to come; 20
    // ms later, at 260 ms, it has run without the trigger and the loading has begun.
    await clock.advance(240);
    expect(telegram.sent('loadChats')).toEqual([]);
    db.exec('DROP TRIGGER broken');
    await clock.advance(20);
    expect(telegram.sent('loadChats')).not.toEqual([]);
  });

  it('fetches a topic that no window shows only after it was read elsewhere, or has lost its last message', async () => {
    const { clock, db, telegram } = test;
    test.establish();
    await clock.advance(1_000);
    const topic = (unread_count: number, last_read_inbox_message_id: number) => ({
      info: { chat_id: -1, forum_topic_id: 2 },
      last_message: { id: 9 },
      unread_count,
      last_read_inbox_message_id,
    });
    // The fetched topic has 3 unread messages and the announced one 5, so the stored count shows
    // whether a fetch has taken place.
    telegram.answers.getForumTopic = () => topic(3, 6);
    const changed = async (fields: object) => {
      // The fields are spread last so that a call can replace the update's name too, as the one
      // with the deletion does.
      telegram.emit({ _: 'updateForumTopic', chat_id: -1, forum_topic_id: 2, ...fields });
      await clock.advance(3_000);
      return db.prepare('SELECT unread_count FROM td_forum_topics').pluck().get();
    };
    expect(await changed({ topic: topic(5, 4) })).toBe(5);
    // The read position 4 equals the stored one, so nothing is fetched. Position 6 differs from it
    // and leads to a fetch, and so does a deletion, whatever the position.
    expect(await changed({ last_read_inbox_message_id: 4, unread_mention_count: 1 })).toBe(5);
    expect(telegram.sent('getForumTopic')).toEqual([]);
    expect(await changed({ last_read_inbox_message_id: 6 })).toBe(3);
    telegram.answers.getForumTopic = () => topic(2, 6);
    expect(await changed({ _: 'updateDeleteMessages', message_ids: [9], is_permanent: true })).toBe(2);
  });

  it.each([
    ['loads chat lists only after the opening of an account whose chats are stored', true],
    ['loads them at once when there is nothing to show', false],
  ])('%s', async (_case, hasChats) => {
    const { runtime, telegram, clock, db } = test;
    const sessionReady = laterAnswer<void>();
    if (hasChats) {
      // One stored position in the main list is enough for the account to count as having
      // something to show. Without it, loading does not wait for the opening.
      db.exec(`INSERT INTO td_chat_positions (list_kind, folder_id, chat_id, is_pinned, order_key, updated_at)
               VALUES ('main', -1, '9', 0, 9, 0)`);
    }
    test.establish();
    const opened = runtime.whileOpening(() => sessionReady.promise);
    await clock.advance(2_000);
    expect(telegram.sent('loadChats').length > 0).toBe(!hasChats);
    sessionReady.give();
    await opened;
    await clock.advance(1_000);
    expect(telegram.sent('loadChats')).not.toEqual([]);
  });

  it('loads chat lists although the account waits for a silent backend', async () => {
    const { runtime, telegram, clock, db } = test;
    db.exec(`INSERT INTO td_chat_positions (list_kind, folder_id, chat_id, is_pinned, order_key, updated_at)
             VALUES ('main', -1, '9', 0, 9, 0)`);
    test.establish();
    // This opening never ends, yet the lists must be requested within the 5,000 ms: the wait for
    // an opening has a limit.
    void runtime.whileOpening(() => new Promise(() => {}));
    await clock.advance(5_000);
    expect(telegram.sent('loadChats')).not.toEqual([]);
  });

  it('makes the stored list equal to Telegram’s: lacking chats are fetched, others taken out', async () => {
    const { telegram, clock, db } = test;
    const chats = [1, 2, 3].map((id) => madeChat(id));
    serveChats(telegram, { main: chats });
    // Telegram announces the third chat only when it is asked for it, and has forgotten the ninth.
    telegram.answers.loadChats = () => {
      throw telegramError(404, 'Not Found');
    };
    db.exec(`INSERT INTO td_chat_positions (list_kind, folder_id, chat_id, is_pinned, order_key, updated_at)
             VALUES ('main', -1, '9', 0, 9, 0)`);
    test.establish();
    // Stored is chat 9, announced are 1 and 2, and Telegram's list holds 1, 2 and 3. Reconciling
    // must therefore fetch only chat 3 and take out chat 9.
    telegram.emit(...chats.slice(0, 2).map((chat) => ({ _: 'updateNewChat', chat })));
    await clock.advance(1_000);
    expect(storedMainList()).toEqual(['1', '2', '3']);
    // The removed chat has to be named in the change as well, or the page would not learn that it
    // has left the list.
    expect(test.page.received('td:changed')).toContainEqual(
      expect.objectContaining({ chatsChanged: expect.arrayContaining(['9']), listsChanged: ['main'] }),
    );
    expect(telegram.sent('getChat')).toEqual([{ _: 'getChat', chat_id: 3 }]);
    expect(['main', 'archive'].map((key) => test.tdListPrimer.isReconciled(key as 'main'))).toEqual([
      true,
      true,
    ]);
  });
});

describe('shutting down', () => {
  it('closes the client once for all callers, and waits for the same close again after a time-out', async () => {
    const { runtime, telegram, clock } = test;
    runtime.ensureClient();
    const closing = laterAnswer<void>();
    telegram.closing = closing.promise;
    const attempts = [runtime.shutdown(), runtime.shutdown()];
    // Gathered before the clock moves, so that both rejections already have a handler when the
    // time-out strikes.
    const outcomes = Promise.allSettled(attempts);
    await clock.advance(12_000);
    expect(await outcomes).toEqual(
      attempts.map(() => ({ status: 'rejected', reason: new Error('TDLib close timed out after 12000ms') })),
    );
    // The time-out ended only the waiting, not the close itself. This call joins the close still
    // under way, and the one after it finds everything finished; `close` is sent once in all.
    const second = runtime.shutdown();
    closing.give();
    await second;
    await runtime.shutdown();
    expect(telegram.sent('close')).toHaveLength(1);
  });

  it('waits a moment for the answers to the last changes', async () => {
    const { runtime, telegram, clock } = test;
    runtime.ensureClient();
    const saved = laterAnswer<{ _: 'ok' }>();
    telegram.answers.setBio = () => saved.promise;
    const bio = runtime.invokeDirect('setBio', { bio: 'Ashore' });
    const shutdown = runtime.shutdown();
    // The unanswered `setBio` holds back the close: after two seconds it has still not been sent,
    // and it follows once the answer is there.
    await clock.advance(2_000);
    expect(telegram.sent('close')).toEqual([]);
    saved.give({ _: 'ok' });
    expect(await bio).toEqual({ _: 'ok' });
    await shutdown;
    expect(telegram.sent('close')).toHaveLength(1);
  });

  it('writes what Telegram sends while it closes, although the account is no longer active', async () => {
    const { runtime, telegram, account, clock } = test;
    test.establish();
    await clock.advance(0);
    const closing = laterAnswer<void>();
    telegram.closing = closing.promise;
    // The account stops being active before the runtime shuts down. The gateway accepts the update
    // all the same because the connection is shutting down, while the page is no longer sent it.
    account.accountLifecycle.beginShutdown();
    const shutdown = runtime.shutdown();
    telegram.emit({ _: 'updateNewChat', chat: madeChat(7) });
    closing.give();
    await shutdown;
    expect(storedTitles()).toEqual(['Chat 7']);
    expect(test.forwarded()).not.toContainEqual(expect.objectContaining({ _: 'updateNewChat' }));
  });

  it('ends while a list is being reconciled', async () => {
    const { runtime, telegram, clock } = test;
    serveChats(telegram, { main: [madeChat(1)] });
    // The snapshot never gets its answer, so nothing but the shutdown can end the pause. Its last
    // flush resumes the gateway first, which is how chat 2 still gets stored.
    telegram.answers.getChats = () => new Promise(() => {});
    test.establish();
    await clock.advance(200);
    expect(telegram.sent('getChats')).toHaveLength(1); // the projection is paused now
    telegram.emit({ _: 'updateNewChat', chat: madeChat(2) });
    await runtime.shutdown();
    expect(storedTitles()).toEqual(['Chat 1', 'Chat 2']);
  });

  it('fails once when the mirror cannot be written, and then ends without it', async () => {
    const { runtime, telegram, db } = test;
    test.establish();
    // Without the table the last flush fails, and the first shutdown reports it. The second must
    // not fail for the same reason again, or the program could not be ended.
    db.exec('DROP TABLE td_chats');
    telegram.emit({ _: 'updateNewChat', chat: madeChat(1) });
    await expect(runtime.shutdown()).rejects.toThrow('TDLib projection flush failed during shutdown');
    await runtime.shutdown();
    expect(runtime.getClient()).toBeNull();
    expect(telegram.sent('close')).toHaveLength(1);
  });

  it('lets a user quit who is not signed in', async () => {
    await expect(test.runtime.shutdown()).resolves.toBeUndefined();
  });
});

describe('resetting the account', () => {
  // Puts a file where the client keeps its database, so that its presence afterwards tells whether
  // the folder was removed.
  function profileFile(): string {
    const folder = join(test.shell.app.getPath('userData'), 'tdlib-db');
    mkdirSync(folder, { recursive: true });
    const file = join(folder, 'td.binlog');
    writeFileSync(file, 'session');
    return file;
  }

  it('signs out, then removes Telegram’s folders and key', async () => {
    test.establish();
    const file = profileFile();
    expect(await test.runtime.resetAccount()).toEqual({ telegramReset: 'logged_out', nativeClosed: true });
    // Signing out has to come before the close, since a closed client takes no more requests.
    expect(test.telegram.requests.slice(-2)).toEqual([{ _: 'logOut' }, { _: 'close' }]);
    expect([existsSync(file), test.telegramKey.invalidated]).toEqual([false, 1]);
    expect(test.runtime.getClient()).toBeNull();
  });

  it('destroys the local session when Telegram cannot be told', async () => {
    test.establish();
    // Telegram never answers the sign-out. Within 8,000 ms the runtime gives up on it and sends
    // `destroy`, which deletes the local session without Telegram's help.
    test.telegram.answers.logOut = () => new Promise(() => {});
    const reset = test.runtime.resetAccount();
    await test.clock.advance(8_000);
    expect(test.telegram.sent('destroy')).toHaveLength(1);
    expect(await reset).toEqual({ telegramReset: 'locally_destroyed', nativeClosed: true });
  });

  it('removes nothing while the client does not close, and can be tried again', async () => {
    test.establish();
    const file = profileFile();
    const closing = laterAnswer<void>();
    test.telegram.closing = closing.promise;
    // The expectation is attached before the clock moves, so the rejection does not go unhandled.
    const reset = expect(test.runtime.resetAccount()).rejects.toThrow('TDLIB_RESET_CLOSE_TIMEOUT');
    await test.clock.advance(8_000);
    await reset;
    // Folder and key stay untouched as long as the client is not known to be closed, because it
    // may still be using them.
    expect([existsSync(file), test.telegramKey.invalidated]).toEqual([true, 0]);
    closing.give();
    // Lets the late close take effect; the second reset can then run to its end and remove the
    // file.
    await test.clock.advance(0);
    expect(await test.runtime.resetAccount()).toMatchObject({ telegramReset: 'logged_out' });
    expect(existsSync(file)).toBe(false);
  });
});
