import type { Db } from '../../services/sqlite';
import type { AccountResetResult } from '../../shared/account-records';
import { type Clock, SingleFlight } from '../../shared/concurrency';
import {
  isDeletionCleanupPending,
  isDeletionNativeComplete,
  markDeletionCleanupNativeComplete,
  markDeletionCleanupPending,
} from './reset-markers';

const RETRY_MS = 1_000;

export const alreadyCleanedUp: AccountResetResult = {
  ok: true,
  telegramReset: 'locally_destroyed',
  nativeClosed: true,
  localPurgeCompleted: true,
};

/** Empties the profile of an account that the backend has deleted, again and again until that has worked. */
export class DeletedAccountCleanup {
  private isInstalled = false;
  private readonly flight = new SingleFlight<'cleanup', AccountResetResult>();
  private cancelRetry: () => void = () => {};

  constructor(
    private readonly options: { db: () => Db; clock: Clock; reset: () => Promise<AccountResetResult> },
  ) {}

  /** Resumes what an earlier run has left unfinished. Returns a function that ends the retries. */
  install(): () => void {
    this.isInstalled = true;
    const db = this.options.db();
    if (isDeletionCleanupPending(db) && !isDeletionNativeComplete(db)) this.runInBackground();
    return () => {
      this.isInstalled = false;
      this.cancelRetry();
    };
  }

  /** The backend has accepted the deletion. */
  begin(): void {
    markDeletionCleanupPending(this.options.db());
    this.runInBackground();
  }

  /** Cleans up now, or joins the run in progress. */
  run(): Promise<AccountResetResult> {
    return this.flight.run('cleanup', () => this.runOnce());
  }

  private runInBackground(): void {
    this.cancelRetry();
    // A failure has scheduled the next run already; the page gets to know of it when it asks.
    void Promise.resolve()
      .then(() => this.run())
      .catch(() => {});
  }

  private async runOnce(): Promise<AccountResetResult> {
    this.cancelRetry();
    const db = this.options.db();
    if (!isDeletionCleanupPending(db)) throw new Error('CONFIRMED_ACCOUNT_DELETION_REQUIRED');
    if (isDeletionNativeComplete(db)) return alreadyCleanedUp;
    if (!this.isInstalled) throw new Error('ACCOUNT_FINALIZER_UNAVAILABLE');
    let isDone = false;
    try {
      const result = await this.options.reset();
      isDone = result.ok;
      if (isDone) markDeletionCleanupNativeComplete(db);
      return result;
    } finally {
      if (!isDone && this.isInstalled) {
        this.cancelRetry = this.options.clock.after(RETRY_MS, () => this.runInBackground());
      }
    }
  }
}
