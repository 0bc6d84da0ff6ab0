/*
 * Times the first start of the account runtime against a scripted Telegram that announces 5,000
 * chats. `run` joins a database in a temporary folder, a primer and the runtime, signs in, and
 * then polls until the main list is reconciled and a full first page has been read. The scripted
 * side sends its chats as updates while it answers `loadChats` and adds up the time of those
 * answers, which becomes the baseline of the load. An event loop monitor covers the same span.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import { createRandom } from '../sandbox/world/random';
import { openTestDatabase } from '../src/services/sqlite/testing';
import { systemClock } from '../src/shared/concurrency';
import { createTdChangeBus } from '../src/telegram/mirror';
import { createChatListQueries } from '../src/telegram/reads';
import { TdListPrimer } from '../src/telegram/runtime';
import { createTestRuntime, ScriptedTelegram, telegramError } from '../src/telegram/runtime/testing';
import { chatIdOf, ObjectMaker } from './made-account';
import { type BenchResult, limited } from './result';

const CHAT_COUNT = 5_000;
const FIRST_PAGE_SIZE = 50;
/** How long Telegram takes for a batch on a good connection, in milliseconds. */
const BATCH_ANSWER_MS = 200;

/** The first start of an account with many chats, from signing in to complete and reconciled lists. */
export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  const db = openTestDatabase(join(folder, 'bench.db'));

  const telegram = new BusyTelegram();
  const tdListPrimer = new TdListPrimer({ track: (task) => task });
  let firstPageAt = 0;
  // Queries again on later changes too, as `||=` only keeps the first time; those reads are part
  // of the load time.
  const readFirstPage = () => {
    const { items } = createChatListQueries(db).listChats({ listKey: 'main', limit: FIRST_PAGE_SIZE });
    if (items.length === FIRST_PAGE_SIZE) firstPageAt ||= performance.now();
  };
  const test = await createTestRuntime({
    port: telegram,
    clock: systemClock,
    getDb: () => db,
    tdChangeBus: createTdChangeBus(readFirstPage), // as the page does when it is notified of changes
    tdListPrimer,
  });

  const stalls = monitorEventLoopDelay({ resolution: 1 });
  stalls.enable();
  const startedAt = performance.now();
  test.runtime.ensureClient();
  telegram.signIn();
  test.activate();
  test.runtime.startAccountProjection();
  // Neither condition implies the other. The sleep leaves the event loop to the runtime and can
  // add some 5 ms to the load time.
  while (!tdListPrimer.isReconciled('main') || firstPageAt === 0) await wait(5);
  const finishedAt = performance.now();
  stalls.disable();

  const stored = db.prepare("SELECT count(*) FROM td_chat_positions WHERE list_kind = 'main'").pluck().get();
  // The runtime is disposed of first because it uses the database, which in turn is closed before
  // its folder is removed.
  await test.dispose();
  db.close();
  rmSync(folder, { recursive: true });
  // Without this count, a load that dropped chats would pass as a fast one.
  if (stored !== CHAT_COUNT) throw new Error(`${stored} of ${CHAT_COUNT} chats were stored`);
  const loadMs = finishedAt - startedAt;
  // With 10 s spent on answers, for example, a load of up to 15 s is accepted.
  const { answeringMs, firstAnswerAt } = telegram;
  return [
    limited(
      'First start: first page of chats after the first list answer',
      firstPageAt - firstAnswerAt,
      'ms',
      300,
    ),
    limited(
      `First start: ${CHAT_COUNT} chats loaded and reconciled, against Telegram's own time`,
      loadMs / answeringMs,
      'x',
      1.5,
      answeringMs,
    ),
    limited('First start: longest stall of the main process', stalls.max / 1e6, 'ms', 100),
  ];
}

/** Announces its chats like Telegram: each with its group and its last message, in separate updates. */
class BusyTelegram extends ScriptedTelegram {
  firstAnswerAt = 0;
  /** How long the account had to wait for batches. */
  answeringMs = 0;
  private announced = 0;

  constructor() {
    super();
    const maker = new ObjectMaker(createRandom(1));
    const list = { _: 'chatListMain' };
    this.answers.loadChats = async ({ chat_list, limit }) => {
      const isMain = (chat_list as { _: string })._ === list._;
      // TDLib reports with a 404 that a list has nothing more to load. Lists other than the main
      // one end at once.
      if (!isMain || this.announced >= CHAT_COUNT) throw telegramError(404, 'Not Found');
      const begin = performance.now();
      await wait(BATCH_ANSWER_MS);
      const end = Math.min(this.announced + Number(limit), CHAT_COUNT);
      while (this.announced < end) {
        this.announced += 1;
        const chat = maker.chat(this.announced);
        const { id: chat_id, last_message } = chat;
        const positions = [maker.position(list)];
        this.emit({ _: 'updateUser', user: maker.user(this.announced) });
        this.emit({ _: 'updateNewChat', chat: { ...chat, last_message: undefined } });
        this.emit({ _: 'updateChatLastMessage', chat_id, last_message, positions });
        // A turn of the event loop after each chat keeps a batch from becoming one long block,
        // which the stall monitor would count.
        await nextTurn();
      }
      // Set when the whole first batch has been announced, not at its first chat.
      this.firstAnswerAt ||= performance.now();
      this.answeringMs += performance.now() - begin;
    };
    this.answers.getChats = ({ chat_list }) => ({
      _: 'chats',
      chat_ids:
        (chat_list as { _: string })._ === list._
          ? Array.from({ length: CHAT_COUNT }, (_, index) => chatIdOf(index + 1))
          : [],
    });
  }
}
