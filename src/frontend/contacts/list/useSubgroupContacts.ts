/*
 * Keeps the contacts of one subgroup up to date and runs the dialog that adds more of them. The
 * rows and the dialog's candidates are both read again whenever a contact table changes, so
 * commands need not patch the list themselves. Opening the dialog starts a read of the whole
 * workspace, from which a fixed set of candidates is taken once. Failures of commands end up in
 * one report, which takes precedence over a load error.
 */
import { useContext, useEffect, useEffectEvent, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { formatCount } from '../../foundation/format';
import { announce, useAsyncAction, useFollow, useScopeGuard } from '../../foundation/kit';
import { guardSession } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';
import {
  contactsClient,
  describeContactError,
  describeFailures,
  onTablesChanged,
  useContactWorkflows,
} from '../model';
import { CONTACT_TABLES, useContactList } from './useContactList';

const NO_ROWS: readonly ContactRecord[] = [];

export interface ContactSubgroup {
  id: string;
  organizationId: string;
  name: string;
}

export type SubgroupContactList = ReturnType<typeof useSubgroupContacts>;

/** The contacts of one subgroup; its view must be keyed by the subgroup. */
export function useSubgroupContacts(
  { id, organizationId, name }: ContactSubgroup,
  addOpen: boolean,
  onAddClose: () => void,
) {
  const rows = useFollow<readonly ContactRecord[]>(id, {
    subscribe: ({ refresh }) => onTablesChanged(organizationId, CONTACT_TABLES, refresh),
    read: () => contactsClient.readAll(organizationId, id),
  });
  const list = useContactList({
    organizationId,
    rows: rows.value ?? NO_ROWS,
    // `changed` in `useContactList` asks this: an open contact that was moved to another subgroup
    // is closed, unless unsent words about it remain.
    belongs: (contact) => contact.subgroupId === id,
  });
  // Separate from the load error, because every change triggers a load, which would clear the message.
  const [report, setReport] = useState<string | null>(null);

  const workflows = useContactWorkflows(addOpen);
  const panel = useScopeGuard();
  const toasts = useContext(ToastContext);

  const followed = useFollow(addOpen ? id : null, {
    subscribe: ({ refresh }) => onTablesChanged(organizationId, CONTACT_TABLES, refresh),
    async read() {
      const all = await contactsClient.readAll(organizationId);
      return all.filter(
        (contact) =>
          contact.capabilityFreshness !== 'missing' &&
          contact.viewerCapabilities.assignableSubgroupIds.includes(id),
      );
    },
  });
  // While the user is choosing, nobody joins the candidates, but those who are moved or hidden leave them.
  const [offeredIds, setOfferedIds] = useState<ReadonlySet<string> | null>(null);
  // These states are set during render, so React renders again before it shows anything. Each
  // condition is false once its setter has run, which prevents an endless loop. Clearing the set
  // on close lets the next opening take a new one.
  if (!addOpen && offeredIds) setOfferedIds(null);
  if (addOpen && followed.value && !offeredIds) {
    const offered = followed.value.filter(({ subgroupId }) => subgroupId !== id);
    setOfferedIds(new Set(offered.map((contact) => contact.id)));
    setReport(null);
  }
  const candidates = offeredIds
    ? followed.value?.filter((contact) => offeredIds.has(contact.id) && contact.subgroupId !== id)
    : undefined;
  const giveUpAdding = useEffectEvent((error: unknown) => {
    setReport(describeContactError(error));
    onAddClose();
  });
  // Only a load that has no value to show closes the dialog; when a later refresh fails, the
  // earlier candidates stay.
  useEffect(() => {
    if (followed.error && !followed.value) giveUpAdding(followed.error);
  }, [followed.error, followed.value]);

  const adding = useAsyncAction(
    async (contacts: readonly ContactRecord[]) => {
      const isShown = panel.begin();
      const inSession = guardSession();
      const names = new Map(contacts.map((contact) => [contact.id, contact.name]));
      // Closing the dialog changes `addOpen`, which abandons the workflow but leaves this call
      // waiting for its result, so the lines below may run when the dialog is gone.
      const { failures } = await workflows.run({
        kind: 'assign',
        organizationId,
        contactIds: contacts.map((contact) => contact.id),
        subgroupId: id,
        seenIn: Object.fromEntries(contacts.map((contact) => [contact.id, contact.subgroupId])),
      });
      void rows.refresh();
      if (failures.length === 0) announce(`${formatCount(contacts.length, 'contact')} added`);
      else {
        // Failures of single contacts arrive in the result and are not thrown. With 5 chosen and 2
        // failed, the text starts with "3 added; 2 failed".
        const body = `${contacts.length - failures.length} added; ${failures.length} failed and can be retried. ${describeFailures(failures, names)}`;
        if (isShown()) setReport(body);
        else if (inSession())
          toasts?.show({ variant: 'error', title: `Contacts missing in ${name}`, body, duration: 0 });
      }
    },
    { scope: addOpen, describeError: describeContactError, onSuccess: onAddClose },
  );

  /** Runs a row's command; a failure is shown above the list. */
  function run(command: Promise<unknown>): void {
    setReport(null);
    command.catch((error) => setReport(describeContactError(error)));
  }

  return {
    ...list,
    loading: rows.loading,
    message: report ?? (rows.error ? describeContactError(rows.error) : null),
    /** Undefined while the add dialog is closed. */
    addCandidates: candidates,
    adding,
    // The record that `setSubgroup` returns is not used, because the table change brings the new
    // rows.
    removeFromSubgroup: (contact: ContactRecord) => run(contactsClient.setSubgroup(contact, null)),
    openMessage: (contact: ContactRecord) => run(contactsClient.message(contact.telegramUserId)),
  };
}
