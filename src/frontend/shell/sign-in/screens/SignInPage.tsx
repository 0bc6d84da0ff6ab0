/*
 * Subscribes to the sign-in controller's store and turns its state into one visible screen. A
 * blocked device gets its own screen in place of the whole flow; otherwise the ribbon shows the
 * progress, and one column holds the shared error line above a notice, a spinner or the form of
 * the current step. screenOf makes that last choice and gives each form its values from the state
 * and its callbacks from the controller, so edits go out to the controller and come back through
 * the store. The dialog for clearing the device sits beside both layouts because either can lead
 * to it.
 */
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import type { SignInState, SignInStep } from '../flowState';
import type { SignInController } from '../signInController';
import { AcceptTermsScreen } from './AcceptTermsScreen';
import { AccountPasswordScreen } from './AccountPasswordScreen';
import { AccountRecoveryScreen } from './AccountRecoveryScreen';
import { AccountSwitchBlockScreen } from './AccountSwitchBlockScreen';
import { ClearAccountDialog } from './ClearAccountDialog';
import { CreateAccountScreen } from './CreateAccountScreen';
import { LinkingProgressScreen } from './LinkingProgressScreen';
import { ResetPasswordScreen } from './ResetPasswordScreen';
import { DifferentNumberButton, FormError, FormLinks } from './SignInForm';
import styles from './SignInPage.module.css';
import { SignInStatusPanel } from './SignInStatusPanel';
import { type OnboardingStepId, SignInStepsRibbon } from './SignInStepsRibbon';
import { TelegramCodeScreen } from './TelegramCodeScreen';
import { TelegramPasswordScreen } from './TelegramPasswordScreen';
import { TelegramPhoneScreen } from './TelegramPhoneScreen';

/**
 * Shown in the telegram_closed step, below any flowError that the page puts at the top of the
 * column.
 */
const SESSION_ENDED_MESSAGE =
  'Your Telegram session has ended. Restart Zulvo to sign in again, or clear this device and use a different number.';

/** These forms show the flow's error themselves. */
const accountFormSteps: readonly SignInStep[] = [
  'signup_password',
  'signin_password',
  'forgot_password',
  'reset_password_confirm',
];
/** These screens stay visible while the flow is busy; the others are replaced by a spinner. */
const steadySteps: readonly SignInStep[] = ['phone', 'code', 'signup_password', 'detecting_account'];

/**
 * Steps missing here belong to the account part: the page falls back to 'password', so
 * detecting_account, accept_terms and linking light the third entry. A new Telegram step needs an
 * entry, or the ribbon would jump ahead to the end.
 */
const activeSteps: Partial<Record<SignInStep, OnboardingStepId>> = {
  telegram_auth: 'phone',
  telegram_closed: 'phone',
  phone: 'phone',
  code: 'verify',
  telegram_password: 'verify',
};

interface SignInPageProps {
  controller: SignInController;
  /** Set while the device contains another account's data. */
  blockedMessage: string | null;
}

/** Renders the sign-in flow: the steps on the left, the current screen on the right. */
export function SignInPage({ controller, blockedMessage }: SignInPageProps) {
  // The whole state is selected, so a change anywhere in the store renders the page again and the
  // controlled fields receive their new values.
  const state = useStore(controller.store);
  // The order of the checks below matters: isRestarting wins over busy, and busy replaces a screen
  // only if its step is not in steadySteps. With signin_password and busy set, the form gives way
  // to the spinner; with code it stays mounted and is told that it is busy. On the blocked screen
  // flowError replaces blockedMessage, so a failure while clearing can be read there.
  const { stage, busy, flowError, isRestarting } = state;
  return (
    <>
      {blockedMessage ? (
        <AccountSwitchBlockScreen
          message={flowError ?? blockedMessage}
          busy={busy}
          onClear={() => controller.setClearDialogOpen(true)}
        />
      ) : (
        <div className={styles.page}>
          <SignInStepsRibbon activeStepId={activeSteps[stage.step] ?? 'password'} />
          <main className={styles.stage}>
            <div className={styles.column}>
              {!accountFormSteps.includes(stage.step) && <FormError>{flowError}</FormError>}
              {isRestarting ? (
                <SignInStatusPanel title="Removing this login…" subtitle="Zulvo restarts in a moment." />
              ) : busy && !steadySteps.includes(stage.step) ? (
                <SignInStatusPanel subtitle="This takes a few seconds." />
              ) : (
                screenOf(state, controller)
              )}
            </div>
          </main>
        </div>
      )}
      <ClearAccountDialog
        isOpen={state.clearDialogOpen}
        onClose={() => controller.setClearDialogOpen(false)}
        onConfirm={controller.resetTelegramLogin}
      />
    </>
  );
}

/**
 * Called as a plain function, not rendered as a component, so it must not use hooks. The switch
 * narrows stage, which is why fields such as codeInput can be read only in their own case. A step
 * without a case would return undefined and leave the column empty.
 */
function screenOf(state: SignInState, controller: SignInController): ReactNode {
  const { stage, busy, flowError, resolvedPhoneNumber } = state;
  // The handlers are passed on detached from their objects, so they have to work without being
  // called as methods.
  const { telegram, account, passwordReset, leaveThisNumber: onResetLogin } = controller;
  // Spread into the forms of the four accountFormSteps. The error reaches them this way, so a step
  // that uses this object must also be in that list, or the message would appear twice.
  const form = { resolvedPhoneNumber, error: flowError, onResetLogin };
  // A retry handler is passed only while legalLoadFailed is set; otherwise the screens get
  // undefined and have nothing to retry with.
  const terms = {
    legalDocuments: state.legalDocuments,
    onRetryLegalDocuments: state.legalLoadFailed ? account.loadLegalDocuments : undefined,
  };
  // Adds the button for leaving the number to screens that receive no onResetLogin of their own.
  // It is disabled while busy, so the login cannot be dropped in the middle of a request.
  const withWayOut = (panel: ReactNode) => (
    <>
      {panel}
      <FormLinks>
        <DifferentNumberButton disabled={busy} onClick={onResetLogin} />
      </FormLinks>
    </>
  );

  switch (stage.step) {
    case 'telegram_auth':
      // After an error only the button remains, because a spinner under the message would suggest
      // that the connection is still being made.
      return withWayOut(!flowError && <SignInStatusPanel title="Connecting to Telegram…" />);
    case 'telegram_closed':
      return withWayOut(<FormError>{SESSION_ENDED_MESSAGE}</FormError>);
    // Has no button for a different number, since the number can be edited right here.
    case 'phone':
      return (
        <TelegramPhoneScreen
          phoneNumber={state.phoneInput}
          phoneNumberError={stage.phoneError}
          loading={busy}
          setPhoneNumber={telegram.editPhoneNumber}
          sendPhoneNumber={telegram.submitPhoneNumber}
        />
      );
    case 'code':
      return (
        <TelegramCodeScreen
          code={stage.codeInput}
          codeLength={stage.codeLength}
          deliveryType={stage.deliveryType}
          phoneNumber={stage.phoneNumber}
          busy={busy}
          resending={stage.resending}
          resendDeadline={stage.resendDeadline}
          telegramPhoneNumberCodeError={stage.codeError}
          setCode={telegram.editCode}
          sendPhoneNumberCode={telegram.submitCode}
          onResend={telegram.resendCode}
          onResetLogin={onResetLogin}
        />
      );
    case 'telegram_password':
      return (
        <TelegramPasswordScreen
          password={stage.passwordInput}
          passwordHint={stage.passwordHint}
          errorMessage={stage.passwordError}
          setPassword={telegram.editTelegramPassword}
          sendPassword={telegram.submitTelegramPassword}
          onResetLogin={onResetLogin}
        />
      );
    // Listed in steadySteps, so this panel with its own title stays while busy instead of the
    // general spinner.
    case 'detecting_account':
      return withWayOut(
        <SignInStatusPanel title="Checking your Zulvo account…" subtitle="This takes a few seconds." />,
      );
    case 'accept_terms':
      return withWayOut(<AcceptTermsScreen {...terms} onAccept={account.acceptTerms} />);
    // The two retries differ: retryReadiness is for the user's own request and may start linking
    // again, while retryUnasked may confirm a linked session but starts no new link.
    case 'account_recovery':
      return withWayOut(
        <AccountRecoveryScreen onRetry={account.retryReadiness} onIdleRetry={account.retryUnasked} />,
      );
    case 'linking':
      return withWayOut(<LinkingProgressScreen mode={stage.linkMode} />);
    case 'signup_password':
      return (
        <CreateAccountScreen
          {...form}
          {...terms}
          busy={busy}
          zulvoPassword={stage.zulvoPassword}
          zulvoPasswordConfirm={stage.zulvoPasswordConfirm}
          setZulvoPassword={account.editPassword}
          setZulvoPasswordConfirm={account.editPasswordConfirm}
          onContinue={account.createAccount}
        />
      );
    case 'signin_password':
      return (
        <AccountPasswordScreen
          {...form}
          zulvoPassword={stage.zulvoPassword}
          successMessage={state.successMessage}
          setZulvoPassword={account.editPassword}
          onContinue={account.signInAndVerify}
          onForgotPassword={passwordReset.openForgotPassword}
        />
      );
    case 'forgot_password':
    case 'reset_password_confirm': {
      // Both reset steps share one screen, but only the second has a code, a destination and new
      // passwords in its stage. For forgot_password this is null, so the screen gets 'request', no
      // destination and empty strings, which keep its inputs controlled.
      const confirming = stage.step === 'reset_password_confirm' ? stage : null;
      return (
        <ResetPasswordScreen
          {...form}
          stage={confirming ? 'confirm' : 'request'}
          deliveryDestination={confirming?.destination}
          resetCode={confirming?.resetCode ?? ''}
          newPassword={confirming?.newPassword ?? ''}
          newPasswordConfirm={confirming?.newPasswordConfirm ?? ''}
          setResetCode={passwordReset.editResetCode}
          setNewPassword={passwordReset.editNewPassword}
          setNewPasswordConfirm={passwordReset.editNewPasswordConfirm}
          onRequestCode={passwordReset.requestResetCode}
          onSubmitNewPassword={passwordReset.submitNewPassword}
          onBackToSignIn={passwordReset.backToSignIn}
        />
      );
    }
  }
}
