import { useEffect } from 'react';
import { usePageOnline } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import {
  RECOVERY_EMAIL_STATUS_EVENT,
  type RecoveryEmailChange,
  useAuth,
  useRecoveryEmailStore,
} from '../../foundation/session';

function takeChange(event: Event): void {
  const { detail } = event as CustomEvent<RecoveryEmailChange | null>;
  if (detail?.status) useRecoveryEmailStore.getState().setRecoveryEmailStatus(detail.status, detail.email);
}

/** True while it is known that there is no verified address. A failed read is repeated on coming online. */
export function useRecoveryEmailSettingsBadge(): boolean {
  const { isAuthenticated, isTelegramAuthenticated } = useAuth();
  const isSignedIn = isAuthenticated && isTelegramAuthenticated;
  const isOnline = usePageOnline();
  const isUnverified = useRecoveryEmailStore((state) => state.isLoaded && !state.isVerified);

  useEffect(() => {
    if (!isSignedIn || !isOnline) return;
    const { load } = useRecoveryEmailStore.getState();
    load().catch(logFailureAs('RecoveryEmailSettingsBadge: failed to load recovery email status'));
  }, [isSignedIn, isOnline]);

  useEffect(() => {
    // A listener of its own, because the same function added twice is removed by the first to leave.
    const listener = (event: Event) => takeChange(event);
    window.addEventListener(RECOVERY_EMAIL_STATUS_EVENT, listener);
    return () => window.removeEventListener(RECOVERY_EMAIL_STATUS_EVENT, listener);
  }, []);

  return isSignedIn && isUnverified;
}
