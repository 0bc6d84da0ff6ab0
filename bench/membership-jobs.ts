/*
 * Measures what planning a large membership job costs, and whether reads stay quick once its
 * tables are large. Two database files in a temporary folder get a job runner each. Planning is
 * timed on the first, against a plain copy of the same task rows. Then the first receives a large
 * job and the second a small one, and the same reads are timed on both.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createAccountContext } from '../src/core/account';
import { BulkMembershipJobRunner } from '../src/operations';
import { nextTask } from '../src/operations/jobs/queue';
import { type Db, durably, transaction } from '../src/services/sqlite';
import { openTestDatabase } from '../src/services/sqlite/testing';
import { systemClock } from '../src/shared/concurrency';
import type { BulkMembershipJobInput } from '../src/shared/membership-jobs';
import type { TelegramClient } from '../src/telegram/port';
import { type BenchResult, limited, median, timeOf, timeOfTask } from './result';

const ACCOUNT_ID = '1';
const ROUNDS = 9;
/**
 * A single read may be too short for the clock, so 500 are timed together and the sum is divided
 * by 500.
 */
const READS_PER_ROUND = 500;
/** The number of tasks in the small job, so that both pages have the same size. */
const PAGE_SIZE = 10;

/**
 * 2,000 people times 100 chats makes the 200,000 assignments named in the results; the small job
 * has 20 times 10, or 200.
 */
const large = additionOf(2_000, 100);
const small = additionOf(20, 10);

/** Membership jobs at their largest: 2,000 people into 100 chats. */
export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  const [one, other] = ['one', 'other'].map((name) => openQueue(join(folder, `${name}.sqlite`))) as [
    Queue,
    Queue,
  ];
  try {
    // Planning goes first because it copies and empties whole tables: a job already left in the
    // first database would be counted among its rows.
    return [...(await measurePlanning(one)), ...(await measureReads(one, other))];
  } finally {
    one.db.close();
    other.db.close();
    rmSync(folder, { recursive: true });
  }
}

function additionOf(people: number, chats: number): BulkMembershipJobInput {
  return {
    organizationId: 'workspace-1',
    subgroupId: '',
    action: 'add',
    userIds: Array.from({ length: people }, (_, index) => String(500_000_000 + index * 37)),
    chatIds: Array.from({ length: chats }, (_, index) => String(-1_001_500_000_000 - index)),
  };
}

interface Queue {
  db: Db;
  jobs: BulkMembershipJobRunner;
}

/** A runner that is never started, so that its jobs stay as planned. */
function openQueue(path: string): Queue {
  const db = openTestDatabase(path);
  const account = createAccountContext();
  account.accountLifecycle.establish(db, 'subject', ACCOUNT_ID);
  const client = { invoke: async () => ({ _: 'user', id: ACCOUNT_ID }) } as unknown as TelegramClient;
  const jobs = new BulkMembershipJobRunner({
    runtime: { getClient: () => client },
    findUnseen: () => [],
    broadcasts: { sendToAll() {} },
    getDb: () => db,
    clock: systemClock,
    account,
  });
  return { db, jobs };
}

/** Planning is one transaction, so its whole time is also the pause of the event loop. */
async function measurePlanning({ db, jobs }: Queue): Promise<BenchResult[]> {
  const planned: number[] = [];
  const bare: number[] = [];
  // Truncating the write-ahead log after the delete lets the next timed write start without the
  // log of the deleted rows.
  const empty = (table: string) => {
    db.exec(`DELETE FROM ${table}`);
    db.pragma('wal_checkpoint(TRUNCATE)');
  };
  for (let round = 0; round < ROUNDS; round++) {
    planned.push(await timeOfTask(() => jobs.create(large)));
    const columns =
      'task_id, job_id, chat_id, chunk_index, execution_mode, user_ids_json, logical_count, status';
    const rows = db.prepare(`SELECT ${columns} FROM td_bulk_membership_tasks ORDER BY rowid`).raw().all();
    const insert = db.prepare(
      `INSERT INTO td_bulk_membership_tasks (${columns}) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    );
    const writeRows = () => {
      for (const row of rows) insert.run(row);
    };
    // The tasks go before the copy, but their job stays until the copy is timed, since the rows
    // written back still name it.
    empty('td_bulk_membership_tasks');
    // All inserts share one transaction, as in planning, so the bare time doesn't hold a commit
    // for each row.
    bare.push(timeOf(() => durably(db, () => transaction(db, writeRows))));
    empty('td_bulk_membership_jobs');
  }
  return [
    limited(
      'planning 2,000 people into 100 chats, beside its rows alone',
      median(planned) / median(bare),
      'x',
      2,
      median(bare),
    ),
    limited('the pause of the event loop meanwhile', median(planned), 'ms', 100),
  ];
}

async function measureReads(many: Queue, few: Queue): Promise<BenchResult[]> {
  const jobIds = new Map([
    [many, (await many.jobs.create(large)).jobId],
    [few, (await few.jobs.create(small)).jobId],
  ]);
  function compare(name: string, read: (queue: Queue) => unknown): BenchResult {
    const time = (queue: Queue) =>
      timeOf(() => {
        for (let count = 0; count < READS_PER_ROUND; count++) read(queue);
      }) / READS_PER_ROUND;
    // Each round times both queues in turn, so a slow spell of the machine weighs on both sides of
    // the ratio.
    const rounds = Array.from({ length: ROUNDS }, () => ({ many: time(many), few: time(few) }));
    const baseline = median(rounds.map((round) => round.few));
    const ratio = median(rounds.map((round) => round.many)) / baseline;
    return limited(`${name} among 200,000 assignments, beside 200`, ratio, 'x', 2, baseline);
  }
  // The first two chats that additionOf gives to either job, so both databases hold tasks for busy
  // chats.
  const busyChatIds = ['-1001500000000', '-1001500000001'];
  return [
    compare('choosing the next task', ({ db }) => nextTask(db, ACCOUNT_ID, busyChatIds, Date.now())),
    compare('a page of a report', (queue) => queue.jobs.report(jobIds.get(queue) ?? '', 0, PAGE_SIZE)),
  ];
}
