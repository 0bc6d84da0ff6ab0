import { createStore } from 'zustand/vanilla';
import { Epoch } from '../../../shared/concurrency';
import { errorMessage } from '../../../shared/error-text';
import { logFailure } from '../../foundation/observability';
import { AccountStage } from './accountStage';
import type { FlowContext, SignInServices } from './flowContext';
import { initialSignInState, noMessages, type SignInState } from './flowState';
import { pollLinkStatus } from './linking';
import { PasswordReset } from './passwordReset';
import { TelegramStage } from './telegramStage';

/**
 * Leads one user from Telegram's authorisation over the Zulvo account to a verified link. It has succeeded when
 * the page's sign-in flags are all set; every start of the program passes through it, mostly without a form.
 */
export class SignInController {
  readonly store = createStore<SignInState>(() => initialSignInState);
  readonly telegram: TelegramStage;
  readonly account: AccountStage;
  readonly passwordReset: PasswordReset;
  private readonly flow: FlowContext;
  private stopFollowing = () => {};
  private poll: { nonce: string; stop(): void } | null = null;

  constructor(services: SignInServices) {
    this.flow = {
      ...services,
      get: this.store.getState,
      set: this.store.setState,
      requestEpoch: new Epoch(),
    };
    this.account = new AccountStage(this.flow);
    this.passwordReset = new PasswordReset(this.flow);
    this.telegram = new TelegramStage(this.flow, () => void this.account.checkAccountReadiness());
  }

  /** Runs the flow. Returns a function that ends it. */
  start(): () => void {
    const unsubscribeAuth = this.flow.auth.subscribe((auth, previous) => {
      if (
        auth.linkedTelegramId !== previous.linkedTelegramId ||
        auth.accountSwitchBlockedMessage !== previous.accountSwitchBlockedMessage
      ) {
        this.followTelegram();
      } else if (
        auth.isAuthenticated !== previous.isAuthenticated ||
        auth.isVerified !== previous.isVerified
      ) {
        this.telegram.cancelPendingRequests();
        this.clearBusy();
      }
    });
    const unsubscribeState = this.store.subscribe(() => this.runStep());
    this.followTelegram();
    return () => {
      unsubscribeAuth();
      unsubscribeState();
      this.stopFollowing();
      this.pollFor(null);
    };
  }

  /** Gives up the Telegram login and whatever the device holds of an account; the program restarts. */
  resetTelegramLogin = async (): Promise<void> => {
    const { get, set, resetTelegram } = this.flow;
    if (get().busy) return;
    this.telegram.forgetSubmission();
    set({ busy: true, phoneError: '', codeError: '', telegramPasswordError: '', ...noMessages });
    try {
      await resetTelegram();
    } catch (error) {
      logFailure('Error resetting Telegram login:', error);
      set({ flowError: `Telegram reset could not finish safely: ${errorMessage(error)}` });
    } finally {
      set({ busy: false });
    }
  };

  private isBlocked(): boolean {
    return Boolean(this.flow.auth.getState().accountSwitchBlockedMessage);
  }

  private followTelegram(): void {
    this.stopFollowing();
    this.clearBusy();
    this.stopFollowing = this.isBlocked() ? () => {} : this.telegram.follow();
    this.runStep();
  }

  private clearBusy(): void {
    this.flow.set({ busy: this.account.isWorking, resending: false });
  }

  /** Starts and stops what runs by itself during a step. */
  private runStep(): void {
    const { step, linkNonce, legalDocuments, legalLoadFailed, mustAcceptLegal } = this.flow.get();
    this.pollFor(step === 'linking' && !this.isBlocked() ? linkNonce : null);
    const showsTerms = step === 'signup_password' || (step === 'account_recovery' && mustAcceptLegal);
    if (showsTerms && !legalDocuments && !legalLoadFailed) void this.account.loadLegalDocuments();
  }

  private pollFor(nonce: string | null): void {
    if (nonce === (this.poll?.nonce ?? null)) return;
    this.poll?.stop();
    this.poll = nonce === null ? null : { nonce, stop: pollLinkStatus(this.flow, nonce) };
  }
}
