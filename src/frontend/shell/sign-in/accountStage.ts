import { Epoch } from '../../../shared/concurrency';
import { errorMessage } from '../../../shared/error-text';
import { NoAnswerError } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import {
  AUTH_ERROR_MESSAGES,
  authErrorMessage,
  isIncorrectPassword,
  isSignInRequiredError,
  toAuthErrorCode,
} from './authErrors';
import { isLegalAcceptanceRequired, withPlus } from './authVerificationClient';
import { askTelegram, type FlowContext } from './flowContext';
import type { SignInStage } from './flowState';
import { beginLinkAttempt, confirmLegalAcceptance } from './linking';
import { newPasswordProblem } from './passwordRules';

/**
 * After these errors the account may exist anyway; signing in with the chosen password shows whether it does.
 */
const inconclusiveSignupCodes = [
  'phone_account_exists',
  'signup_result_uncertain',
  'temporarily_unavailable',
];

const isSignupInconclusive = (error: unknown) =>
  !(error instanceof Error) ||
  error instanceof TypeError ||
  error instanceof NoAnswerError ||
  inconclusiveSignupCodes.includes(error.message);

/**
 * The second stage of signing in: finds, opens or creates the Zulvo account of the authorised Telegram user.
 */
export class AccountStage {
  /** Telegram may report several times that it is ready; only the latest check counts. */
  private readonly checks = new Epoch();
  private legalLoadInFlight = false;

  constructor(private readonly flow: FlowContext) {}

  editPassword = (zulvoPassword: string): void => {
    this.flow.edit('signin_password', { zulvoPassword });
    this.flow.edit('signup_password', { zulvoPassword });
  };

  editPasswordConfirm = (zulvoPasswordConfirm: string): void =>
    this.flow.edit('signup_password', { zulvoPasswordConfirm });

  /** Decides on the next step once Telegram is ready, unless that has been decided already. */
  checkAccountReadiness = async (): Promise<void> => {
    const { auth, get, set, telegram } = this.flow;
    const isUndecided = () => ['telegram_auth', 'detecting_account'].includes(get().stage.step);
    if (get().busy || !isUndecided()) return;
    this.dropChecks();
    const isLatest = this.checks.begin();
    const isCurrent = () => isLatest() && isUndecided();
    try {
      const me = await askTelegram(telegram, 'getMe');
      if (!isCurrent()) return;
      // The entered digits are no substitute: without the calling code they may match another account.
      if (!me.phone_number) throw new Error('Telegram did not tell the phone number');
      set({ resolvedPhoneNumber: withPlus(me.phone_number) });
      auth.setTelegramAuthenticated(true);
      const { isAuthenticated, isVerified, linkedTelegramId } = auth.getState();
      if (!isAuthenticated) {
        const form = await this.chooseForm();
        if (isCurrent()) {
          const { hasSessionEnded } = auth.getState();
          set({ stage: form, flowError: hasSessionEnded ? AUTH_ERROR_MESSAGES.sign_in_required : null });
        }
      } else if (linkedTelegramId === String(me.id)) {
        await this.confirmLink(linkedTelegramId);
        if (isCurrent()) auth.setVerified(true);
      } else if (!isVerified) {
        await this.work(() => this.enterOrLink(), 'Could not verify this device.');
      }
    } catch (error) {
      if (!isCurrent()) return;
      logFailure('Telegram account readiness check failed', error);
      auth.setVerified(false);
      this.stopAt(error, 'Telegram is signed in, but Zulvo could not verify your account.');
    }
  };

  /** Discards the results of checks in flight. */
  dropChecks(): void {
    this.checks.raise();
  }

  retryReadiness = async (): Promise<void> => {
    if (this.flow.get().busy) return;
    this.flow.show({ step: 'detecting_account' });
    await this.checkAccountReadiness();
  };

  /** Does not start to link the accounts, which would send a message each time. */
  retryUnasked = async (): Promise<void> => {
    const { isAuthenticated, linkedTelegramId } = this.flow.auth.getState();
    if (!isAuthenticated || linkedTelegramId) await this.retryReadiness();
  };

  /** Accepts the displayed terms, and continues where they interrupted the sign-in. */
  acceptTerms = async (): Promise<void> => {
    const hasAccepted = await this.work(
      () => confirmLegalAcceptance(this.flow),
      AUTH_ERROR_MESSAGES.invalid_legal_acceptance,
    );
    if (hasAccepted) await this.retryReadiness();
  };

  createAccount = async (): Promise<void> => {
    const { auth, functions, get, set } = this.flow;
    const { stage, resolvedPhoneNumber: phoneNumber, legalDocuments } = get();
    if (stage.step !== 'signup_password') return;
    const { zulvoPassword, zulvoPasswordConfirm } = stage;
    const flowError =
      newPasswordProblem(zulvoPassword, zulvoPasswordConfirm) ??
      (legalDocuments ? null : 'The terms are still loading. Please try again in a moment.');
    if (flowError) return set({ flowError });

    await this.work(async () => {
      let hasAccount = false;
      await functions.requestSignup({ phoneNumber, zulvoPassword }).catch((error: unknown) => {
        if (!isSignupInconclusive(error)) throw error;
        hasAccount = errorMessage(error) === 'phone_account_exists';
      });
      // Also with the session of an earlier attempt, which may have used another password.
      await auth.signIn(phoneNumber, zulvoPassword).catch((error: unknown) => {
        throw hasAccount && isIncorrectPassword(error) ? new Error('account_not_linked') : error;
      });
      await confirmLegalAcceptance(this.flow);
      await beginLinkAttempt(this.flow, 'signup');
    }, 'Could not start Zulvo account creation.');
  };

  signInAndVerify = async (): Promise<void> => {
    const { auth, get } = this.flow;
    const { stage, resolvedPhoneNumber } = get();
    if (stage.step !== 'signin_password' || !stage.zulvoPassword) return;
    await this.work(async () => {
      await auth.signIn(resolvedPhoneNumber, stage.zulvoPassword);
      // From here on the password is accepted: a failure is no reason to ask for it again.
      this.flow.show({ step: 'detecting_account' });
      await this.enterOrLink();
    }, 'Could not verify this device.');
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

  /** Shows an error on the screen where the user can resolve it. */
  stopAt(error: unknown, fallback: string): void {
    this.flow.set({ stage: this.wayPast(error), flowError: authErrorMessage(error, fallback) });
  }

  private wayPast(error: unknown): SignInStage {
    const { stage } = this.flow.get();
    if (stage.step === 'signin_password') return stage;
    if (isSignInRequiredError(error) || toAuthErrorCode(error) === 'account_not_linked')
      return { step: 'signin_password', zulvoPassword: '' };
    if (stage.step === 'signup_password') return stage;
    const needsTerms =
      stage.step === 'accept_terms' || toAuthErrorCode(error) === 'legal_acceptance_required';
    return { step: needsTerms ? 'accept_terms' : 'account_recovery' };
  }

  private work(steps: () => Promise<void>, fallback: string): Promise<boolean> {
    return this.flow.perform(steps, (error) => {
      logFailure('Authentication step failed', error);
      this.stopAt(error, fallback);
    });
  }

  private async chooseForm(): Promise<SignInStage> {
    const { functions, get, show } = this.flow;
    show({ step: 'detecting_account' });
    const { status } = await functions.detectAccount({ phoneNumber: get().resolvedPhoneNumber });
    return status === 'missing'
      ? { step: 'signup_password', zulvoPassword: '', zulvoPasswordConfirm: '' }
      : { step: 'signin_password', zulvoPassword: '' };
  }

  /** Continues with the existing session: into the app, or to the link that is still missing. */
  private async enterOrLink(): Promise<void> {
    const { functions } = this.flow;
    if (await this.enterIfLinked()) return;
    this.flow.show({ step: 'detecting_account' }); // a start has shown nothing so far, and Telegram may be slow
    // Signing up may have been interrupted before the terms were accepted.
    if (isLegalAcceptanceRequired(await functions.fetchAccountWithLegalShared()))
      throw new Error('legal_acceptance_required');
    await beginLinkAttempt(this.flow, 'login_reverify');
  }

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

  /** The token's claim may be stale; only the backend's answer counts. */
  private async confirmLink(telegramUserId: string): Promise<void> {
    const account = await this.flow.functions.fetchAccountStatus();
    if (account.telegramUserId !== telegramUserId) throw new Error('telegram_mismatch');
  }
}
