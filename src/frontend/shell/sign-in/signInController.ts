import { errorMessage } from '../../../shared/error-text';
import { logFailure } from '../../foundation/observability';
import { AccountStage } from './accountStage';
import { createFlow, type FlowContext, type SignInServices } from './flowContext';
import { pollLinkStatus } from './linking';
import { PasswordReset } from './passwordReset';
import { TelegramStage } from './telegramStage';

/**
 * Guides the user from Telegram's authorisation via the Zulvo account to a verified link. The flow has
 * succeeded when all sign-in flags of the page are set; every start of the program runs it, usually without
 * showing a form.
 */
export class SignInController {
  readonly telegram: TelegramStage;
  readonly account: AccountStage;
  readonly passwordReset: PasswordReset;
  private readonly flow: FlowContext;
  private stopFollowing = () => {};
  private poll: { nonce: string; stop(): void } | null = null;

  constructor(services: SignInServices) {
    this.flow = createFlow(services);
    this.account = new AccountStage(this.flow);
    this.passwordReset = new PasswordReset(this.flow);
    this.telegram = new TelegramStage(this.flow, this.account.checkAccountReadiness);
  }

  get store() {
    return this.flow.store;
  }

  /** Starts the flow. Returns a function that stops it. */
  start(): () => void {
    const unsubscribeAuth = this.flow.auth.subscribe((auth, previous) => {
      const hasChanged =
        auth.linkedTelegramId !== previous.linkedTelegramId ||
        auth.accountSwitchBlockedMessage !== previous.accountSwitchBlockedMessage;
      if (hasChanged) this.followTelegram();
    });
    const unsubscribeState = this.store.subscribe(() => this.runStage());
    this.followTelegram();
    return () => {
      unsubscribeAuth();
      unsubscribeState();
      this.stopFollowing();
      this.pollFor(null);
    };
  }

  /**
   * Asks for confirmation if the device contains an account's data, which is removed with the Telegram login.
   */
  leaveThisNumber = async (): Promise<void> => {
    if (this.flow.get().busy) return;
    const holdsData = await this.flow.holdsAccountData().catch(() => true); // if in doubt, ask
    if (holdsData) this.setClearDialogOpen(true);
    else await this.resetTelegramLogin();
  };

  setClearDialogOpen = (clearDialogOpen: boolean): void => this.flow.set({ clearDialogOpen });

  /** Removes the Telegram login and all account data from the device; the program restarts. */
  resetTelegramLogin = async (): Promise<void> => {
    const { perform, resetTelegram, set } = this.flow;
    this.setClearDialogOpen(false);
    await perform(
      async () => {
        set({ isRestarting: true });
        await resetTelegram();
      },
      (error) => {
        logFailure('Error resetting Telegram login:', error);
        set({
          isRestarting: false,
          flowError: `Telegram reset could not finish safely: ${errorMessage(error)}`,
        });
      },
    );
  };

  private isBlocked(): boolean {
    return Boolean(this.flow.auth.getState().accountSwitchBlockedMessage);
  }

  private followTelegram(): void {
    this.stopFollowing();
    const stopTelegram = this.isBlocked() ? () => {} : this.telegram.follow();
    this.stopFollowing = () => {
      stopTelegram();
      this.account.dropChecks();
    };
    this.runStage();
  }

  /** Starts and stops the automatic work of a stage. */
  private runStage(): void {
    const { stage, legalDocuments, legalLoadFailed } = this.flow.get();
    this.pollFor(stage.step === 'linking' && !this.isBlocked() ? stage.linkNonce : null);
    const showsTerms = stage.step === 'signup_password' || stage.step === 'accept_terms';
    if (showsTerms && !legalDocuments && !legalLoadFailed) void this.account.loadLegalDocuments();
  }

  private pollFor(nonce: string | null): void {
    if (nonce === (this.poll?.nonce ?? null)) return;
    this.poll?.stop();
    this.poll = nonce === null ? null : { nonce, stop: pollLinkStatus(this.flow, nonce, this.stopLinking) };
  }

  private readonly stopLinking = (error: unknown) =>
    this.account.stopAt(error, 'Telegram linking failed. Please restart sign in and try again.');
}
