import { useEffect, useEffectEvent, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { follow, useAsyncAction, useFollow } from '../../foundation/kit';
import {
  contactsClient,
  describeContactError,
  fetchSubgroupContacts,
  onTablesChanged,
  useWorkspaceContactsStore,
} from '../model';
import { useContactList } from './useContactList';

const LIST_TABLES = ['workspace_contacts', 'contact_attribute_options'];

export interface ContactSubgroup {
  id: string;
  organizationId: string;
  name: string;
}

/** The contacts of one subgroup; its view must be keyed by the subgroup. */
export function useSubgroupContacts(
  { id, organizationId }: ContactSubgroup,
  addOpen: boolean,
  onAddClose: () => void,
) {
  const list = useContactList((contact) => contact.subgroupId === id);
  const [loading, setLoading] = useState(true);
  const [loadError, setLoadError] = useState<string | null>(null);
  // Apart from the error of a load, because every change causes a load, which would wipe out its own report.
  const [report, setReport] = useState<string | null>(null);

  const onLoaded = useEffectEvent((contacts: ContactRecord[] | null, error?: unknown) => {
    if (contacts) list.show(contacts);
    list.rereadSelected();
    setLoadError(contacts ? null : describeContactError(error));
    setLoading(false);
  });
  useEffect(() => {
    const follower = follow(
      {
        subscribe: ({ refresh }) => onTablesChanged(organizationId, LIST_TABLES, refresh),
        read: () => fetchSubgroupContacts(organizationId, id),
      },
      (contacts) => onLoaded(contacts),
      (error) => onLoaded(null, error),
    );
    return () => follower.dispose();
  }, [organizationId, id]);

  // Read once for each opening: the people on offer do not change under the user's hands.
  const candidates = useFollow(addOpen ? id : null, {
    async read() {
      setReport(null);
      const all = await useWorkspaceContactsStore.getState().ensureAll(organizationId);
      return all.filter(
        (contact) =>
          contact.subgroupId !== id &&
          contact.capabilityFreshness === 'fresh' &&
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
      const { contacts, failures } = await contactsClient.assignMany(organizationId, contactIds, id);
      list.show(contacts, true);
      if (failures.length > 0)
        setReport(
          `${contactIds.length - failures.length} added; ${failures.length} failed and can be retried.`,
        );
    },
    { scope: addOpen, describeError: describeContactError, onSuccess: onAddClose },
  );

  return {
    ...list,
    loading,
    message: report ?? loadError,
    /** Undefined while the add dialog is closed. */
    addCandidates: candidates.value,
    adding,
    removeFromSubgroup(contact: ContactRecord) {
      setReport(null);
      list.assignSubgroup(contact, null).catch((error) => setReport(describeContactError(error)));
    },
  };
}
