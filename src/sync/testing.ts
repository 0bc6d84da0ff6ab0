import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createAccountContext } from '../core/account';
import { Broadcasts } from '../core/ipc';
import type { Db } from '../services/sqlite';
import { openTestDatabase } from '../services/sqlite/testing';
import type { Clock } from '../shared/concurrency';
import type { DbChangedEvent, SyncStateEvent } from '../shared/events';
import { createSyncEngine, type SyncEngineOptions } from './engine';

/** Shorter waits are pauses; the engine's time-outs and its steady paces are at least this long. */
const MIN_TIMEOUT_MS = 10_000;

interface Timer {
  atMs: number;
  isPause: boolean;
  callback: () => void;
}

/**
 * Time for an engine on real sockets: it advances only on demand, so that nothing times out on a slow
 * machine.
 */
export class TestClock implements Clock {
  private timeMs = Date.UTC(2026, 2, 1, 12);
  private readonly timers = new Set<Timer>();

  now(): number {
    return this.timeMs;
  }

  after(ms: number, callback: () => void): () => void {
    const timer = { atMs: this.timeMs + ms, isPause: ms < MIN_TIMEOUT_MS, callback };
    this.timers.add(timer);
    return () => this.timers.delete(timer);
  }

  /** Moves on at one go, and runs the timers that are due by then. */
  advance(ms: number): void {
    this.timeMs += ms;
    for (const timer of this.inOrder()) {
      if (timer.atMs <= this.timeMs && this.timers.delete(timer)) timer.callback();
    }
  }

  /** Moves on to the end of the next pause, if anybody makes one. */
  skipPause(): void {
    const pause = this.inOrder().find(({ isPause }) => isPause);
    if (pause) this.advance(pause.atMs - this.timeMs);
  }

  private inOrder(): Timer[] {
    return [...this.timers].sort((a, b) => a.atMs - b.atMs);
  }
}

export interface TestEngineOptions extends Partial<SyncEngineOptions> {
  /** The backend's GraphQL endpoint. */
  endpoint: string;
  clock: Clock;
  /** The database of an earlier engine plays a restart. */
  db?: Db;
  telegramUserId: string;
  /** A new identity token, or null. */
  getToken(): Promise<string | null>;
}

/** The sync engine with an active account and a real database, but without a window. */
export function createTestEngine({
  db = openTestDatabase(),
  telegramUserId,
  getToken,
  ...options
}: TestEngineOptions) {
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-sync-'));
  const account = createAccountContext(options.clock);
  account.taskDrain.start();
  account.accountLifecycle.establish(db, `subject-${telegramUserId}`, telegramUserId);
  const broadcasts = new Broadcasts({ all: () => [], focused: () => null, create: () => Promise.reject() });
  const states: SyncStateEvent[] = [];
  const changes: DbChangedEvent[] = [];
  const allowedFiles = new Set<string>();
  broadcasts.onSyncState((event) => states.push(event));
  broadcasts.onDbChanged((event) => changes.push(event));
  const restarts: string[] = [];
  const engine = createSyncEngine({
    getDb: () => db,
    account,
    broadcasts,
    files: { avatarCacheDir: join(folder, 'avatar-cache'), allowFile: (path) => allowedFiles.add(path) },
    restartHost: {
      requestDatabaseRebuild: (reason) => restarts.push(reason),
      markQuitTrigger() {},
      writeCleanExitMarker() {},
      relaunch() {},
      exit() {},
    },
    ...options,
  });
  engine.gql.setTokenProvider(getToken);
  engine.supervisor.setTokenProviderReady(true);
  return {
    ...engine,
    db,
    account,
    broadcasts,
    folder,
    /** The sync states and table changes announced so far. */
    states,
    changes,
    allowedFiles,
    /** The reasons for which the program wanted to restart with a new database. */
    restarts,
    /** Ends the engine as a power cut would: nothing that it does from now on reaches the database. */
    async kill() {
      account.accountLifecycle.beginShutdown();
      await engine.supervisor.clearSession();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

export type TestEngine = ReturnType<typeof createTestEngine>;
