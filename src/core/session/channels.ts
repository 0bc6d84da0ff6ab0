/*
 * Serves the page's account channels and keeps the session in step with the account lifecycle. A
 * token from `account:establish` goes through the SessionEstablisher to `establishOnce`, which
 * compares it with the authorized Telegram user, activates the lifecycle and opens the workspace
 * session. Lifecycle changes come back through a subscription that broadcasts them, drops the
 * profile and cancels attempts when sessions must end. Attempts, clearing and reset share the
 * counter `establishment`, by which an overtaken attempt notices that it must give up.
 */
import type { Db } from '../../services/sqlite';
import type { AccountStartupState } from '../../shared/account-records';
import { codedError, hasCode } from '../../shared/coded-error';
import { type Clock, failWhenAborted, systemClock } from '../../shared/concurrency';
import { subjectFromToken, telegramIdFromToken } from '../../shared/token-claims';
import {
  type AccountContext,
  type AccountLifecycleState,
  hasAccountData,
  identityPendingError,
} from '../account';
import type { Broadcasts, ChannelRegistry } from '../ipc';
import { AccountReset, type AccountResetOptions } from './account-reset';
import type { TelegramSession, WorkspaceSession } from './partners';
import { isDeletionCleanupPending } from './reset-markers';
import { SessionEstablisher } from './session-establisher';

export interface AccountIpcOptions {
  registry: ChannelRegistry;
  broadcasts: Broadcasts;
  account: AccountContext;
  db: () => Db;
  telegram: TelegramSession | null;
  workspaces: WorkspaceSession;
  /** Called after every opened session. */
  onSessionReady?: (session: { idToken: string }) => void;
  refreshToken?: () => Promise<string | null>;
  /** Lets the page read the workspace pictures that are stored already. */
  registerPersistedAvatarFiles?: () => void;
  reset: Pick<AccountResetOptions, 'purgeLocalAccount' | 'quitTriggers' | 'app'>;
  clock?: Clock;
}

/** Serves the account channels: opening, inspecting, clearing and resetting the account's session. */
export function registerAccountIpc(options: AccountIpcOptions): AccountIpc {
  return new AccountIpc(options);
}

export class AccountIpc {
  /**
   * Telegram's own user, set once a session is fully open and dropped whenever the lifecycle
   * reports a state other than `active`.
   */
  private profile: AccountStartupState['profile'] = null;
  /**
   * Goes up with each push, so the page can tell whether an answer of `account:getStartup` is
   * older than a push it has received.
   */
  private startupRevision = 0;
  /** Raised by every attempt, clearing and reset: an attempt that finds it changed is out of date. */
  private establishment = 0;
  private readonly establisher: SessionEstablisher<AccountLifecycleState>;
  readonly reset: AccountReset;
  private readonly undo: Array<() => void>;

  constructor(private readonly options: AccountIpcOptions) {
    const { account, registry, telegram, workspaces, clock = systemClock } = options;
    const { accountLifecycle, taskDrain } = account;
    // The drain ends the workspace session and Telegram's projection through these stoppers, so
    // the methods below need only ask for a drain.
    taskDrain.registerStopper('sync-supervisor', () => workspaces.clearSession());
    if (telegram) taskDrain.registerStopper('td-account-projection', () => telegram.stopAccountProjection());
    const unsubscribe = accountLifecycle.subscribe((state) => this.onLifecycleChanged(state));

    this.establisher = new SessionEstablisher({
      establishOnce: (token, isCurrent) => this.establishOnce(token, isCurrent),
      refreshToken: options.refreshToken,
      isActive: () => accountLifecycle.isAccountActive(),
      clock,
    });
    this.reset = new AccountReset({
      ...options.reset,
      account,
      broadcasts: options.broadcasts,
      db: options.db,
      telegram,
      clock,
      // A reset overtakes running attempts through the same counter as a clearing.
      onBegin: () => this.overtake(),
    });
    registry.registerIpcHandler('account:establish', (_event, request) => {
      const idToken = (request as { idToken?: unknown } | undefined)?.idToken;
      if (typeof idToken !== 'string' || !idToken) throw new Error('An identity token is required');
      return this.establisher.establish(idToken);
    });
    registry.registerIpcHandler('account:getState', () => accountLifecycle.getState());
    registry.registerIpcHandler('account:holdsData', () => hasAccountData(options.db()));
    registry.registerIpcHandler('auth:clearSession', () => this.clearSession());
    // What `dispose` runs. The handlers registered above are not in this list and go on answering.
    this.undo = [
      registry.registerIpcHandler('account:getStartup', () => this.startupState()),
      this.reset.register(registry),
      taskDrain.registerStopper('session-lifecycle', () => {
        // A drain also follows a failed opening. The establisher is cancelled only in states that
        // end sessions, so that drain does not cancel it.
        if (endsSessions(accountLifecycle.getState())) this.establisher.cancel();
      }),
      unsubscribe,
      () => this.establisher.cancel(),
    ];
  }

  /** Ends the background work. Requests are still answered: the window stays while the program shuts down. */
  dispose(): void {
    // `splice(0)` empties the list while handing it over, so a second call does nothing.
    for (const undo of this.undo.splice(0)) undo();
  }

  private startupState(): AccountStartupState {
    const lifecycle = this.options.account.accountLifecycle.getState();
    // Both are needed: the lifecycle turns active before the workspace session is open, and the
    // profile is set only afterwards.
    const ready = lifecycle.state === 'active' && this.profile !== null;
    return { revision: this.startupRevision, lifecycle, profile: this.profile, ready };
  }

  private pushStartup(): void {
    this.startupRevision += 1;
    this.options.broadcasts.sendToAll('account:startupChanged', this.startupState());
  }

  private onLifecycleChanged(state: AccountLifecycleState): void {
    this.options.broadcasts.broadcastAccountLifecycle(state);
    // Nothing is pushed for `active`, because the profile is not there yet at a first opening;
    // `establishOnce` pushes once it has set it.
    if (state.state !== 'active') {
      this.profile = null;
      this.pushStartup();
    }
    if (endsSessions(state)) this.establisher.cancel();
  }

  /** Marks every attempt under way as out of date. */
  private overtake(): void {
    this.establisher.cancel();
    // Reaches an attempt that is already inside `establishOnce`: the number it remembers no longer
    // matches.
    this.establishment += 1;
  }

  private async clearSession(): Promise<{ ok: true }> {
    const { account, broadcasts } = this.options;
    // Overtaking comes first, or an attempt under way could open a session again behind the drain.
    this.overtake();
    account.accountLifecycle.markIdentityPendingUnlessClosing('session-draining');
    await this.drainFully();
    broadcasts.broadcastAccountLifecycle(account.accountLifecycle.getState());
    return { ok: true };
  }

  private drainFully(): Promise<boolean> {
    return this.options.account.taskDrain.stopAndDrain({ requireFullDrain: true });
  }

  private async establishOnce(token: string, isFlightCurrent: () => boolean): Promise<AccountLifecycleState> {
    const { account, db, telegram } = this.options;
    const { accountLifecycle, taskDrain } = account;
    // An account whose deletion is still being cleaned up must not be opened again.
    if (isDeletionCleanupPending(db())) throw codedError('ACCOUNT_DELETION_CLEANUP_PENDING');
    this.establishment += 1;
    // An attempt that raises the counter from 4 to 5 remembers 5; a clearing makes it 6, and
    // `isCurrent` turns false.
    const establishment = this.establishment;
    const isCurrent = () => isFlightCurrent() && this.establishment === establishment;

    // Waits out a drain in progress, so new work does not start while the old is still stopping.
    await taskDrain.waitForDrain();
    const subject = subjectFromToken(token);
    const telegramId = telegramIdFromToken(token);
    // Missing claims or an unauthorized Telegram mean that the identity is not known yet, which is
    // reported as pending and not as a mismatch.
    if (!subject || !telegramId || !telegram?.isAuthorized()) throw identityPendingError();
    const user = await readOwnUser(telegram);
    const userId = String(user.id ?? '');
    // Asked again because a clearing or reset may have come in during the awaits. A user without
    // an id gives an empty string and counts as pending too.
    if (!isCurrent() || !userId) throw identityPendingError();
    // Compared as text: Telegram's id 42 becomes `42` and must equal the id in the token.
    if (userId !== telegramId) return this.refuseMismatch();

    // An open session that is only renewed is not torn down when the renewal fails.
    const wasActive = accountLifecycle.isAccountActive();
    try {
      accountLifecycle.establish(db(), subject, telegramId);
    } catch (error) {
      // The lifecycle can refuse the account as well; that ends like a mismatch with Telegram's
      // user, while other errors pass through unchanged.
      if (hasCode(error, 'ACCOUNT_SWITCH_REQUIRES_LOGOUT')) return this.refuseMismatch();
      throw error;
    }
    try {
      this.options.registerPersistedAvatarFiles?.();
      const signal = taskDrain.start();
      telegram.startAccountProjection();
      // Leaving the account must not wait for a backend that does not answer.
      const opening = Promise.resolve(this.options.workspaces.setSession({ idToken: token }));
      await taskDrain.track(failWhenAborted(signal, opening));
      // The opening can succeed just as a clearing comes in, so its success alone does not prove
      // that the session is still wanted.
      if (!isCurrent() || signal.aborted) throw identityPendingError();
      accountLifecycle.assertActive();
      // Set before the push, since `startupState` reads it to decide `ready`.
      this.profile = user;
      this.pushStartup();
      this.options.onSessionReady?.({ idToken: token });
      return accountLifecycle.getState();
    } catch (error) {
      // Only a first opening is rolled back. The state changes before the drain, so the page hears
      // at once that no session is open.
      if (!wasActive) {
        accountLifecycle.markIdentityPending('session-draining');
        await this.drainFully();
      }
      throw error;
    }
  }

  /** The profile or the Telegram account belongs to somebody else. */
  private async refuseMismatch(): Promise<never> {
    // Blocked before the drain: in this state the `session-lifecycle` stopper cancels further
    // attempts.
    this.options.account.accountLifecycle.blockMismatch();
    await this.drainFully();
    throw codedError('ACCOUNT_SWITCH_REQUIRES_LOGOUT');
  }
}

async function readOwnUser(telegram: TelegramSession): Promise<Record<string, unknown>> {
  try {
    return (await telegram.invokeDirect('getMe')) as Record<string, unknown>;
  } catch {
    throw identityPendingError(); // the next attempt asks Telegram again
  }
}

/**
 * A pending identity is not among these states, so a later attempt can still open the session.
 */
const endsSessions = ({ state }: AccountLifecycleState) =>
  state === 'resetting' || state === 'shutting-down' || state === 'blocked-mismatch';
