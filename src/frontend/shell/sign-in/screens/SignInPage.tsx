import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import type { SignInState, SignInStep } from '../flowState';
import type { SignInController } from '../signInController';
import { AcceptTermsScreen } from './AcceptTermsScreen';
import { AccountPasswordScreen } from './AccountPasswordScreen';
import { AccountRecoveryScreen } from './AccountRecoveryScreen';
import { AccountSwitchBlockScreen } from './AccountSwitchBlockScreen';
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

const SESSION_ENDED_MESSAGE =
  'Your Telegram session has ended. Restart Zulvo to sign in again, or clear this device and use a different number.';

/** These forms show the flow's error themselves. */
const accountFormSteps: readonly SignInStep[] = [
  'signup_password',
  'signin_password',
  'forgot_password',
  'reset_password_confirm',
];

export interface SignInPageProps {
  controller: SignInController;
  /** Set while the device holds another account. */
  blockedMessage: string | null;
}

/** Draws the sign-in flow: the steps on the left, the screen that its state calls for on the right. */
export function SignInPage({ controller, blockedMessage }: SignInPageProps) {
  const state = useStore(controller.store);
  if (blockedMessage) {
    return (
      <AccountSwitchBlockScreen
        message={state.flowError ?? blockedMessage}
        busy={state.busy}
        onClear={controller.resetTelegramLogin}
      />
    );
  }
  return (
    <div className={styles.page}>
      <SignInStepsRibbon activeStepId={activeStepOf(state)} />
      <main className={styles.stage}>
        <div className={styles.column}>
          {!accountFormSteps.includes(state.step) && <FormError>{state.flowError}</FormError>}
          {telegramScreen(state, controller) ?? accountScreen(state, controller)}
        </div>
      </main>
    </div>
  );
}

function activeStepOf(state: SignInState): OnboardingStepId {
  if (state.showCodeScreen || state.showPasswordScreen) return 'verify';
  return state.step === 'telegram_auth' ? 'phone' : 'password';
}

function telegramScreen(state: SignInState, { telegram, resetTelegramLogin }: SignInController): ReactNode {
  if (state.showPhoneScreen) {
    return (
      <TelegramPhoneScreen
        phoneNumber={state.phoneInput}
        phoneNumberError={state.phoneError}
        loading={state.busy}
        setPhoneNumber={telegram.editPhoneNumber}
        sendPhoneNumber={telegram.submitPhoneNumber}
      />
    );
  }
  if (state.showCodeScreen) {
    return (
      <TelegramCodeScreen
        code={state.codeInput}
        codeLength={state.codeLength}
        deliveryType={state.deliveryType}
        phoneNumber={state.codePhoneNumber}
        busy={state.busy}
        resending={state.resending}
        resendDeadline={state.resendDeadline}
        telegramPhoneNumberCodeError={state.codeError}
        setCode={telegram.editCode}
        sendPhoneNumberCode={telegram.submitCode}
        onResend={telegram.resendCode}
        onResetLogin={resetTelegramLogin}
      />
    );
  }
  if (!state.showPasswordScreen) return null;
  if (state.busy) return <SignInStatusPanel />;
  return (
    <TelegramPasswordScreen
      password={state.telegramPasswordInput}
      passwordHint={state.passwordHint}
      errorMessage={state.telegramPasswordError}
      setPassword={telegram.editTelegramPassword}
      sendPassword={telegram.submitTelegramPassword}
      onResetLogin={resetTelegramLogin}
    />
  );
}

function accountScreen(state: SignInState, controller: SignInController): ReactNode {
  const { account, passwordReset, resetTelegramLogin } = controller;
  const form = {
    resolvedPhoneNumber: state.resolvedPhoneNumber,
    error: state.flowError,
    onResetLogin: resetTelegramLogin,
  };
  const terms = {
    legalDocuments: state.legalDocuments,
    onRetryLegalDocuments: state.legalLoadFailed ? account.loadLegalDocuments : undefined,
  };
  const withWayOut = (panel: ReactNode) => (
    <>
      {panel}
      <FormLinks>
        <DifferentNumberButton onClick={resetTelegramLogin} />
      </FormLinks>
    </>
  );
  if (state.busy && state.step !== 'signup_password') return <SignInStatusPanel />;

  switch (state.step) {
    case 'telegram_auth':
      if (state.hasTelegramClosed) return withWayOut(<FormError>{SESSION_ENDED_MESSAGE}</FormError>);
      return withWayOut(!state.flowError && <SignInStatusPanel title="Connecting to Telegram…" />);
    case 'detecting_account':
      return withWayOut(
        <SignInStatusPanel title="Checking your Zulvo account…" subtitle="This takes a few seconds." />,
      );
    case 'account_recovery':
      if (state.mustAcceptLegal)
        return withWayOut(<AcceptTermsScreen {...terms} onAccept={account.acceptTerms} />);
      return withWayOut(<AccountRecoveryScreen onRetry={account.retryReadiness} />);
    case 'linking':
      return withWayOut(<LinkingProgressScreen mode={state.linkMode} />);
    case 'signup_password':
      return (
        <CreateAccountScreen
          {...form}
          {...terms}
          busy={state.busy}
          zulvoPassword={state.zulvoPassword}
          zulvoPasswordConfirm={state.zulvoPasswordConfirm}
          setZulvoPassword={account.editPassword}
          setZulvoPasswordConfirm={account.editPasswordConfirm}
          onContinue={account.createAccount}
        />
      );
    case 'signin_password':
      return (
        <AccountPasswordScreen
          {...form}
          zulvoPassword={state.zulvoPassword}
          successMessage={state.successMessage}
          setZulvoPassword={account.editPassword}
          onContinue={account.signInAndVerify}
          onForgotPassword={passwordReset.openForgotPassword}
        />
      );
    case 'forgot_password':
    case 'reset_password_confirm':
      return (
        <ResetPasswordScreen
          {...form}
          stage={state.step === 'forgot_password' ? 'request' : 'confirm'}
          deliveryDestination={state.resetDelivery?.destination}
          resetCode={state.resetCode}
          newPassword={state.newPassword}
          newPasswordConfirm={state.newPasswordConfirm}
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
