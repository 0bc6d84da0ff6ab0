import type { ShellApp } from '../../platform/shell';
import type { Db } from '../../services/sqlite';
import {
  type AccountResetResult,
  type ResetIntent,
  resetIntents,
  type TelegramResetResult,
} from '../../shared/account-records';
import type { Clock } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import type { AccountContext } from '../account';
import type { Broadcasts, ChannelRegistry } from '../ipc';
import type { TelegramSession } from './partners';
import {
  clearDeletionCleanupMarker,
  clearResetPending,
  consumeRendererResetPending,
  isDeletionCleanupPending,
  isDeletionNativeComplete,
  markDeletionCleanupNativeComplete,
  markDeletionCleanupPending,
  markRendererResetPending,
  writeResetPending,
} from './reset-markers';

const FINALIZER_RETRY_MS = 1_000;
/** The answer must reach the page before the program ends. */
const QUIT_DELAY_MS = 25;

type FailureCode = Extract<AccountResetResult, { ok: false }>['code'];

const alreadyDone: AccountResetResult = {
  ok: true,
  telegramReset: 'locally_destroyed',
  nativeClosed: true,
  localPurgeCompleted: true,
};

function failed(code: FailureCode, localPurgeCompleted: boolean, error: unknown): AccountResetResult {
  const message = errorMessage(error);
  return { ok: false, code, retryable: true, localPurgeCompleted, nativeClosed: false, message };
}

function tdlibResetErrorCode(error: unknown): FailureCode {
  const text = errorMessage(error).toLowerCase();
  return /timed out|timeout/.test(text) ? 'TDLIB_CLOSE_TIMEOUT' : 'TDLIB_DESTROY_FAILED';
}

/** Empties the account's local data, then ends Telegram's session; every failure is answered, none is thrown. */
async function purgeAccountAndResetTelegram(steps: {
  purgeLocalAccount: () => unknown;
  resetTelegram: () => Promise<TelegramResetResult>;
}): Promise<AccountResetResult> {
  try {
    await steps.purgeLocalAccount();
  } catch (error) {
    return failed('LOCAL_PURGE_FAILED', false, error);
  }
  try {
    return { ok: true, ...(await steps.resetTelegram()), localPurgeCompleted: true };
  } catch (error) {
    return failed(tdlibResetErrorCode(error), true, error);
  }
}

export interface AccountResetOptions {
  account: AccountContext;
  broadcasts: Broadcasts;
  db: () => Db;
  telegram: TelegramSession | null;
  /** Empties the account's tables, picture caches and pasted media. */
  purgeLocalAccount: () => unknown;
  /** Stops every attempt to open a session. */
  onBegin: () => void;
  quitTriggers: { mark(type: 'explicit-sign-out'): void };
  app: Pick<ShellApp, 'quit' | 'relaunch' | 'eraseTracesAtQuit'>;
  clock: Clock;
}

/** Gives a profile up: signing out, resetting Telegram, and cleaning up after a deleted account. */
export class AccountReset {
  /** The intent of the last successful reset of this run. */
  private completedIntent: ResetIntent | null = null;
  private finalizerInstalled = false;
  private finalizing: Promise<AccountResetResult> | null = null;
  private cancelRetry: (() => void) | null = null;

  constructor(private readonly options: AccountResetOptions) {}

  /** Serves the channels and takes up a clean-up that was left unfinished; the answer ends the clean-up's retries. */
  register(registry: ChannelRegistry): () => void {
    registry.registerIpcHandler('account:reset', (_event, request) => {
      const intent = (request as { intent?: unknown } | undefined)?.intent;
      return intent === 'confirmed-account-deletion' ? this.finalizeDeletion() : this.reset(intent);
    });
    registry.registerIpcHandler('account:completeReset', () => this.complete());
    registry.registerIpcHandler('auth:consumeCompletedAccountReset', (_event, request) =>
      this.consume((request as { acknowledge?: unknown } | undefined)?.acknowledge === true),
    );
    registry.registerIpcHandler('auth:finalizeDeletedAccount', () => this.finalizeDeletion());
    this.finalizerInstalled = true;
    const db = this.options.db();
    if (isDeletionCleanupPending(db) && !isDeletionNativeComplete(db)) this.finalizeInBackground();
    return () => {
      this.finalizerInstalled = false;
      this.forgetRetry();
    };
  }

  /** The backend has accepted the deletion of the account: begins the clean-up here. */
  beginDeletedAccountCleanup(): void {
    markDeletionCleanupPending(this.options.db());
    this.finalizeInBackground();
  }

  private async reset(intent: unknown): Promise<AccountResetResult> {
    const { account, broadcasts, purgeLocalAccount, telegram } = this.options;
    const db = this.options.db();
    if (!isResetIntent(intent)) throw new Error('EXPLICIT_LOGOUT_INTENT_REQUIRED');
    const deletion = isDeletionCleanupPending(db);
    if (intent === 'confirmed-account-deletion' && !deletion)
      throw new Error('CONFIRMED_ACCOUNT_DELETION_REQUIRED');
    if (intent !== 'confirmed-account-deletion' && deletion)
      throw new Error('ACCOUNT_DELETION_CLEANUP_PENDING');
    // Asked before anything is written: a reset refused because the program closes must not wipe the next start.
    if (account.accountLifecycle.getState().state === 'shutting-down') {
      throw new Error('ACCOUNT_RESET_UNAVAILABLE_DURING_SHUTDOWN');
    }
    this.completedIntent = null;
    this.options.onBegin();
    if (!telegram) throw new Error('TDLIB_RUNTIME_UNAVAILABLE');
    try {
      writeResetPending(db, intent);
    } catch (error) {
      return failed('LOCAL_PURGE_FAILED', false, error);
    }
    account.accountLifecycle.beginReset();
    await account.taskDrain.stopAndDrain();
    const result = await purgeAccountAndResetTelegram({
      purgeLocalAccount,
      resetTelegram: () => telegram.resetAccount(),
    });
    broadcasts.broadcastAccountLifecycle(account.accountLifecycle.getState());
    if (!result.ok) return result;
    try {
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

  private complete(): { ok: true; action: 'relaunch' | 'quit' } {
    const { app, clock, quitTriggers } = this.options;
    const intent = this.completedIntent;
    if (!intent) throw new Error('COMPLETED_ACCOUNT_RESET_REQUIRED');
    if (intent === 'confirmed-account-deletion' && isDeletionCleanupPending(this.options.db())) {
      throw new Error('RENDERER_CLEANUP_PENDING');
    }
    this.completedIntent = null;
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
      const deletionPending = isDeletionCleanupPending(db);
      const resetCompleted = consumeRendererResetPending(db, acknowledge);
      if (resetCompleted && acknowledge) {
        clearDeletionCleanupMarker(db);
        this.options.app.eraseTracesAtQuit();
      }
      return { resetCompleted, deletionPending };
    })();
  }

  private async finalizeDeletion(): Promise<AccountResetResult> {
    const done =
      this.completedIntent === 'confirmed-account-deletion' && !isDeletionCleanupPending(this.options.db());
    if (done) return alreadyDone;
    const result = await this.runDeletedAccountFinalizer();
    if (result.ok) this.completedIntent = 'confirmed-account-deletion';
    return result;
  }

  private finalizeInBackground(): void {
    this.forgetRetry();
    // A failure has scheduled the next run already; the page hears of it when it asks.
    void Promise.resolve()
      .then(() => this.runDeletedAccountFinalizer())
      .catch(() => {});
  }

  private runDeletedAccountFinalizer(): Promise<AccountResetResult> {
    this.finalizing ??= this.finalize().finally(() => {
      this.finalizing = null;
    });
    return this.finalizing;
  }

  private async finalize(): Promise<AccountResetResult> {
    this.forgetRetry();
    const db = this.options.db();
    if (!isDeletionCleanupPending(db)) throw new Error('CONFIRMED_ACCOUNT_DELETION_REQUIRED');
    if (isDeletionNativeComplete(db)) return alreadyDone;
    if (!this.finalizerInstalled) throw new Error('ACCOUNT_FINALIZER_UNAVAILABLE');
    try {
      const result = await this.reset('confirmed-account-deletion');
      if (result.ok) markDeletionCleanupNativeComplete(db);
      else this.retryLater();
      return result;
    } catch (error) {
      this.retryLater();
      throw error;
    }
  }

  private retryLater(): void {
    if (!this.finalizerInstalled) return;
    this.cancelRetry = this.options.clock.after(FINALIZER_RETRY_MS, () => this.finalizeInBackground());
  }

  private forgetRetry(): void {
    this.cancelRetry?.();
    this.cancelRetry = null;
  }
}

const isResetIntent = (value: unknown): value is ResetIntent =>
  resetIntents.some((intent) => intent === value);
