/** Guards that decide whether the routes are shown. */
import { type ReactNode, useState } from 'react';
import { Navigate, Outlet } from 'react-router';
import type * as Td from 'tdlib-types';
import { paths } from '../../foundation/routes';
import {
  type AccountCleanup,
  useAccountLifecycle,
  useAuth,
  useOpenSessionsStore,
} from '../../foundation/session';
import { Button, FullPageSpinner, Text } from '../../foundation/ui';
import { useTelegramUpdate } from '../../telegram/data';
import { SignInFlow } from '../sign-in';
import { OpenSessionsNotice } from './OpenSessionsNotice';
import { TelegramSessionEnded } from './TelegramSessionEnded';
import { WindowNotice } from './WindowNotice';

/**
 * Replaces all routes while the device is being cleaned up or contains another account's data, and after a
 * sign-out that did not reach the servers.
 */
export function CleanupGate({ children }: { children: ReactNode }) {
  const { accountCleanup, accountSwitchBlockedMessage, retryAccountCleanup } = useAuth();
  const openSessions = useOpenSessionsStore((state) => state.notice);
  if (openSessions) return <OpenSessionsNotice {...openSessions} />;
  if (accountCleanup) return <CleanupStatus cleanup={accountCleanup} onRetry={retryAccountCleanup} />;
  return accountSwitchBlockedMessage ? <SignInFlow /> : children;
}

function CleanupStatus({ cleanup, onRetry }: { cleanup: AccountCleanup; onRetry(): Promise<void> }) {
  if (cleanup.busy) return <WindowNotice busy title="Finishing device cleanup…" />;
  const retry = () => void onRetry().catch(() => {}); // a failure is reported in the clean-up's state
  return (
    <WindowNotice title={cleanup.error}>
      <Button onClick={retry}>Retry cleanup</Button>
    </WindowNotice>
  );
}

export function GuestRoute() {
  return useAuth().isAuthenticated ? <Navigate to={paths.chats} replace /> : <Outlet />;
}

/** Renders its routes only for a fully signed-in user with an active account. */
export function ProtectedRoute() {
  const { isAuthenticated, isVerified, isTelegramAuthenticated, verificationPath } = useAuth();
  const { lifecycle, active, retryOpening } = useAccountLifecycle();
  const hasTelegramLeft = useHasTelegramLeft(lifecycle.state === 'active' || lifecycle.state === 'locked');

  if (isAuthenticated && !isVerified) return <Navigate to={verificationPath} replace />;
  if (!isAuthenticated || !isTelegramAuthenticated || lifecycle.state === 'blocked-mismatch') {
    return <Navigate to={paths.telegramSignIn} replace />;
  }
  if (hasTelegramLeft) return <TelegramSessionEnded />;
  if (active) return <Outlet />;
  if (lifecycle.state === 'resetting') return <WindowNotice busy title="Signing out…" />;
  return retryOpening ? <NotOpened onRetry={retryOpening} /> : <FullPageSpinner />;
}

function NotOpened({ onRetry }: { onRetry(): void }) {
  return (
    <WindowNotice title="Zulvo could not verify your account">
      <Text color="secondary">Your login has been preserved.</Text>
      <Button onClick={onRetry}>Retry</Button>
    </WindowNotice>
  );
}

const signedOutStates: ReadonlyArray<Td.AuthorizationState['_']> = [
  'authorizationStateLoggingOut',
  'authorizationStateWaitPhoneNumber',
];

/** Whether Telegram ended the session unexpectedly, and not because of a reset or a quit. */
function useHasTelegramLeft(isExpectedToLast: boolean): boolean {
  const [hasLeft, setHasLeft] = useState(false);
  useTelegramUpdate(
    'updateAuthorizationState',
    isExpectedToLast ? 'all' : null,
    ({ authorization_state }) => {
      if (signedOutStates.includes(authorization_state._)) setHasLeft(true);
      else if (authorization_state._ === 'authorizationStateReady') setHasLeft(false);
    },
  );
  return hasLeft;
}
