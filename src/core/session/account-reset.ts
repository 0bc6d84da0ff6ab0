/*
 * Resets a profile in two phases, with the page in between. `account:reset` stops the account's
 * work, empties the local data, resets the Telegram session and marks that the page has yet to
 * clear what it keeps; `account:completeReset` then quits or relaunches. `completedIntent` links
 * the two phases within one run, while markers in the database record unfinished steps. A reset
 * after a deletion goes through DeletedAccountCleanup, which calls back into `reset` and schedules
 * retries after failures.
 */
import type { ShellApp } from '../../platform/shell';
import type { Db } from '../../services/sqlite';
import { type AccountResetResult, type ResetIntent, resetIntents } from '../../shared/account-records';
import type { Clock } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import { deviceStorageKeys } from '../../shared/web-storage';
import type { AccountContext } from '../account';
import type { Broadcasts, ChannelRegistry } from '../ipc';
import { alreadyCleanedUp, DeletedAccountCleanup } from './deleted-account-cleanup';
import type { TelegramSession } from './partners';
import {
  clearDeletionCleanupMarker,
  clearResetPending,
  consumeRendererResetPending,
  isDeletionCleanupPending,
  markRendererResetPending,
  writeResetPending,
} from './reset-markers';

/** The answer must reach the page before the program ends. */
const QUIT_DELAY_MS = 25;

type FailureCode = Extract<AccountResetResult, { ok: false }>['code'];

/**
 * `localPurgeCompleted` tells how far the attempt came: false when it failed before the local data
 * was emptied, true when it failed after.
 */
function failed(code: FailureCode, localPurgeCompleted: boolean, error: unknown): AccountResetResult {
  const message = errorMessage(error);
  return { ok: false, code, retryable: true, localPurgeCompleted, nativeClosed: false, message };
}

/**
 * Sorts by the text of the error: `Close timed out` gives TDLIB_CLOSE_TIMEOUT, a text without such
 * words TDLIB_DESTROY_FAILED.
 */
function tdlibResetErrorCode(error: unknown): FailureCode {
  const text = errorMessage(error).toLowerCase();
  return /timed out|timeout/.test(text) ? 'TDLIB_CLOSE_TIMEOUT' : 'TDLIB_DESTROY_FAILED';
}

export interface AccountResetOptions {
  account: AccountContext;
  broadcasts: Broadcasts;
  db: () => Db;
  /**
   * With null, `reset` throws TDLIB_RUNTIME_UNAVAILABLE before it writes a marker.
   */
  telegram: TelegramSession | null;
  /** Empties the account's tables, picture caches and pasted media. */
  purgeLocalAccount: () => unknown;
  /** Stops every attempt to open a session. */
  onBegin: () => void;
  quitTriggers: { mark(type: 'explicit-sign-out'): void };
  app: Pick<ShellApp, 'quit' | 'relaunch' | 'eraseTracesAtQuit'>;
  clock: Clock;
}

/** Clears a profile: on signing out, on resetting Telegram, and after the account was deleted. */
export class AccountReset {
  /** The intent of the last successful reset of this run. */
  private completedIntent: ResetIntent | null = null;
  readonly deletedAccount: DeletedAccountCleanup;

  constructor(private readonly options: AccountResetOptions) {
    this.deletedAccount = new DeletedAccountCleanup({
      ...options,
      // Must be the plain `reset`: `resetDeletedAccount` would join the clean-up that is running
      // this very callback and wait for itself.
      reset: () => this.reset('confirmed-account-deletion'),
    });
  }

  /**
   * Serves the channels and resumes an unfinished clean-up; the returned function ends the clean-up's
   * retries.
   */
  register(registry: ChannelRegistry): () => void {
    registry.registerIpcHandler('account:reset', (_event, request) => {
      const intent = (request as { intent?: unknown } | undefined)?.intent;
      // A deletion takes the clean-up's single flight, so the page's request joins a run in
      // progress. Other values go straight to `reset`, which checks them.
      return intent === 'confirmed-account-deletion' ? this.resetDeletedAccount() : this.reset(intent);
    });
    registry.registerIpcHandler('account:completeReset', () => this.complete());
    registry.registerIpcHandler('auth:consumeCompletedAccountReset', (_event, request) =>
      this.consume((request as { acknowledge?: unknown } | undefined)?.acknowledge === true),
    );
    registry.registerIpcHandler('auth:finalizeDeletedAccount', () => this.resetDeletedAccount());
    return this.deletedAccount.install();
  }

  private async reset(intent: unknown): Promise<AccountResetResult> {
    const { account, broadcasts, telegram } = this.options;
    const db = this.options.db();
    if (!isResetIntent(intent)) throw new Error('EXPLICIT_LOGOUT_INTENT_REQUIRED');
    // Marker and intent must agree both ways: without the marker no deletion reset may run, and
    // with it no ordinary one.
    const deletion = isDeletionCleanupPending(db);
    if (intent === 'confirmed-account-deletion' && !deletion)
      throw new Error('CONFIRMED_ACCOUNT_DELETION_REQUIRED');
    if (intent !== 'confirmed-account-deletion' && deletion)
      throw new Error('ACCOUNT_DELETION_CLEANUP_PENDING');
    // Asked before anything is written: a reset refused because the program closes must not wipe the next start.
    if (account.accountLifecycle.getState().state === 'shutting-down') {
      throw new Error('ACCOUNT_RESET_UNAVAILABLE_DURING_SHUTDOWN');
    }
    // From here an earlier success no longer counts, so `complete` refuses if this attempt fails.
    this.completedIntent = null;
    // Overtakes sessions being opened before the work is drained, or one could still open while
    // the profile is emptied.
    this.options.onBegin();
    if (!telegram) throw new Error('TDLIB_RUNTIME_UNAVAILABLE');
    try {
      // Written before any data is removed, so an interrupted reset leaves its intent on disk.
      writeResetPending(db, intent);
    } catch (error) {
      return failed('LOCAL_PURGE_FAILED', false, error);
    }
    // At once, since the window may be closed, or the power cut, before the page has removed what it keeps.
    this.options.app.eraseTracesAtQuit({ keepOnly: Object.values(deviceStorageKeys) });
    account.accountLifecycle.beginReset();
    // Account work stops before its tables are emptied, since a running task could fill them
    // again.
    await account.taskDrain.stopAndDrain();
    const result = await this.emptyProfile(telegram);
    broadcasts.broadcastAccountLifecycle(account.accountLifecycle.getState());
    // On failure the pending marker stays in place and `completedIntent` remains null.
    if (!result.ok) return result;
    try {
      // One transaction swaps the markers: an interruption leaves either the reset pending or the
      // page's share pending, not neither.
      db.transaction(() => {
        markRendererResetPending(db);
        clearResetPending(db);
      })();
    } catch (error) {
      return failed('LOCAL_PURGE_FAILED', true, error);
    }
    this.completedIntent = intent;
    return result;
  }

  /** The account's data first, then Telegram's session; every failure is returned, none is thrown. */
  private async emptyProfile(telegram: TelegramSession): Promise<AccountResetResult> {
    try {
      await this.options.purgeLocalAccount();
    } catch (error) {
      return failed('LOCAL_PURGE_FAILED', false, error);
    }
    try {
      // Reached only after the purge succeeded. `localPurgeCompleted` stands after the spread, so
      // it wins over a field of that name in Telegram's answer.
      return { ok: true, ...(await telegram.resetAccount()), localPurgeCompleted: true };
    } catch (error) {
      return failed(tdlibResetErrorCode(error), true, error);
    }
  }

  private complete(): { ok: true; action: 'relaunch' | 'quit' } {
    const { app, clock, quitTriggers } = this.options;
    const intent = this.completedIntent;
    if (!intent) throw new Error('COMPLETED_ACCOUNT_RESET_REQUIRED');
    // After a deletion, the page must first acknowledge its own clearing through `consume`, which
    // removes this marker.
    if (intent === 'confirmed-account-deletion' && isDeletionCleanupPending(this.options.db())) {
      throw new Error('RENDERER_CLEANUP_PENDING');
    }
    // One success permits one completion; a second call throws.
    this.completedIntent = null;
    // Only `confirmed-telegram-reset` starts the program again; signing out and deletion end it.
    const action = intent === 'confirmed-telegram-reset' ? 'relaunch' : 'quit';
    quitTriggers.mark('explicit-sign-out');
    clock.after(QUIT_DELAY_MS, () => {
      if (action === 'relaunch') app.relaunch();
      app.quit();
    });
    return { ok: true, action };
  }

  private consume(acknowledge: boolean): { resetCompleted: boolean; deletionPending: boolean } {
    const db = this.options.db();
    return db.transaction(() => {
      // Read before the marker is cleared below, so the acknowledging call itself still reports
      // the deletion as pending.
      const deletionPending = isDeletionCleanupPending(db);
      const resetCompleted = consumeRendererResetPending(db, acknowledge);
      if (resetCompleted && acknowledge) {
        clearDeletionCleanupMarker(db);
        this.options.app.eraseTracesAtQuit();
      }
      return { resetCompleted, deletionPending };
    })();
  }

  private async resetDeletedAccount(): Promise<AccountResetResult> {
    // Once the page has acknowledged, the marker is gone and `run` would throw; a repeated request
    // is answered from memory instead.
    const done =
      this.completedIntent === 'confirmed-account-deletion' && !isDeletionCleanupPending(this.options.db());
    if (done) return alreadyCleanedUp;
    const result = await this.deletedAccount.run();
    // Also needed when `run` succeeds without calling `reset`, because the clean-up was already
    // recorded as complete: `completedIntent` may then still be null.
    if (result.ok) this.completedIntent = 'confirmed-account-deletion';
    return result;
  }
}

const isResetIntent = (value: unknown): value is ResetIntent =>
  resetIntents.some((intent) => intent === value);
