import { errorMessage } from '../../../shared/error-text';
import { logFailure } from '../../foundation/observability';
import { AUTH_ERROR_MESSAGES, authErrorMessage, isSignInRequiredError, toAuthErrorCode } from './authErrors';
import { withPlus } from './authVerificationClient';
import { askTelegram, type FlowContext } from './flowContext';
import { noMessages } from './flowState';
import { beginLinkAttempt, confirmLegalAcceptance } from './linking';
import { newPasswordProblem } from './passwordRules';

export const MISSING_NUMBER_MESSAGE =
  'Telegram phone number is missing. Please restart the Telegram sign-in flow.';

/** After these the account may exist all the same; signing in with the chosen password finds out. */
const inconclusiveSignupCodes = [
  'phone_account_exists',
  'signup_result_uncertain',
  'temporarily_unavailable',
];

const isSignupInconclusive = (error: unknown) =>
  !(error instanceof Error) || error instanceof TypeError || inconclusiveSignupCodes.includes(error.message);

/** The second stage of signing in: finds, opens or creates the Zulvo account of the authorised Telegram user. */
export class AccountStage {
  /** Keeps a repeated ready state from linking a second time. */
  private autoRelinkStarted = false;
  /** The held session was refused, so the password is needed although somebody is signed in. */
  private lastErrorSignInRequired = false;
  private legalLoadInFlight = false;
  private working = false;

  constructor(private readonly flow: FlowContext) {}

  /** Whether an account is being created or signed in to. That changes the sign-in state, and outlasts the change. */
  get isWorking(): boolean {
    return this.working;
  }

  editPassword = (zulvoPassword: string): void => this.flow.set({ zulvoPassword, ...noMessages });

  editPasswordConfirm = (zulvoPasswordConfirm: string): void =>
    this.flow.set({ zulvoPasswordConfirm, ...noMessages });

  /** Decides how to go on once Telegram is ready. */
  async checkAccountReadiness(): Promise<void> {
    const { auth, get, set, requestEpoch, telegram } = this.flow;
    if (this.working || get().step === 'linking') return;
    const isCurrent = requestEpoch.begin();
    try {
      const me = await askTelegram(telegram, 'getMe');
      if (!isCurrent()) return;
      // The typed digits are no substitute: without their calling code they name somebody else's account.
      if (!me.phone_number) throw new Error('Telegram did not tell the phone number');
      set({ resolvedPhoneNumber: withPlus(me.phone_number) });
      auth.setTelegramAuthenticated(true);
      if (auth.getState().isAuthenticated) await this.resumeSession(String(me.id ?? ''), isCurrent);
      else await this.chooseForm(isCurrent);
    } catch (error) {
      if (!isCurrent()) return;
      logFailure('Telegram account readiness check failed', error);
      auth.setVerified(false);
      this.stopAt(error, 'Telegram is signed in, but Zulvo could not verify your account.');
    }
  }

  retryReadiness = async (): Promise<void> => {
    const { auth, get, set } = this.flow;
    if (get().busy) return;
    this.autoRelinkStarted = false;
    set({ flowError: null, busy: true });
    // A session whose tokens could not be refreshed while offline is good again now.
    if (!auth.getState().isAuthenticated) await auth.recheckIdentity();
    await this.checkAccountReadiness();
    if (!this.working) set({ busy: false });
  };

  /** Accepts the terms that the recovery screen shows, and goes on from where they stopped the sign-in. */
  acceptTerms = async (): Promise<void> => {
    const { get, set } = this.flow;
    set({ flowError: null });
    await this.work(
      async () => {
        await confirmLegalAcceptance(this.flow);
        set({ mustAcceptLegal: false });
      },
      (error) => {
        this.stopAt(error, AUTH_ERROR_MESSAGES.invalid_legal_acceptance);
        set({ mustAcceptLegal: true });
      },
    );
    if (!get().mustAcceptLegal) await this.retryReadiness();
  };

  createAccount = async (): Promise<void> => {
    const { auth, functions, get, set } = this.flow;
    const { resolvedPhoneNumber: phoneNumber, zulvoPassword, zulvoPasswordConfirm, legalDocuments } = get();
    const problem = !phoneNumber
      ? MISSING_NUMBER_MESSAGE
      : (newPasswordProblem(zulvoPassword, zulvoPasswordConfirm) ??
        (legalDocuments ? null : 'The terms are still loading. Please try again in a moment.'));
    set({ flowError: problem });
    if (problem) return;

    await this.work(
      async () => {
        await functions.requestSignup({ phoneNumber, zulvoPassword }).catch((error: unknown) => {
          if (!isSignupInconclusive(error)) throw error;
        });
        if (!auth.getState().isAuthenticated) await auth.signIn(phoneNumber, zulvoPassword);
        await confirmLegalAcceptance(this.flow);
        await beginLinkAttempt(this.flow, 'signup');
      },
      (error) => set({ flowError: authErrorMessage(error, 'Could not start Zulvo account creation.') }),
    );
  };

  signInAndVerify = async (): Promise<void> => {
    const { auth, get, set } = this.flow;
    const { resolvedPhoneNumber, zulvoPassword } = get();
    set({ flowError: resolvedPhoneNumber ? null : MISSING_NUMBER_MESSAGE });
    if (!resolvedPhoneNumber) return;

    let isSignedIn = auth.getState().isAuthenticated && !this.lastErrorSignInRequired;
    await this.work(
      async () => {
        if (!isSignedIn) {
          if (!zulvoPassword) throw new Error('Zulvo password is required.');
          await auth.signIn(resolvedPhoneNumber, zulvoPassword);
          isSignedIn = true;
          this.lastErrorSignInRequired = false;
          if (await this.enterIfLinked()) return;
        }
        await beginLinkAttempt(this.flow, 'login_reverify');
      },
      (error) => this.stopAt(error, 'Could not verify this device.', !isSignedIn),
    );
  };

  loadLegalDocuments = async (): Promise<void> => {
    const { functions, set } = this.flow;
    if (this.legalLoadInFlight) return;
    this.legalLoadInFlight = true;
    set({ legalLoadFailed: false });
    try {
      set({ legalDocuments: await functions.fetchLegalDocuments() });
    } catch (error) {
      logFailure('Legal documents could not be loaded', error);
      set({ legalLoadFailed: true });
    } finally {
      this.legalLoadInFlight = false;
    }
  };

  private async resumeSession(telegramUserId: string, isCurrent: () => boolean): Promise<void> {
    const { auth } = this.flow;
    const { linkedTelegramId, isVerified } = auth.getState();
    if (linkedTelegramId === telegramUserId) {
      await this.confirmLink(telegramUserId);
      if (isCurrent()) auth.setVerified(true);
    } else if (!isVerified && !this.autoRelinkStarted) {
      await this.signInAndVerify();
    }
  }

  private async chooseForm(isCurrent: () => boolean): Promise<void> {
    const { functions, get, set } = this.flow;
    if (get().step === 'telegram_auth') set({ step: 'detecting_account' });
    const { status } = await functions.detectAccount({ phoneNumber: get().resolvedPhoneNumber });
    if (isCurrent()) set({ step: status === 'missing' ? 'signup_password' : 'signin_password' });
  }

  /** Returns false when the account that was just signed in to has yet to be linked to this Telegram user. */
  private async enterIfLinked(): Promise<boolean> {
    const { auth, identity, telegram } = this.flow;
    const [{ linkedTelegramId }, me] = await Promise.all([
      identity.readTokens({ forceRefresh: true }),
      askTelegram(telegram, 'getMe'),
    ]);
    if (linkedTelegramId !== String(me.id)) return false;
    try {
      await this.confirmLink(linkedTelegramId);
    } catch (error) {
      if (errorMessage(error) === 'link_required') return false;
      throw error;
    }
    auth.setVerified(true);
    auth.setTelegramAuthenticated(true);
    return true;
  }

  /** The token's claim may be stale; the backend has the last word. */
  private async confirmLink(telegramUserId: string): Promise<void> {
    const account = await this.flow.functions.fetchAccountStatus();
    if (account.telegramUserId !== telegramUserId) throw new Error('telegram_mismatch');
  }

  /** Shows a failure on the screen from which the user can get past it. */
  private stopAt(error: unknown, fallback: string, needsPassword = false): void {
    this.lastErrorSignInRequired = isSignInRequiredError(error);
    this.flow.set({
      step: this.lastErrorSignInRequired || needsPassword ? 'signin_password' : 'account_recovery',
      flowError: authErrorMessage(error, fallback),
      mustAcceptLegal: toAuthErrorCode(error) === 'legal_acceptance_required',
    });
  }

  private async work(steps: () => Promise<void>, onFailure: (error: unknown) => void): Promise<void> {
    if (this.working) return;
    this.working = true;
    this.autoRelinkStarted = true;
    this.flow.set({ busy: true });
    try {
      await steps();
    } catch (error) {
      logFailure('Authentication step failed', error);
      onFailure(error);
    } finally {
      this.working = false;
      this.flow.set({ busy: false });
    }
  }
}
