/*
 * Subscribes to one contact's detail in the main process and gives React the newest snapshot that
 * belongs to the current viewer, workspace and contact. The reply to the subscription and the
 * later change events pass through the same acceptance check. The subscription id lives in a ref,
 * so that the effects and the retry address whichever watch is current. A different workspace,
 * contact or viewer ends the watch and begins another, whereas showing or hiding the notes only
 * sends an update to it.
 */
import { useEffect, useRef, useState } from 'react';
import type { ContactDetailSnapshot } from '../../../shared/contact-requests';
import { useLatest } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useUserStore } from '../../foundation/stores';

const report = logFailureAs('Contact presentation unavailable:');

/** The workspace's members and the contact's notes, as the main process keeps them up to date. */
export function useContactDetailWatch(organizationId: string, contactId: string, notesVisible: boolean) {
  const viewerId = String(useUserStore((state) => state.user_id));
  const [accepted, setAccepted] = useState<ContactDetailSnapshot | null>(null);
  const subscription = useRef<string>(null);
  const showsNotes = useLatest(notesVisible);

  useEffect(() => {
    const { contacts, account } = window.zulvo;
    let revision = -1;

    function take(subscriptionId: string, snapshot: ContactDetailSnapshot): void {
      const isOwn =
        snapshot.viewerId === viewerId &&
        snapshot.organizationId === organizationId &&
        snapshot.contactId === contactId;
      // The reply and the events can arrive in either order: once revision 4 is accepted, a late 3
      // or a second 4 is dropped.
      if (subscriptionId !== subscription.current || !isOwn || snapshot.revision <= revision) return;
      revision = snapshot.revision;
      setAccepted(snapshot);
    }

    function unwatch(): void {
      // Unwatching fails only when the account has been closed, which has ended the watch already.
      if (subscription.current) contacts.unwatchDetail(subscription.current).catch(() => {});
      subscription.current = null;
    }

    function watch(): void {
      unwatch();
      const subscriptionId = crypto.randomUUID();
      subscription.current = subscriptionId;
      // Without this reset, a new subscription whose numbering starts lower would have its
      // snapshots refused.
      revision = -1;
      contacts
        .watchDetail({ organizationId, contactId, subscriptionId, notesVisible: showsNotes.current })
        .then(
          (snapshot) => take(subscriptionId, snapshot),
          (error) => subscription.current === subscriptionId && report(error),
        );
    }

    function end(): void {
      unwatch();
      setAccepted(null);
    }

    const stopDetail = contacts.onDetailChanged((event) => take(event.subscriptionId, event.snapshot));
    const stopAccount = account.onStateChanged(({ state }) => (state === 'active' ? watch() : end()));
    watch();
    return () => {
      stopDetail();
      stopAccount();
      end();
    };
  }, [organizationId, contactId, viewerId, showsNotes]);

  const announced = useRef(notesVisible);
  useEffect(() => {
    // Nothing is sent on the first run, because the watch was opened with this same value.
    if (announced.current === notesVisible) return;
    announced.current = notesVisible;
    const subscriptionId = subscription.current;
    if (subscriptionId)
      window.zulvo.contacts.setDetailVisibility({ subscriptionId, notesVisible }).catch(report);
  }, [notesVisible]);

  // The state can still hold the previous contact's snapshot until the effect has run again, so
  // ownership is checked at every render too.
  return {
    snapshot: accepted?.contactId === contactId && accepted.viewerId === viewerId ? accepted : null,
    retry() {
      if (subscription.current) window.zulvo.contacts.retryDetail(subscription.current).catch(report);
    },
  };
}
