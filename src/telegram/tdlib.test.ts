/*
 * Tests the translation between the program's requests and the installed library, then the runtime
 * on that library itself. The translation tests call toInstalledShape and completeUpdate directly.
 * The others are split by isIsolated: the outer run starts vitest on this same file under unshare,
 * and the inner run, marked by an environment variable, holds the runtime tests. Those share one
 * port and one profile folder, so their order matters: each start() opens what the test before has
 * left.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createSecureStorage } from '../core/secure-storage';
import { systemClock } from '../shared/concurrency';
import { completeUpdate, type TelegramObject, type TelegramPort } from './port';
import { createTestRuntime, type TestRuntime } from './runtime/testing';
import { createTdlibPort, toInstalledShape } from './tdlib';

// The installed library would talk to Telegram: it only runs in a network namespace of its own, without a network.
// There this file runs itself once more.

const isIsolated = process.env.ZULVO_ISOLATED_TEST === '1';
/**
 * Bounds both the child process and the outer test that waits for it.
 */
const MAX_TEST_MS = 60_000;

const formatted = (text: string) => ({ _: 'formattedText', text, entities: [] });
/**
 * The newer shape: each option is an object around its text, and allows_multiple_answers stands
 * beside the type.
 */
const poll = {
  _: 'inputMessagePoll',
  question: formatted('Where?'),
  options: ['Here', 'There'].map((text) => ({ _: 'inputPollOption', text: formatted(text) })),
  description: formatted(''),
  is_anonymous: true,
  allows_multiple_answers: true,
  type: { _: 'inputPollTypeRegular', allow_adding_options: false },
};
/**
 * The newer shape lists the correct options; the installed one takes a single id, here 1.
 */
const quiz = {
  ...poll,
  allows_multiple_answers: false,
  type: { _: 'inputPollTypeQuiz', correct_option_ids: [1], explanation: formatted('Because') },
};

it('gives new polls the shape that the installed library knows', () => {
  // toEqual passes over undefined fields, so the open_period, close_date and is_closed that the
  // translation sets without a value do not matter.
  expect(toInstalledShape({ _: 'sendMessage', chat_id: 1, input_message_content: quiz })).toEqual({
    _: 'sendMessage',
    chat_id: 1,
    input_message_content: {
      _: 'inputMessagePoll',
      question: formatted('Where?'),
      options: [formatted('Here'), formatted('There')],
      is_anonymous: true,
      type: { _: 'pollTypeQuiz', correct_option_id: 1, explanation: formatted('Because') },
    },
  });
});

it('tells of a chat whose last message is gone', () => {
  const update = { _: 'updateChatLastMessage', chat_id: 1, positions: [] };
  // The null must really be there: toEqual would accept a missing field for undefined, but not for
  // null.
  expect(completeUpdate(update)).toEqual({ ...update, last_message: null });
  expect(completeUpdate({ ...update, last_message: { id: 2 } })).toMatchObject({ last_message: { id: 2 } });
});

// An id of 0 means no topic, so the last case expects none, and the plain id fields must be gone
// in all three.
it.each([
  [
    { message_thread_id: 7, saved_messages_topic_id: 0 },
    { _: 'messageTopicForum', forum_topic_id: 7 },
  ],
  [{ saved_messages_topic_id: 7 }, { _: 'messageTopicSavedMessages', saved_messages_topic_id: 7 }],
  [{ message_thread_id: 0 }, undefined],
])('names the topic of a search or a draft as the installed library does: %o', (topic, topic_id) => {
  for (const _ of ['searchChatMessages', 'setChatDraftMessage']) {
    expect(toInstalledShape({ _, chat_id: 1, ...topic })).toEqual({ _, chat_id: 1, topic_id });
  }
});

// Skipped in the inner run, which would otherwise start itself again without end.
describe.skipIf(isIsolated)('the installed library', () => {
  it(
    'passes the tests below, without a network',
    ({ skip }) => {
      // Tries a namespace with a command that does nothing. Where unshare is missing the status is
      // null, which also leads to the skip.
      const mayIsolate = spawnSync('unshare', ['-rn', 'true']).status === 0;
      if (!mayIsolate) skip('this system does not let a test have a network namespace of its own');
      const vitest = join(process.cwd(), 'node_modules/vitest/vitest.mjs');
      const file = 'src/telegram/tdlib.test.ts';
      // Throws when the child exits with an error, so a failing inner test fails this one too.
      const output = execFileSync(
        'unshare',
        ['-rn', process.execPath, vitest, 'run', '--project=node', file, '--reporter=verbose'],
        { env: { ...process.env, ZULVO_ISOLATED_TEST: '1' }, encoding: 'utf8', timeout: MAX_TEST_MS },
      );
      // The verbose reporter prints the names of tests; this text must stay equal to the title of
      // the last test below.
      expect(output).toContain('removes everything when the account is reset');
    },
    MAX_TEST_MS,
  );
});

describe.runIf(isIsolated)('the runtime on the installed library', () => {
  let port: TelegramPort;
  let profile: TestRuntime;
  const runs: TestRuntime[] = [];

  beforeAll(async () => {
    port = createTdlibPort();
    // The shell of this runtime, with its folder, app and dialogs, is lent to the runs that
    // start() makes.
    profile = await createTestRuntime();
  });
  afterAll(async () => {
    // The profile goes last, because the runs use its shell.
    for (const run of [...runs, profile]) await run.dispose();
  });

  /** One run of the program on the same profile. */
  async function start() {
    const { shell } = profile;
    const folder = shell.app.getPath('userData');
    const storage = createSecureStorage(shell, folder);
    // The key is prepared for the database folder before the runtime that receives its store is
    // made.
    await storage.telegramKey.initTelegramDatabaseKey(join(folder, 'tdlib-db'), () => {});
    const run = await createTestRuntime({
      port,
      clock: systemClock,
      app: shell.app,
      telegramKey: storage.telegramKey,
      recovery: storage.recovery,
    });
    // Noted at once, so that afterAll disposes of the run even when its test fails.
    runs.push(run);
    const { runtime } = run;
    // The observer is in place before ensureClient is called below, so the first authorization
    // state cannot be missed.
    const asksForPhoneNumber = new Promise<void>((resolve) => {
      runtime.observeUpdates((update) => {
        const state = update.authorization_state as TelegramObject | undefined;
        if (state?._ === 'authorizationStateWaitPhoneNumber') resolve();
      });
    });
    return { client: runtime.ensureClient(), runtime, storage, asksForPhoneNumber };
  }

  it('asks for a phone number, understands the program’s requests, and closes in order', async () => {
    const { client, runtime, asksForPhoneNumber } = await start();
    await asksForPhoneNumber;
    const { entities } = await runtime.invokeDirect('getTextEntities', { text: 'Ask @somebody' });
    expect(entities).toMatchObject([{ offset: 4, length: 9 }]);

    const method: string = 'sendMessage';
    for (const input_message_content of [poll, quiz]) {
      // Refused because nobody is signed in, not because of its shape.
      const request = runtime.invokeDirect(method, { chat_id: 1, input_message_content });
      await expect(request).rejects.toMatchObject({ code: 401, message: 'Unauthorized' });
    }
    await runtime.shutdown();
    expect(client.isClosed()).toBe(true);
    // A request after the close must fail as a rejected promise and not hang.
    await expect(client.invoke({ _: 'getMe' })).rejects.toThrow('closed client');
  });

  it('leads out of a wrong database key to a new session', async () => {
    const { dialogs, app } = profile.shell;
    const { files } = createSecureStorage(profile.shell, app.getPath('userData'));
    const wrongKey = Buffer.alloc(32, 1).toString('base64');
    // Replaces the stored key, so the database left by the test before no longer opens with it.
    await files.writeSecret('tdlib-db-key', JSON.stringify({ key: wrongKey, state: 'active' }));
    // Both answers are queued before start(), since the dialogs appear while the client opens.
    dialogs.next({ button: 2 }); // "Reset session…"
    dialogs.next({ button: 1 }); // and yes
    // Listens before start() for the same reason: the quit may come before start() returns.
    const quitting = new Promise((resolve) => app.on('before-quit', resolve));
    const { client } = await start();
    await quitting;
    expect(client.isClosed()).toBe(true);
    // toMatchObject also compares the length of arrays, so exactly these two dialogs may have been
    // shown.
    expect(dialogs.shown).toMatchObject([
      { detail: 'Wrong database encryption key' },
      { title: 'Reset local session?' },
    ]);

    // A second start on the same folder must reach the phone number again, now without a dialog.
    const { runtime, asksForPhoneNumber } = await start();
    await asksForPhoneNumber;
    await runtime.shutdown();
  });

  it('removes everything when the account is reset', async () => {
    const { runtime, asksForPhoneNumber } = await start();
    await asksForPhoneNumber;
    // There is no shutdown before this: the reset has to close the running client by itself.
    expect(await runtime.resetAccount()).toMatchObject({ nativeClosed: true });
  });
});
