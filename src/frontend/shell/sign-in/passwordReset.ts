import { errorName } from '../../../shared/error-text';
import { withPlainDigits } from '../../../shared/fold';
import { failUnlessDone } from '../../../shared/lost-answers';
import { logFailure } from '../../foundation/observability';
import { isServerUnreachable } from '../../foundation/session';
import { authErrorMessage } from './authErrors';
import type { FlowContext } from './flowContext';
import { newPasswordProblem } from './passwordRules';

/** The password may have been set: a code that was used also counts as expired when the request is repeated. */
const UNCLEAR_FAILURES = ['ExpiredCodeException', 'NetworkError', 'NoAnswerError'];

const FAILURE_TEXTS = {
  request: 'Could not send a reset code to your recovery email. Please try again.',
  confirmation: 'Could not reset your password. Check the code and try again.',
};

/** Resets the Zulvo password with a code sent to the recovery address, as a branch of the account stage. */
export class PasswordReset {
  constructor(private readonly flow: FlowContext) {}

  editResetCode = (resetCode: string): void => this.flow.edit('reset_password_confirm', { resetCode });

  editNewPassword = (newPassword: string): void => this.flow.edit('reset_password_confirm', { newPassword });

  editNewPasswordConfirm = (newPasswordConfirm: string): void =>
    this.flow.edit('reset_password_confirm', { newPasswordConfirm });

  openForgotPassword = (): void => this.flow.show({ step: 'forgot_password' });

  backToSignIn = (): void => this.flow.show({ step: 'signin_password', zulvoPassword: '' });

  requestResetCode = async (): Promise<void> => {
    const { get, identity, perform, show } = this.flow;
    await perform(async () => {
      const delivery = await identity.requestPasswordReset(get().resolvedPhoneNumber);
      show({
        step: 'reset_password_confirm',
        destination: delivery?.destination,
        resetCode: '',
        newPassword: '',
        newPasswordConfirm: '',
      });
    }, this.explain('request'));
  };

  submitNewPassword = async (): Promise<void> => {
    const { auth, clock, get, identity, perform, set } = this.flow;
    const { stage, resolvedPhoneNumber: username } = get();
    if (stage.step !== 'reset_password_confirm') return;
    const { newPassword, newPasswordConfirm } = stage;
    const confirmationCode = withPlainDigits(stage.resetCode).replace(/\s/g, '');
    const flowError = confirmationCode
      ? newPasswordProblem(newPassword, newPasswordConfirm)
      : 'Enter the reset code.';
    if (flowError) return set({ flowError });
    await perform(async () => {
      await failUnlessDone(
        () => identity.confirmPasswordReset({ username, confirmationCode, newPassword }),
        async (error) =>
          UNCLEAR_FAILURES.includes(errorName(error)) &&
          auth.signIn(username, newPassword).then(
            () => true,
            (failure: unknown) => {
              if (isServerUnreachable(failure)) throw failure; // it is still unknown
              return false;
            },
          ),
        clock,
      );
      this.backToSignIn();
      set({ successMessage: 'Password reset. Sign in with your new Zulvo password.' });
    }, this.explain('confirmation'));
  };

  private explain(step: keyof typeof FAILURE_TEXTS): (error: unknown) => void {
    return (error) => {
      logFailure(`Password reset ${step} failed:`, error);
      this.flow.set({ flowError: authErrorMessage(error, FAILURE_TEXTS[step]) });
    };
  }
}
