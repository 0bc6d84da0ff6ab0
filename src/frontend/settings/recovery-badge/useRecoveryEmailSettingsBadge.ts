import { useEffect } from 'react';
import { usePageOnline } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useAuth, useRecoveryEmailStore } from '../../foundation/session';

/** True if there is definitely no verified address. A failed read is repeated when the network returns. */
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

  return isSignedIn && isUnverified;
}
