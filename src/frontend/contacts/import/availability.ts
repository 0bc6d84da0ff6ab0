import { useEffect, useState } from 'react';
import type { ContactImportAvailability } from '../../../shared/people-directory';

const CHECKING = 'Checking import availability…';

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

/** Whether the viewer can import into the workspace now; null until that is known. */
export function useContactImportAvailability(
  organizationId: string | null,
  viewerId: string | null,
  enabled = true,
): ContactImportAvailability | null {
  const [shown, setShown] = useState<ContactImportAvailability | null>(null);

  useEffect(() => {
    if (!enabled || !organizationId || !viewerId) return;
    const { contacts } = window.zulvo;
    const subscriptionId = crypto.randomUUID();
    let isOpen = true;
    let revision = -1;
    const take = (snapshot: ContactImportAvailability) => {
      const isOwn =
        snapshot.organizationId === organizationId && (snapshot.viewerId ?? viewerId) === viewerId;
      if (!isOpen || !isOwn || snapshot.revision <= revision) return;
      revision = snapshot.revision;
      setShown(snapshot);
    };
    const unsubscribe = contacts.onImportChanged((event) => {
      if (event.subscriptionId === subscriptionId) take(event.snapshot);
    });
    contacts
      .watchImport({ subscriptionId, organizationId })
      .then(take, () => take({ ...UNCHECKED, organizationId, viewerId }));
    return () => {
      isOpen = false;
      unsubscribe();
      setShown(null);
      // If unwatching fails, the watch ends when the window closes.
      contacts.unwatchImport(subscriptionId).catch(() => {});
    };
  }, [organizationId, viewerId, enabled]);

  return shown?.organizationId === organizationId ? shown : null;
}

export interface ContactImportGate {
  hidden: boolean;
  /** Why the dialog cannot be opened. */
  reason: string | null;
  canOpen: boolean;
}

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
