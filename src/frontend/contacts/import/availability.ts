/*
 * Follows whether a viewer may import into a workspace, and turns the latest snapshot into what
 * the control that opens the dialog may do. The hook hands `useFollow` a source that reads a
 * snapshot through `watchImport` and takes later ones from change events. `contactImportGate` then
 * combines the snapshot with the connection state.
 */
import type { ContactImportAvailability } from '../../../shared/people-directory';
import { type FollowSource, useFollow } from '../../foundation/kit';

const CHECKING = 'Checking import availability…';

/**
 * Used when following fails before any snapshot arrives. Access is `unresolved` rather than
 * `denied`, so the gate shows the error instead of hiding the control.
 */
const UNCHECKED = {
  revision: 0,
  access: 'unresolved',
  canImport: false,
  canOpen: false,
  canSubmit: false,
  readiness: 'partial',
  refreshing: false,
  candidateRevision: null,
  error: 'Could not check import availability.',
} as const;

function availabilitySource(organizationId: string): FollowSource<ContactImportAvailability> {
  const { contacts } = window.zulvo;
  // Ties the events to the watch started by `read`; events of other subscriptions are ignored.
  const subscriptionId = crypto.randomUUID();
  return {
    subscribe({ push }) {
      const unsubscribe = contacts.onImportChanged((event) => {
        if (event.subscriptionId === subscriptionId) push(event.snapshot);
      });
      return () => {
        unsubscribe();
        // If unwatching fails, the watch ends when the window closes.
        contacts.unwatchImport(subscriptionId).catch(() => {});
      };
    },
    read: () => contacts.watchImport({ subscriptionId, organizationId }),
    // Equal revisions are not newer: with 5 held, 4 and 5 are rejected and 6 is accepted.
    isNewer: (next, held) => next.revision > held.revision,
  };
}

/** Whether the viewer can import into the workspace now; null until that is known. */
export function useContactImportAvailability(
  organizationId: string | null,
  viewerId: string | null,
  enabled = true,
): ContactImportAvailability | null {
  const isWatched = enabled && organizationId && viewerId;
  const { value, error } = useFollow(
    isWatched ? `${organizationId}:${viewerId}` : null,
    availabilitySource(organizationId ?? ''),
  );
  if (!isWatched) return null;
  if (!value) return error ? { ...UNCHECKED, organizationId, viewerId } : null;
  // A snapshot that names no viewer is accepted; one for a different viewer counts as not known
  // yet.
  return (value.viewerId ?? viewerId) === viewerId ? value : null;
}

export interface ContactImportGate {
  hidden: boolean;
  /** Why the dialog cannot be opened. */
  reason: string | null;
  canOpen: boolean;
}

/**
 * The order of checks matters: lost permission hides the control even when offline, and being
 * offline takes precedence over an unresolved check.
 */
export function contactImportGate(
  snapshot: ContactImportAvailability | null,
  online: boolean,
): ContactImportGate {
  const closed = (reason: string, hidden = false) => ({ hidden, reason, canOpen: false });
  if (snapshot?.access === 'denied' || (snapshot?.access === 'allowed' && !snapshot.canImport))
    return closed('You no longer have permission to import contacts.', true);
  if (!online) return closed('Reconnect to import contacts.');
  if (!snapshot || snapshot.access === 'unresolved') return closed(snapshot?.error ?? CHECKING);
  return snapshot.canOpen ? { hidden: false, reason: null, canOpen: true } : closed('Updating contacts…');
}
