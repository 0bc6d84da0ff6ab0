/*
 * Compares two parts of the page's Telegram layer with a cheaper baseline: file updates with many
 * watches against none, and a history request through the gate against the bare encoding and
 * parsing. Both alternate the two sides for 15 rounds, so that a busy machine slows them alike,
 * and report the ratio of the medians. No real Telegram is involved, as files and messages are
 * made up here and the answers are scripted.
 */
import { createRandom } from '../sandbox/world/random';
import { createScriptedShell } from '../src/platform/scripted';
import type { ShellContents } from '../src/platform/shell';
import { nodeValues } from '../src/platform/values';
import { systemClock } from '../src/shared/concurrency';
import { createTestPage } from '../src/telegram/gate/testing';
import { TelegramFileManager } from '../src/telegram/media';
import { ObjectMaker } from './made-account';
import { type BenchResult, limited, median, timeOf, timeOfTask } from './result';

const WATCH_COUNT = 1_000;
const UPDATES_PER_ROUND = 20_000;
const MESSAGES_PER_PAGE = 50;
const REQUESTS_PER_ROUND = 100;
const ROUNDS = 15;

/** The overhead of the page's requests to Telegram, compared with Telegram's own work. */
export async function run(): Promise<BenchResult[]> {
  return [await measureFileNews(), await measureGate()];
}

/** Updates of files that nobody watches, with many other files on screen and with none. */
async function measureFileNews(): Promise<BenchResult> {
  const shell = createScriptedShell();
  const { contents } = await shell.openPage();
  const idle = createFileManager(contents, 0);
  const busy = createFileManager(contents, WATCH_COUNT);
  // Lets work that the new watches have queued run first, so that what it sends is not blamed on
  // the updates below.
  await new Promise(setImmediate);
  const sentBefore = contents.sent.length;
  const times = { idle: [] as number[], busy: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    times.idle.push(timeOfNews(idle));
    times.busy.push(timeOfNews(busy));
  }
  const sent = contents.sent.length - sentBefore;
  shell.dispose();
  // The ratio is only meaningful if the updates were ignored, so a single send during the rounds
  // fails the measurement.
  if (sent > 0) throw new Error(`${sent} snapshots were sent of files that nobody watches`);
  const baseline = median(times.idle);
  const name = `News of ${UPDATES_PER_ROUND} unwatched files with ${WATCH_COUNT} watches, against none`;
  return limited(name, median(times.busy) / baseline, 'x', 1.5, baseline);
}

function createFileManager(contents: ShellContents, watches: number): TelegramFileManager {
  const files = new TelegramFileManager({
    clock: systemClock,
    send: (async (_method: string, { file_id }: { file_id: number }) => madeFile(file_id)) as never,
    account: { assertActive() {} },
    allowEmbeddedLocalFiles() {},
    dataStorage: { getPreferences: () => ({}) as never, onDataStorageSettingsChanged: () => () => {} },
  });
  // Takes the ids from 1 to `watches`; with 0, the manager stays without watches.
  for (let id = 1; id <= watches; id++) files.watch(contents, `watch ${id}`, id, 'manual');
  return files;
}

function timeOfNews(files: TelegramFileManager): number {
  // The ids run from 1,001 to 21,000, just above the highest watched one, so no update meets a
  // watch. They are built before the clock starts, which keeps their allocation out of the time.
  const updates = Array.from({ length: UPDATES_PER_ROUND }, (_, index) => ({
    _: 'updateFile',
    file: madeFile(WATCH_COUNT + 1 + index),
  }));
  return timeOf(() => {
    for (const update of updates) files.update(update);
  });
}

/**
 * Halfway through its download, with 4,500 of 9,000 bytes, and still active.
 */
const madeFile = (id: number) => ({
  _: 'file',
  id,
  size: 9_000,
  local: { _: 'localFile', path: '', is_downloading_active: true, downloaded_size: 4_500 },
});

/**
 * A page of history through the gate, compared with the answer itself and its transfer to the page. The
 * answer is a JSON text, as from the library.
 */
async function measureGate(): Promise<BenchResult> {
  const page = await createTestPage();
  const maker = new ObjectMaker(createRandom(1));
  const messages = Array.from({ length: MESSAGES_PER_PAGE }, () => maker.message(-100));
  const text = JSON.stringify({ _: 'messages', total_count: MESSAGES_PER_PAGE, messages });
  // Parses the text anew for each request. The gate and the baseline both use this function, so
  // the parsing weighs on both sides.
  const answer = async () => JSON.parse(text);
  page.telegram.answers.getChatHistory = answer;
  const request = {
    chat_id: -100,
    from_message_id: 0,
    offset: 0,
    limit: MESSAGES_PER_PAGE,
    only_local: false,
  };
  // Stands for the two crossings that cannot be avoided: the request goes one way and the answer
  // comes back, each encoded and decoded once.
  const bare = async () => {
    nodeValues.decode(nodeValues.encode([{ method: 'getChatHistory', params: request }]));
    nodeValues.decode(nodeValues.encode(await answer()));
  };

  const times = { bare: [] as number[], gate: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    times.bare.push(await timeOfRequest(bare));
    times.gate.push(await timeOfRequest(() => page.invoke('getChatHistory', request)));
  }
  await page.dispose();
  const baseline = median(times.bare);
  const name = `A page of ${MESSAGES_PER_PAGE} messages through the gate, against the bare answer`;
  return limited(name, median(times.gate) / baseline, 'x', 1.5, baseline);
}

/** Milliseconds for one of many requests in a row. */
async function timeOfRequest(request: () => Promise<unknown>): Promise<number> {
  // One request is too short to time well, so a hundred are timed together and divided: 50 ms in
  // total gives 0.5 ms each. They run one after another, since overlapping requests would no
  // longer show the time of one.
  const together = await timeOfTask(async () => {
    for (let count = 0; count < REQUESTS_PER_ROUND; count++) await request();
  });
  return together / REQUESTS_PER_ROUND;
}
