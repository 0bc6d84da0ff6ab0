/*
 * Measures how much time the mirror's own code adds to the SQL that it runs, for flushing updates
 * and for listing chats. The work runs once while its statements are recorded, then again under
 * the clock, and finally the recorded statements are replayed alone as the baseline. One filled
 * database serves all the measurements, and the flushes change it before the lists are read. The
 * pauses of the event loop and the first page of a workspace's view are reported in plain
 * milliseconds.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import type { Statement } from 'better-sqlite3';
import { createRandom } from '../sandbox/world/random';
import { type Db, transaction } from '../src/services/sqlite';
import { openTestDatabase } from '../src/services/sqlite/testing';
import type { ChatListCursor, ChatListRequest } from '../src/shared/telegram-records';
import { createProjectionGateway } from '../src/telegram/mirror';
import { createChatListQueries } from '../src/telegram/reads';
import { fillAccount, madeUpdates, viewerId, workspaceId } from './made-account';
import { type BenchResult, limited, median, timeOf } from './result';

const UPDATES_PER_FLUSH = 5_000;
const FLUSH_ROUNDS = 9;
/** Longer than the gateway's delay and the flush together, in milliseconds. */
const FLUSH_SETTLED_MS = 500;
const PAGES_PER_LIST = 60;

/** The mirror's speed on an account of 20,000 chats and 50,000 people. */
export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  const db = openTestDatabase(join(folder, 'mirror.sqlite'));
  try {
    fillAccount(db);
    return [...(await measureFlush(db)), ...measureChatLists(db), ...measureWorkspaceView(db)];
  } finally {
    db.close();
    rmSync(folder, { recursive: true });
  }
}

/** A flush through the gateway, compared with the same row writes without it. */
async function measureFlush(db: Db): Promise<BenchResult[]> {
  const gateway = createProjectionGateway({ client: { onUpdate: () => () => {} }, db });
  const random = createRandom(2);
  const flushes: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < FLUSH_ROUNDS; round++) {
    const updates = madeUpdates(random, UPDATES_PER_FLUSH);
    const ingestAll = () => {
      for (const update of updates) gateway.ingest(update);
    };
    // The same updates go in twice: the first flush is only recorded, so the timed one runs
    // without the recorder, and both timed runs follow a flush that has applied these updates.
    // Nothing here awaits, so the gateway's timer can't fire in between.
    ingestAll();
    const writes = recordCalls(db, 'run', () => gateway.flushNow());
    ingestAll();
    flushes.push(timeOf(() => gateway.flushNow()));
    bare.push(timeOf(() => transaction(db, () => repeat(writes, 'run'))));
  }

  const pauses: number[] = [];
  for (let round = 0; round < FLUSH_ROUNDS; round++) {
    for (const update of madeUpdates(random, UPDATES_PER_FLUSH)) gateway.ingest(update);
    // Watching starts after the updates are taken in, so the pause is that of the gateway's own
    // delayed flush. A new monitor each round keeps the maximum to that round.
    const delay = monitorEventLoopDelay({ resolution: 1 });
    delay.enable();
    await wait(FLUSH_SETTLED_MS);
    delay.disable();
    // The monitor counts in nanoseconds: 42,000,000 becomes 42 ms.
    pauses.push(delay.max / 1e6);
  }
  gateway.stop();
  return [
    multiple('a flush of 5,000 updates, to its bare row writes', flushes, bare, 3),
    limited('longest pause of the event loop while 5,000 updates are flushed', median(pauses), 'ms', 100),
  ];
}

/** All pages of a list, compared with the bare statements that read them. */
function measureChatLists(db: Db): BenchResult[] {
  const lists: [string, ChatListRequest][] = [
    ['the main list', { listKey: 'main' }],
    ['a folder', { listKey: 'folder:7' }],
    ['unread chats', { listKey: 'main', filters: { category: 'unread' } }],
    ['groups', { listKey: 'main', filters: { category: 'group_chats' } }],
    ['bots', { listKey: 'main', filters: { category: 'bots' } }],
  ];
  const queries = createChatListQueries(db, viewerId);
  return lists.map(([name, request]) => {
    const pages: number[] = [];
    const bare: number[] = [];
    let cursor: ChatListCursor | null = null;
    // A list that ends before 60 pages gives a null cursor, and the next turn starts again from
    // its first page.
    for (let page = 0; page < PAGES_PER_LIST; page++) {
      const read = () => queries.listChats({ ...request, cursor });
      // Kept apart from the cursor, which must not move until the recorded, the timed and the
      // replayed read have all covered the same page.
      let next: ChatListCursor | null = null;
      const reads = recordCalls(db, 'all', () => {
        next = read().nextCursor;
      });
      pages.push(timeOf(read));
      bare.push(timeOf(() => repeat(reads, 'all')));
      cursor = next;
    }
    return multiple(`50 rows of ${name}, to the bare statement`, pages, bare, 2);
  });
}

/** The view of a workspace with 2,000 chats and 10,000 members, from its first page to its last. */
function measureWorkspaceView(db: Db): BenchResult[] {
  const queries = createChatListQueries(db, viewerId);
  const read = (cursor: ChatListCursor | null) =>
    queries.listChats({ listKey: 'main', filters: { workspaceId }, cursor });
  const first: number[] = [];
  const deep: number[] = [];
  let cursor = read(null).nextCursor;
  while (cursor) {
    // A constant copy, because the timed callback below reads from this place and also moves the
    // cursor on. The loop ends when a page has no next cursor.
    const place: ChatListCursor = cursor;
    first.push(timeOf(() => read(null)));
    deep.push(timeOf(() => (cursor = read(place).nextCursor)));
  }
  return [
    limited("the first page of a workspace's view", median(first), 'ms', 30),
    multiple("the later pages of a workspace's view, to the first", deep, first, 1),
  ];
}

interface Call {
  statement: Statement;
  parameters: unknown[];
}

/** Records the statements that the work runs on tables, with their parameters. */
function recordCalls(db: Db, method: 'run' | 'all', work: () => void): Call[] {
  const calls: Call[] = [];
  // Statements share one prototype, so replacing its method also catches those that were prepared
  // long before.
  const prototype = Object.getPrototypeOf(db.prepare('SELECT 1')) as Record<typeof method, unknown>;
  const original = prototype[method] as (...parameters: unknown[]) => unknown;
  prototype[method] = function (this: Statement, ...parameters: unknown[]) {
    // Leaves out statements such as BEGIN and COMMIT; the replay of a flush opens its own
    // transaction.
    if (/^\s*(SELECT|WITH|INSERT|UPDATE|DELETE)/.test(this.source))
      calls.push({ statement: this, parameters });
    return original.apply(this, parameters);
  };
  // The work must be synchronous: the method is put back as soon as it returns or throws, and
  // later statements go unrecorded.
  try {
    work();
  } finally {
    prototype[method] = original;
  }
  return calls;
}

function repeat(calls: readonly Call[], method: 'run' | 'all'): void {
  for (const { statement, parameters } of calls) statement[method](...parameters);
}

/** The time of the work as a multiple of its baseline. */
function multiple(name: string, times: number[], baselines: number[], limit: number): BenchResult {
  // Medians of 12 ms and 4 ms give 3 x.
  const baseline = median(baselines);
  return limited(name, median(times) / baseline, 'x', limit, baseline);
}
