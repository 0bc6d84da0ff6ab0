/*
 * Interrupts a first start at each request it sends to Telegram, by quitting, signing out or
 * resetting the account, and checks that the stored chat lists are complete in the end. One
 * undisturbed start comes first: it yields the number of requests and the lists to compare with.
 * The tests then walk through the points from 1 to that number. At each point the interruption is
 * set up before the session begins, and the program has to end before the next one starts.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { createStage, type Stage, type StagedProgram } from '../../sandbox/in-process';
import { hasAccountData } from '../core/account';
import { getDb } from '../services/sqlite';

/** The chats of each list, from the top. */
type ChatLists = Record<string, string[]>;

/**
 * Covers a whole loop over all the points, not a single start.
 */
const MAX_TEST_MS = 60_000;
let stage: Stage;
/** What the mirror must contain in the end. */
let chatLists: ChatLists;
/** How many requests a first start sends until every list is loaded and compared with Telegram's. */
let requestCount: number;

beforeAll(async () => {
  stage = await createStage({ world: { workspaceSizes: [12] } });
  const { telegram, world } = stage;
  // Only requests sent after this moment count as part of the start.
  const before = telegram.requests().length;
  const program = await stage.start(stage.newProfile());
  await program.establish();
  await telegram.arrived('getChats', 2 + world.telegram.folders.length); // the main list, the archive, the folders
  // Counted before the lists are asked for, because those getChats requests would otherwise be
  // taken for part of the start.
  requestCount = telegram.requests().length - before;
  chatLists = await askTelegramForLists(program);
  await quit(program);
}, MAX_TEST_MS);
afterAll(() => stage.close());

/** The chats that the program can show. */
function storedLists(): ChatLists {
  // The keys have the form of those in askTelegramForLists, such as "main:-1". A chat has a row
  // for each list it is in, and one without a title is left out.
  const rows = getDb()
    .prepare(
      `SELECT list_kind || ':' || folder_id AS list, chat_id FROM td_chat_positions JOIN td_chats USING (chat_id)
       WHERE title <> '' ORDER BY is_pinned DESC, sort_key DESC, chat_number DESC`,
    )
    .all() as { list: string; chat_id: string }[];
  const lists: ChatLists = {};
  // Appending keeps the order of the rows, so each list stays sorted as the query sorted it.
  for (const { list, chat_id } of rows) lists[list] = [...(lists[list] ?? []), chat_id];
  return lists;
}

/**
 * Asks through the page of a running program, so it must be called before that program quits. A
 * list of more than 1,000 chats would be cut off.
 */
async function askTelegramForLists({ page }: StagedProgram): Promise<ChatLists> {
  const lists: [key: string, list: object][] = [
    ['main:-1', { _: 'chatListMain' }],
    ['archive:-1', { _: 'chatListArchive' }],
    ...stage.world.telegram.folders.map(({ id }): [string, object] => [
      `folder:${id}`,
      { _: 'chatListFolder', chat_folder_id: id },
    ]),
  ];
  const answers = lists.map(async ([key, chat_list]) => {
    const request = { method: 'getChats', params: { chat_list, limit: 1_000 } };
    const { chat_ids } = (await page.invoke('tdlib-invoke', request)) as { chat_ids: number[] };
    // The database gives the chat ids as text, so the numbers are turned into text for the
    // comparison.
    return [key, chat_ids.map(String)];
  });
  return Object.fromEntries(await Promise.all(answers));
}

/**
 * Compares the order within each list too, and retries until it matches. A list without chats is
 * an empty array in the answer but has no key in the stored lists, so each list of the stage needs
 * at least one chat.
 */
const mirrorIsWhole = () =>
  vi.waitFor(() => expect(storedLists()).toEqual(chatLists), { interval: 5, timeout: 15_000 });

/**
 * Resolves once the program has ended by itself or by a quit: exit code 0, no relaunch and no
 * dialog shown on the way.
 */
async function expectGoodEnd({ ended, shell }: StagedProgram): Promise<void> {
  expect(await ended).toEqual({ exitCode: 0, relaunched: false });
  expect(shell.dialogs.shown).toEqual([]);
}

function quit(program: StagedProgram): Promise<void> {
  program.shell.app.quit();
  return expectGoodEnd(program);
}

/** Calls `act` when the program sends its n-th request from now on, and returns the result. */
function atRequest<T>(n: number, act: () => T, { isAnswered = true } = {}): Promise<Awaited<T>> {
  // With n = 3 the first two requests pass and `act` runs on the third, before that one is
  // answered. If fewer than n requests are sent, the promise stays pending and the test runs into
  // its time limit.
  return new Promise((resolve) => {
    let left = n;
    const stop = stage.telegram.answer('*', ({ proceed }) => {
      left -= 1;
      if (left > 0) return proceed();
      // Stops listening before `act` runs, so that requests sent by `act` itself are not
      // intercepted here.
      stop();
      resolve(act() as Awaited<T>);
      // A promise that never settles leaves the request without an answer for good.
      return isAnswered ? proceed() : new Promise(() => {});
    });
  });
}

/** Begins a session that the test interrupts. */
function beginSession({ establish }: StagedProgram): void {
  // Not awaited, and a failure is ignored, because the interruption may make it reject at any
  // moment.
  establish().catch(() => {});
}

describe('at every point of a first start the user can', () => {
  it.each([
    ['goes on answering', { isAnswered: true }],
    ['is silent', { isAnswered: false }],
  ])(
    'quit while Telegram %s, and the next start goes on without loss',
    async (_case, telegram) => {
      for (let point = 1; point <= requestCount; point += 1) {
        const profile = stage.newProfile();
        const first = await stage.start(profile);
        // Set up before the session begins; otherwise the first requests could pass uncounted.
        const quitting = atRequest(point, () => first.shell.app.quit(), telegram);
        beginSession(first);
        await quitting;
        await expectGoodEnd(first);

        // Uses the same profile, so it continues from whatever the interrupted start had stored.
        const second = await stage.start(profile);
        await second.establish();
        await mirrorIsWhole();
        await quit(second);
      }
    },
    MAX_TEST_MS,
  );

  it(
    'sign out of the workspaces, and in again',
    async () => {
      for (let point = 1; point <= requestCount; point += 1) {
        const program = await stage.start(stage.newProfile());
        const { establish, page } = program;
        const clearing = atRequest(point, () => page.invoke('auth:clearSession'));
        beginSession(program);
        expect(await clearing).toEqual({ ok: true });
        const state = { state: 'locked', reason: 'session-draining' };
        expect(await page.invoke('account:getState')).toEqual(state);

        // The same program signs in again, without a restart in between.
        expect(await establish()).toEqual({ state: 'active' });
        await mirrorIsWhole();
        await quit(program);
      }
    },
    MAX_TEST_MS,
  );

  it(
    'give the profile up, and the next start begins anew',
    async () => {
      // One profile serves all points, so each round starts on what the reset of the round before
      // left behind.
      const profile = stage.newProfile();
      for (let point = 1; point <= requestCount; point += 1) {
        const program = await stage.start(profile);
        const { page, shell } = program;
        const resetting = atRequest(point, () =>
          page.invoke('account:reset', { intent: 'confirmed-sign-out' }),
        );
        beginSession(program);
        expect(await resetting).toMatchObject({ ok: true, telegramReset: 'logged_out' });
        expect(hasAccountData(getDb())).toBe(false);
        expect(existsSync(join(shell.app.getPath('userData'), 'tdlib-db'))).toBe(false);
        // The answer announces the quit and the program ends by itself, which is why no quit is
        // requested here.
        expect(await page.invoke('account:completeReset')).toEqual({ ok: true, action: 'quit' });
        await expectGoodEnd(program);
      }
      const program = await stage.start(profile);
      // Checked before the session is established, since that fills the database again.
      expect(hasAccountData(getDb())).toBe(false);
      await program.establish();
      await mirrorIsWhole();
      await quit(program);
    },
    MAX_TEST_MS,
  );
});
