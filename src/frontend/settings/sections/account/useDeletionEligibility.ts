/*
 * Keeps a component informed of whether the account can be deleted, for as long as it is mounted.
 * The effect listens for snapshots under a fresh id and asks for the watch with that id; accepted
 * snapshots set all three states.
 */
import { useEffect, useState } from 'react';
import type { AccountDeletionEligibility } from '../../../../shared/workspace-commands';

const CHECK_FAILED = 'Could not check whether your account can be deleted.';

/** Whether the account may be deleted, kept current. */
export function useDeletionEligibility() {
  const [eligibility, setEligibility] = useState<AccountDeletionEligibility | null>(null);
  const [checking, setChecking] = useState(true);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    const { orgs } = window.zulvo;
    const id = crypto.randomUUID();
    let revision = -1;
    const unsubscribe = orgs.onDeletionEligibility(({ subscriptionId, snapshot }) => {
      // Drops events of other subscriptions and snapshots that are repeated or late. Starting at
      // -1 lets revision 0 through.
      if (subscriptionId !== id || snapshot.revision <= revision) return;
      revision = snapshot.revision;
      setEligibility(snapshot.value);
      // Stays true after a failed check, since another attempt follows.
      setChecking(snapshot.refreshing || Boolean(snapshot.error) || !snapshot.value);
      setError(snapshot.error ? `${CHECK_FAILED} Retrying automatically…` : null);
    });
    // Requested after the listener is in place, so that the first snapshot is not missed.
    orgs.watchDeletionEligibility(id).catch(() => setError(CHECK_FAILED));
    return () => {
      unsubscribe();
      orgs.unwatchDeletionEligibility(id).catch(() => {}); // the watch ends when the window is closed
    };
  }, []);

  return { eligibility, checking, error, setEligibility };
}
