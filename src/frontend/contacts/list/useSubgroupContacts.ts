import { useEffect, useEffectEvent, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { useAsyncAction, useFollow } from '../../foundation/kit';
import { contactsClient, describeContactError, describeFailures, onTablesChanged } from '../model';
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
  { id, organizationId }: ContactSubgroup,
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
    belongs: (contact) => contact.subgroupId === id,
  });
  // Separate from the load error, because every change triggers a load, which would clear the message.
  const [report, setReport] = useState<string | null>(null);

  // Read once per opening, so that the candidates do not change while the user is choosing.
  const candidates = useFollow(addOpen ? id : null, {
    async read() {
      setReport(null);
      const all = await contactsClient.readAll(organizationId);
      return all.filter(
        (contact) =>
          contact.subgroupId !== id &&
          contact.capabilityFreshness !== 'missing' &&
          contact.viewerCapabilities.assignableSubgroupIds.includes(id),
      );
    },
  });
  const giveUpAdding = useEffectEvent((error: unknown) => {
    setReport(describeContactError(error));
    onAddClose();
  });
  useEffect(() => {
    if (candidates.error) giveUpAdding(candidates.error);
  }, [candidates.error]);

  const adding = useAsyncAction(
    async (contactIds: string[]) => {
      const names = new Map(candidates.value?.map((contact) => [contact.id, contact.name]));
      const { failures } = await contactsClient.assignMany(organizationId, contactIds, id);
      void rows.refresh();
      if (failures.length > 0)
        setReport(
          `${contactIds.length - failures.length} added; ${failures.length} failed and can be retried. ${describeFailures(failures, names)}`,
        );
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
    addCandidates: candidates.value,
    adding,
    removeFromSubgroup: (contact: ContactRecord) => run(contactsClient.setSubgroup(contact, null)),
    openMessage: (contact: ContactRecord) => run(contactsClient.message(contact.telegramUserId)),
  };
}
