import { logFailure } from '../../foundation/observability';
import { MISSING_NUMBER_MESSAGE } from './accountStage';
import { authErrorMessage } from './authErrors';
import type { FlowContext } from './flowContext';
import { noMessages, noResetInputs } from './flowState';
import { newPasswordProblem } from './passwordRules';

/** The side road of the account stage: a new Zulvo password, by a code sent to the recovery address. */
export class PasswordReset {
  constructor(private readonly flow: FlowContext) {}

  editResetCode = (resetCode: string): void => this.flow.set({ resetCode, flowError: null });

  editNewPassword = (newPassword: string): void => this.flow.set({ newPassword, flowError: null });

  editNewPasswordConfirm = (newPasswordConfirm: string): void =>
    this.flow.set({ newPasswordConfirm, flowError: null });

  openForgotPassword = (): void =>
    this.flow.set({ step: 'forgot_password', resetDelivery: null, ...noMessages });

  backToSignIn = (): void =>
    this.flow.set({ step: 'signin_password', resetDelivery: null, flowError: null, ...noResetInputs });

  requestResetCode = async (): Promise<void> => {
    const { identity, get, set } = this.flow;
    if (!this.begin(null)) return;
    try {
      const resetDelivery = await identity.requestPasswordReset(get().resolvedPhoneNumber);
      set({ step: 'reset_password_confirm', resetDelivery, busy: false, ...noResetInputs });
    } catch (error) {
      logFailure('Password reset request failed:', error);
      this.fail(error, 'Could not send a reset code to your recovery email. Please try again.');
    }
  };

  submitNewPassword = async (): Promise<void> => {
    const { identity, get, set } = this.flow;
    const { resolvedPhoneNumber: username, resetCode, newPassword, newPasswordConfirm } = get();
    const confirmationCode = resetCode.trim();
    const problem = confirmationCode
      ? newPasswordProblem(newPassword, newPasswordConfirm)
      : 'Enter the reset code.';
    if (!this.begin(problem)) return;
    try {
      await identity.confirmPasswordReset({ username, confirmationCode, newPassword });
      this.backToSignIn();
      set({
        zulvoPassword: '',
        successMessage: 'Password reset. Sign in with your new Zulvo password.',
        busy: false,
      });
    } catch (error) {
      logFailure('Password reset confirmation failed:', error);
      this.fail(error, 'Could not reset your password. Check the code and try again.');
    }
  };

  /** Shows what stands in the way and returns false, or marks the flow busy. */
  private begin(problem: string | null): boolean {
    const flowError = this.flow.get().resolvedPhoneNumber ? problem : MISSING_NUMBER_MESSAGE;
    this.flow.set({ flowError, successMessage: null, busy: flowError === null });
    return flowError === null;
  }

  private fail(error: unknown, fallback: string): void {
    this.flow.set({ flowError: authErrorMessage(error, fallback), busy: false });
  }
}
