/*
 * Drives the chat-list primer against a scripted Telegram and a clock that moves only when a test
 * advances it, so backoffs and timeouts can be checked to the millisecond. Each test sets its
 * answers or callbacks, starts the primer, advances the clock and then looks at the requests sent
 * and at the recorded projection steps. Main and archive load side by side and share one scripted
 * answer per method, which is why several answers look at the requested list first. The setup is
 * rebuilt before each test, since answers, callbacks and steps are changed in place.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { createAccountContext } from '../../core/account';
import { ManualClock } from '../../shared/concurrency';
import type { TelegramClient, TelegramObject } from '../port';
import { type PrimerCallbacks, TdListPrimer } from './list-primer';
import { laterAnswer, ScriptedTelegram, telegramError } from './testing';

let clock: ManualClock;
let telegram: ScriptedTelegram;
let client: TelegramClient;
let primer: TdListPrimer;
let account: ReturnType<typeof createAccountContext>;
/** What the projection was asked to do, in order. */
let steps: string[];
let callbacks: PrimerCallbacks;

/**
 * Passes for both kinds of flush result: `more: false` ends the storing of a batch, while `ok`
 * without `overflowed` lets a paused projection go on to its snapshot.
 */
const flushed = { ok: true, flushed: 0, overflowed: false, more: false };
const endOfList = () => {
  throw telegramError(404, 'Not Found');
};

beforeEach(() => {
  clock = new ManualClock();
  telegram = new ScriptedTelegram();
  client = telegram.createClient({} as never);
  account = createAccountContext(clock);
  primer = new TdListPrimer(account.taskDrain, clock);
  steps = [];
  const step = (name: string) => () => {
    steps.push(name);
    return flushed;
  };
  callbacks = {
    // Leaves no step behind, unlike pause and resume, so `steps` shows the course of the snapshots
    // and not the flush after each batch.
    flushProjection: () => flushed,
    pauseAndFlushProjection: step('pause'),
    resumeAndFlushProjection: step('resume'),
    canReconcile: () => true,
    reconcileSnapshot: async (list, _generation, chatIds) => {
      steps.push(`${list._} ${chatIds}`);
      return true;
    },
  };
  telegram.answers.loadChats = endOfList;
  telegram.answers.getChats = () => ({ _: 'chats', chat_ids: [1, 2] });
});

function start(): void {
  // The client has to come first: binding one resets the authorization, and authorizing is what
  // starts the workers for main and archive.
  primer.setClient(client, callbacks);
  primer.setAuthorized(true);
}

/** When requests of that name were sent, in milliseconds. */
function timesOf(method: string, answer: (request: TelegramObject) => unknown): number[] {
  const times: number[] = [];
  telegram.answers[method] = (request) => {
    times.push(clock.now());
    return answer(request);
  };
  return times;
}

const ofMainList = ({ chat_list }: TelegramObject) => (chat_list as TelegramObject)._ === 'chatListMain';

describe('loading chat lists', () => {
  it('loads both lists to their end and reconciles them one after the other', async () => {
    // Main takes three full batches and a fourth request that meets the end; archive ends at its
    // first, which makes 3 + 1 + 1 = 5 requests. Archive therefore also reconciles first.
    let batches = 3;
    telegram.answers.loadChats = (request) =>
      ofMainList(request) && batches-- > 0 ? undefined : endOfList();
    start();
    await clock.advance(1_000);
    expect(steps).toEqual(['pause', 'chatListArchive 1,2', 'resume', 'pause', 'chatListMain 1,2', 'resume']);
    expect(telegram.sent('loadChats')).toHaveLength(5);
    expect(telegram.sent('loadChats')[0]).toMatchObject({ limit: 200 });
    expect(primer.isReconciled('main') && primer.isReconciled('archive')).toBe(true);
    primer.prepareList('main');
    await clock.advance(1_000);
    expect(telegram.sent('loadChats')).toHaveLength(5);
  });

  it('has stored the whole of a batch before it asks for the next', async () => {
    let waiting = 0;
    const left: number[] = [];
    // With `waiting` at 3, the flushes leave 2, 1 and 0, and the last reports nothing more. A
    // request sent too early would record a number above 0.
    callbacks.flushProjection = () => ({ ...flushed, more: --waiting > 0 });
    telegram.answers.loadChats = (request) => {
      if (!ofMainList(request) || left.push(waiting) > 3) return endOfList();
      waiting = 3;
    };
    start();
    await clock.advance(1_000);
    expect(left).toEqual([0, 0, 0, 0]);
  });

  it('waits longer after every failure in a row', async () => {
    const failures = [429, 500, 500];
    const times = timesOf('loadChats', (request) => {
      // Archive never answers, so it adds a single 0 to the times. Main's are 0, then 500, 1,000
      // and 2,000 ms after one another; its fourth request finds no failure left and ends the
      // list.
      if (!ofMainList(request)) return new Promise(() => {});
      const code = failures.shift();
      return code ? Promise.reject(telegramError(code, 'Timeout')) : endOfList();
    });
    start();
    await clock.advance(10_000);
    expect(times).toEqual([0, 0, 500, 1_500, 3_500]);
  });

  it('rests while a user waits for something, without stopping the batch under way', async () => {
    const batch = laterAnswer();
    telegram.answers.loadChats = (request) => (ofMainList(request) ? batch.promise : new Promise(() => {}));
    start();
    await clock.advance(0);
    const task = laterAnswer();
    const foreground = primer.runForegroundTask(() => task.promise);
    // Answered after the foreground task began: the batch still completes, but the worker then
    // keeps looking again every 25 ms instead of asking for more.
    batch.give(undefined);
    await clock.advance(1_000);
    expect(telegram.sent('loadChats')).toHaveLength(2);
    task.give('done');
    expect(await foreground).toBe('done');
    await clock.advance(25);
    expect(telegram.sent('loadChats').length).toBeGreaterThan(2);
  });

  it('loads the folders there are, and forgets those that are gone', async () => {
    // A refused snapshot keeps a list retrying, so later `getChats` requests reveal which folders
    // are still looked after.
    telegram.answers.getChats = () => Promise.reject(telegramError(400, 'Chat list not found'));
    start();
    primer.prepareFolders([3, 4]);
    expect(primer.getHydrationGeneration({ _: 'chatListFolder', chat_folder_id: 3 })).toMatch(/:folder:3$/);
    await clock.advance(1_000);
    const reconciled = () =>
      telegram.sent('getChats').map(({ chat_list }) => (chat_list as TelegramObject).chat_folder_id);
    expect(reconciled()).toContain(4);
    primer.prepareFolders([3]);
    telegram.requests.length = 0;
    await clock.advance(60_000);
    expect(reconciled()).toContain(3);
    expect(reconciled()).not.toContain(4);
  });

  it('lets a sign-out end although Telegram does not answer', async () => {
    telegram.answers.loadChats = () => new Promise(() => {});
    // Ending the authorization aborts the hanging request, which lets the tracked batch settle;
    // without that the full drain would wait for an answer that never comes.
    account.taskDrain.registerStopper('projection', () => primer.setAuthorized(false));
    start();
    const before = primer.getHydrationGeneration({ _: 'chatListMain' });
    expect(await account.taskDrain.stopAndDrain({ requireFullDrain: true })).toBe(true);
    expect(clock.pending).toBe(0);
    primer.setAuthorized(true);
    expect(primer.getHydrationGeneration({ _: 'chatListMain' })).not.toBe(before);
  });
});

describe('reconciling a list', () => {
  it.each([
    ['names a chat twice', () => ({ _: 'chats', chat_ids: [1, 1] })],
    ['is no snapshot', () => ({ _: 'ok' })],
    ['does not come', () => new Promise(() => {})],
  ])('changes nothing when the answer %s, and is tried again', async (_, answer) => {
    telegram.answers.getChats = answer;
    start();
    // Just enough for the answer that never comes: the lists take turns, and each snapshot times
    // out after 15 seconds, so the second resume falls at 30 seconds.
    await clock.advance(30_000);
    expect(steps.slice(0, 4)).toEqual(['pause', 'resume', 'pause', 'resume']);
    expect(primer.isReconciled('main')).toBe(false);
    telegram.answers.getChats = () => ({ _: 'chats', chat_ids: [] });
    await clock.advance(60_000);
    expect(primer.isReconciled('main')).toBe(true);
  });

  it('is tried again after 1, 2, 4, 8, 16 and then every 30 seconds', async () => {
    callbacks.canReconcile = () => false;
    const times: number[] = [];
    callbacks.pauseAndFlushProjection = () => {
      times.push(clock.now());
      return flushed;
    };
    start();
    await clock.advance(100_000);
    // Both lists pause at the same moments, one right after the other, so every second entry gives
    // the series of one. The sixth wait would be 32 seconds but is capped at 30: 31,000 + 30,000 =
    // 61,000.
    const ofOneList = times.filter((_, index) => index % 2 === 0);
    expect(ofOneList).toEqual([0, 1_000, 3_000, 7_000, 15_000, 31_000, 61_000, 91_000]);
  });

  it('waits for the batches of the other lists, which then wait for it', async () => {
    const archiveBatch = laterAnswer();
    const snapshot = laterAnswer();
    let archiveRequests = 0;
    telegram.answers.loadChats = (request) => {
      if (ofMainList(request)) return endOfList();
      archiveRequests += 1;
      return archiveRequests === 1 ? archiveBatch.promise : endOfList();
    };
    telegram.answers.getChats = () => snapshot.promise;
    start();
    await clock.advance(100);
    // Main has reached its end, yet must not pause while archive's chats may still be coming in.
    expect(steps).toEqual([]);
    archiveBatch.give(undefined);
    await clock.advance(1_000);
    expect(steps).toEqual(['pause']);
    expect(archiveRequests).toBe(1);
    let projecting = false;
    void primer.whenProjecting().then(() => {
      projecting = true;
    });
    await clock.advance(0);
    expect(projecting).toBe(false);
    snapshot.give({ _: 'chats', chat_ids: [] });
    await clock.advance(1_000);
    expect([projecting, archiveRequests, primer.isReconciled('archive')]).toEqual([true, 2, true]);
  });

  it('resumes the projection that it has paused, also when another has taken its place', async () => {
    telegram.answers.getChats = () => new Promise(() => {});
    start();
    await clock.advance(0);
    expect(steps).toEqual(['pause']);
    // Replaces the callbacks in the middle of a snapshot. The attempt under way keeps the ones it
    // paused with, and archive's queued attempt sees the abort and never pauses, hence a single
    // pair of steps.
    primer.setClient(null);
    await clock.advance(0);
    expect(steps).toEqual(['pause', 'resume']);
  });
});
