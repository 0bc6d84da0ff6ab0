/*
 * Measures the sync engine against a sandbox backend that runs in this process and serves one
 * workspace of 20,000 members. `run` calls the measurements in a fixed order, because `firstLoad`
 * leaves behind the engine and the filled database that the later ones work on. The first load is
 * judged against a bare transfer of the same data, while catching up, auditing and reading pages
 * have limits in milliseconds. All databases lie in one temporary folder, which is removed at the
 * end.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Backend, createBackend } from '../sandbox/backend';
import { generateWorld } from '../sandbox/world';
import { type Db, transaction } from '../src/services/sqlite';
import { openTestDatabase } from '../src/services/sqlite/testing';
import { systemClock } from '../src/shared/concurrency';
import { syncDocuments } from '../src/shared/graphql';
import type { MembershipListCursor, MembershipPageRequest } from '../src/shared/workspace-records';
import { listLocalOrgEntities, orgRootHash } from '../src/sync/integrity/hash';
import { recordTables, upsertSql } from '../src/sync/projection/tables';
import { directoryOf } from '../src/sync/reads/member-directory';
import { queryMembershipPage } from '../src/sync/reads/membership-pages';
import { createTestEngine, type TestEngine } from '../src/sync/testing';
import { type BenchResult, limited, longestPause, median, timeOf, timeOfTask } from './result';

const MEMBER_COUNT = 20_000;
const orgId = 'workspace-1';
const ROUNDS = 3;
const MISSED_CHANGES = 250; // each is an event of the new subgroup and one of the workspace
const PAGE_SIZE = 60;
/** By then the backend and the engine have finished all work caused by the changes. */
const SETTLED_MS = 500;

/** The workspaces' speed on one of 20,000 members, with the sandbox's backend in the same process. */
export async function run(): Promise<BenchResult[]> {
  // Anything printed during the measurements would add to their times.
  for (const level of ['log', 'warn'] as const) console[level] = () => {};
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-bench-'));
  const backend = await createBackend({
    world: generateWorld({ workspaceSizes: [MEMBER_COUNT], nowMs: Date.now() }),
  });
  const measure = new SyncMeasurements(backend, folder);
  try {
    // The elements are evaluated one after another, so no measurement overlaps with the next.
    const results = [
      await measure.firstLoad(),
      await measure.catchUp(),
      await measure.audit(),
      ...(await measure.memberPages()),
    ];
    // The engine is stopped while its backend still answers and its database file still exists.
    await measure.engine?.kill();
    return results;
  } finally {
    console.log = print;
    await backend.close();
    rmSync(folder, { recursive: true });
  }
}

/**
 * Taken when the module is loaded, before `run` replaces the function.
 */
const print = console.log;

class SyncMeasurements {
  /**
   * Replaced in each round of `firstLoad`; the one from the last round stays for the other
   * measurements.
   */
  engine: TestEngine | null = null;
  private databases = 0;

  constructor(
    private readonly backend: Backend,
    private readonly folder: string,
  ) {}

  /** The first sync of a workspace, compared with the same transfer and row writes without the engine. */
  async firstLoad(): Promise<BenchResult> {
    const loads: number[] = [];
    const bare: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Bare and engine loads alternate, so that a slow spell of the machine affects both medians.
      bare.push(await timeOfTask(() => this.loadBare(this.openDatabase())));
      // The engine of the previous round must not compete with the load about to be timed.
      await this.engine?.kill();
      const { engine, token } = this.startEngine();
      // Signing in happens before the clock starts; only the change to the workspace is timed.
      await engine.supervisor.setSession({ idToken: token() });
      loads.push(await timeOfTask(() => engine.supervisor.setActiveOrg(orgId)));
      // Without this check, a load that ended early without syncing would count as a quick one.
      if (!engine.states.some(({ status }) => status === 'SYNCED'))
        throw new Error('The workspace was not synced');
    }
    const baseline = median(bare);
    return limited(
      'a workspace of 20,000 members from nothing to synced, to the bare transfer and row writes',
      median(loads) / baseline,
      'x',
      1.5,
      baseline,
    );
  }

  /** The engine's own time to apply changes that it has missed, once they have arrived. */
  async catchUp(): Promise<BenchResult> {
    const { supervisor, gql } = this.running;
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // The subgroups are created while live events are being lost, so the engine has to fetch
      // them in the timed reconciliation below.
      this.backend.live.lose(Number.POSITIVE_INFINITY);
      for (let change = 0; change < MISSED_CHANGES; change++) {
        const input = { organizationId: orgId, name: `Team ${change}`, avatarType: 'initials' };
        await this.backend.act(this.userId, 'createSubgroup', { input });
      }
      this.backend.live.lose(0);
      await wait(SETTLED_MS);
      // Adds up the time spent in requests, to be taken off the total: 180 ms with 140 ms of
      // requests leaves 40 ms, within the limit of 50. This holds for requests made one after
      // another, as overlapping ones would be counted twice.
      let underWayMs = 0;
      const request = gql.request;
      gql.request = async (...args) => {
        const startMs = performance.now();
        try {
          // The `await` matters: without it, `finally` would run before the answer has arrived.
          return (await request.apply(gql, args)) as never;
        } finally {
          underWayMs += performance.now() - startMs;
        }
      };
      const totalMs = await timeOfTask(() => supervisor.reconcileOrganizationIfActive(orgId));
      // Put back in each round, or the next one would wrap the wrapper.
      gql.request = request;
      times.push(totalMs - underWayMs);
    }
    return limited('catching up on 500 events, without the time of the requests', median(times), 'ms', 50);
  }

  /** The longest time for which comparing the whole workspace blocks the event loop. */
  async audit(): Promise<BenchResult> {
    const { database } = this.running;
    const pauses: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Work left over from the changes before would otherwise show up as a pause of the audit.
      await wait(SETTLED_MS);
      const pauseMs = await longestPause(async () =>
        orgRootHash(await listLocalOrgEntities(database, orgId)),
      );
      pauses.push(pauseMs);
    }
    return limited(
      'longest pause of the event loop while 20,000 members are audited',
      median(pauses),
      'ms',
      50,
    );
  }

  async memberPages(): Promise<BenchResult[]> {
    const { db } = this.running;
    // Has to come before the directory is prepared, so that there are names to sort and search.
    this.meetEverybody(db);
    const request: MembershipPageRequest = {
      orgId,
      entityType: 'organization',
      entityId: orgId,
      currentUserId: this.userId,
      limit: PAGE_SIZE,
      cursor: null,
      filter: null,
    };
    const read = (changes: Partial<MembershipPageRequest> = {}) =>
      queryMembershipPage(db, { ...request, ...changes }, 0, () => 'complete');
    const pauseMs = await longestPause(() => directoryOf(db).prepare(request));
    // Follows the cursors to the end and keeps the last one that is not null. With 20,000 rows,
    // the first read covers 60 and nineteen more reach 19,060; the read after that finds the
    // remaining 940 and ends the loop, so `deep` points behind row 19,060.
    let deep: MembershipListCursor | null = null;
    for (let next = read().nextCursor; next; next = read({ cursor: next, limit: 1_000 }).nextCursor)
      deep = next;
    const rename = db.prepare('UPDATE td_users SET first_name = ? WHERE user_id = ?');
    // The search is in capitals while the stored names are not, so it depends on folding the case
    // of "Ø" as well. Among the numbers up to 19,999, 1,111 begin with 19, far more than one page
    // holds. In the last case `run` returns an object, which is truthy, so the read follows and
    // both are timed.
    const cases: Array<[string, () => unknown]> = [
      ['the first page', () => read()],
      ['a page near the end', () => read({ cursor: deep })],
      ['a search', () => read({ query: 'ØRSTED 19' })],
      ['the first page after somebody was renamed', () => rename.run('Anna', this.userId) && read()],
    ];
    return [
      { name: 'longest pause while 20,000 members are sorted ahead', value: pauseMs, unit: 'ms', ok: true },
      ...cases.map(([name, work]) => {
        const times = Array.from({ length: 25 }, () => timeOf(work));
        return limited(`${name} of 60 among 20,000 members`, median(times), 'ms', 10);
      }),
    ];
  }

  /**
   * Makes a measurement called before `firstLoad` fail with a clear message.
   */
  private get running(): TestEngine {
    if (!this.engine) throw new Error('Nothing was loaded');
    return this.engine;
  }

  private get userId(): string {
    return this.backend.world.description.userId;
  }

  /**
   * The counter gives each load a file of its own, so none finds rows of an earlier one.
   */
  private openDatabase(): Db {
    return openTestDatabase(join(this.folder, `${this.databases++}.sqlite`));
  }

  private startEngine() {
    const token = () => this.backend.identity.token(this.userId);
    const engine = createTestEngine({
      endpoint: this.backend.url,
      clock: systemClock,
      db: this.openDatabase(),
      telegramUserId: this.userId,
      getToken: async () => token(),
    });
    this.engine = engine;
    return { engine, token };
  }

  /** Adds everybody in the workspace to the people whom the Telegram client knows. */
  private meetEverybody(db: Db): void {
    // Somebody can have several memberships but gets one row here.
    const ids = db.prepare('SELECT DISTINCT telegramUserId FROM memberships').pluck().all();
    const insert = db.prepare(
      'INSERT INTO td_users (user_id, first_name, last_name, username, raw_json) VALUES (?, ?, ?, ?, ?)',
    );
    // A single transaction spares SQLite a commit for each person.
    transaction(db, () => {
      for (const [index, id] of ids.entries()) {
        // The long `bio` makes each stored object weigh about a kilobyte, a cost for any query
        // that reads it.
        const user = { _: 'user', id: Number(id), first_name: 'Søren', bio: 'x'.repeat(900) };
        // The factor scatters the first names: among 20,000 people, indexes 0, 1, 2 and 3 get 0,
        // 7,919, 15,838 and 3,757. It shares no divisor with 20,000, so no number repeats, and the
        // sorted order is far from the order of insertion.
        insert.run(
          id,
          `Søren ${(index * 7_919) % ids.length}`,
          `Ørsted ${index}`,
          `user${index}`,
          JSON.stringify(user),
        );
      }
    });
  }

  /** The same requests and the same rows, with nothing in between. */
  private async loadBare(db: Db): Promise<void> {
    const token = this.backend.identity.token(this.userId);
    const ask = async (query: string, variables: object) => {
      const response = await fetch(this.backend.url, {
        method: 'POST',
        headers: { 'content-type': 'application/json', authorization: token },
        body: JSON.stringify({ query, variables }),
      });
      return ((await response.json()) as { data: Record<string, never> }).data;
    };
    const write = (kind: 'subgroup' | 'group_chat' | 'membership', items: object[]) =>
      transaction(db, () => {
        const { name, columns } = recordTables[kind];
        // A row that already exists is replaced only by one with a higher `rev`.
        const insert = db.prepare(upsertSql(recordTables[kind], `excluded.rev > ${name}.rev`));
        // Values are bound in the order of `columns`, with null for a missing field, and the
        // statement takes one more value after them.
        for (const item of items)
          insert.run(...columns.map((column) => Reflect.get(item, column) ?? null), 0);
      });
    // Must come first: the pages need its snapshot id, and the last request needs its cursor.
    const started = (await ask(syncDocuments.snapshotStart, { orgId })).snapshotStart as unknown as {
      snapshotId: string;
      baselineCursor: string;
    };
    const snapshot = { orgId, snapshotId: started.snapshotId };
    const pages = async (kind: 'group_chat' | 'membership', query: string) => {
      // The first page is asked for with a null token, and a null token in the answer ends the
      // loop. Each page needs the token of the one before, so at 500 items a page, 20,000
      // memberships take at least 40 requests in a row.
      let nextToken: unknown = null;
      do {
        // The answer has a single field, named after the query, so its value is taken without
        // knowing the name.
        const [page] = Object.values(await ask(query, { ...snapshot, nextToken, limit: 500 })) as Array<{
          items: object[];
          pageInfo: { nextToken: unknown };
        }>;
        write(kind, page?.items ?? []);
        nextToken = page?.pageInfo.nextToken ?? null;
      } while (nextToken !== null);
    };
    // The lists are independent of each other and are loaded at the same time; only the pages
    // within one list are sequential.
    await Promise.all([
      ask(syncDocuments.organizationQuickLinks, { orgId }),
      ask(syncDocuments.snapshotSubgroups, snapshot).then((data) =>
        write('subgroup', data.snapshotSubgroups as unknown as object[]),
      ),
      pages('group_chat', syncDocuments.snapshotChats),
      pages('membership', syncDocuments.snapshotMemberships),
    ]);
    await ask(syncDocuments.syncOrganization, { orgId, cursor: started.baselineCursor, limit: 200 });
    db.close();
  }
}
