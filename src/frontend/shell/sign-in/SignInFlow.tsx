import { useEffect, useState } from 'react';
import { Navigate } from 'react-router';
import { useStore } from 'zustand';
import { paths } from '../../foundation/routes';
import { isFullySignedIn, useAuth, useAuthController } from '../../foundation/session';
import { FullPageLoader, lazyScreen } from '../../foundation/ui';
import type { SignInState } from './flowState';
import { SignInController } from './signInController';
import { createSignInServices } from './signInServices';

const SignInPage = lazyScreen(async () => (await import('./screens/SignInPage')).SignInPage);

const hasNothingToShow = ({ stage, flowError }: SignInState) => stage.step === 'telegram_auth' && !flowError;

/** Runs the sign-in flow, and navigates to the chats once it has succeeded. */
export function SignInFlow() {
  const auth = useAuth();
  const authController = useAuthController();
  const [controller] = useState(() => new SignInController(createSignInServices(authController)));
  const isQuiet = useStore(controller.store, hasNothingToShow);
  useEffect(() => controller.start(), [controller]);

  const { accountSwitchBlockedMessage } = auth;
  if (!accountSwitchBlockedMessage && isFullySignedIn(auth)) return <Navigate to={paths.chats} replace />;
  // A stored session is confirmed without a form, so the sign-in screens need not be loaded.
  if (auth.isAuthenticated && isQuiet) return <FullPageLoader />;
  return <SignInPage controller={controller} blockedMessage={accountSwitchBlockedMessage} />;
}
