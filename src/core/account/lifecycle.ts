import type { Db } from '../../services/sqlite';
import type { AccountLifecycleState, LockReason } from '../../shared/account-records';
import { codedError } from '../../shared/coded-error';
import { bindAccountOwner, readAccountOwnerSubject, readAccountOwnerTelegramId } from './owner';

export interface AccountOwner {
  /** The identity provider's subject of the Zulvo account. */
  subject: string;
  telegramUserId: string;
}

export const identityPendingError = () => codedError('ACCOUNT_IDENTITY_PENDING');
export const switchRequiresLogoutError = () => codedError('ACCOUNT_SWITCH_REQUIRES_LOGOUT');

type Listener = (state: AccountLifecycleState) => void;

/**
 * Says whether the account's session is usable, and why not. Every account-scoped channel, repository and
 * background service asks it before touching account data. Listeners run at once and must not throw.
 */
export class AccountLifecycle {
  private lifecycleState: AccountLifecycleState = { state: 'locked', reason: 'identity-pending' };
  private activeOwner: AccountOwner | null = null;
  private readonly listeners = new Set<Listener>();

  getState(): AccountLifecycleState {
    return { ...this.lifecycleState };
  }

  subscribe(listener: Listener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** True when the session is usable. */
  isAccountActive(): boolean {
    return this.lifecycleState.state === 'active';
  }

  markIdentityPending(reason: LockReason = 'identity-pending'): AccountLifecycleState {
    const current = this.lifecycleState;
    if (current.state === 'active') return this.transition({ state: 'locked', reason });
    if (current.state === 'locked' && current.reason !== reason)
      return this.publish({ state: 'locked', reason });
    return this.getState();
  }

  /** The same, unless the program is resetting the account or shutting down. */
  markIdentityPendingUnlessClosing(reason: LockReason = 'identity-pending'): void {
    const { state } = this.lifecycleState;
    if (state !== 'resetting' && state !== 'shutting-down') this.markIdentityPending(reason);
  }

  /** To be called when another account's session was refused; only a reset or a quit leaves this state. */
  blockMismatch(): AccountLifecycleState {
    const { state } = this.lifecycleState;
    return state === 'locked' || state === 'active'
      ? this.transition({ state: 'blocked-mismatch' })
      : this.getState();
  }

  beginReset(): AccountLifecycleState {
    const { state } = this.lifecycleState;
    if (state === 'shutting-down') throw new Error('ACCOUNT_RESET_UNAVAILABLE_DURING_SHUTDOWN');
    return state === 'resetting' ? this.getState() : this.transition({ state: 'resetting' });
  }

  beginShutdown(): AccountLifecycleState {
    const { state } = this.lifecycleState;
    const closing = state === 'resetting' || state === 'shutting-down';
    return closing ? this.getState() : this.transition({ state: 'shutting-down' });
  }

  /** Binds the profile to this owner, or checks that it is bound to it, and opens the session. */
  establish(db: Db, subject: string, telegramUserId: string): AccountLifecycleState {
    const { state } = this.lifecycleState;
    if (state === 'blocked-mismatch') throw switchRequiresLogoutError();
    if (state === 'resetting' || state === 'shutting-down') throw identityPendingError();
    const storedSubject = readAccountOwnerSubject(db);
    const storedTelegramId = readAccountOwnerTelegramId(db);
    if ((storedSubject ?? subject) !== subject || (storedTelegramId ?? telegramUserId) !== telegramUserId) {
      this.blockMismatch();
      throw switchRequiresLogoutError();
    }
    bindAccountOwner(db, subject, telegramUserId);
    this.activeOwner = { subject, telegramUserId };
    return this.publish({ state: 'active' });
  }

  /** The viewer id of account-scoped rows. */
  getActiveTelegramUserId(): string {
    return this.requireOwner().telegramUserId;
  }

  assertActive(): void {
    this.requireOwner();
  }

  /** Runs the function in one transaction that begins with the check, so that both commit together or not at all. */
  transaction<T>(db: Db, fn: (db: Db) => T): T {
    return db.transaction(() => {
      this.assertActive();
      return fn(db);
    })();
  }

  private requireOwner(): AccountOwner {
    if (this.lifecycleState.state === 'active' && this.activeOwner) return this.activeOwner;
    throw this.lifecycleState.state === 'blocked-mismatch'
      ? switchRequiresLogoutError()
      : identityPendingError();
  }

  private transition(state: AccountLifecycleState): AccountLifecycleState {
    this.activeOwner = null;
    return this.publish(state);
  }

  private publish(state: AccountLifecycleState): AccountLifecycleState {
    this.lifecycleState = state;
    for (const listener of [...this.listeners]) listener({ ...state });
    return { ...state };
  }
}
