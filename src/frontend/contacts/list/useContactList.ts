import { useMemo, useRef, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { useLatest, usePageOnline, useScopeGuard } from '../../foundation/kit';
import { useOrganizationsStore, useUserStore } from '../../foundation/stores';
import { type ContactIntent, contactRowMenuItems } from '../detail';
import {
  contactAccessState,
  contactsClient,
  namesById,
  useTelegramUsernames,
  useUserDisplayNames,
} from '../model';

interface Selection {
  contact: ContactRecord;
  intent: ContactIntent;
  intentRequestId: number;
}

export type ContactList = ReturnType<typeof useContactList>;

/** What both lists keep: their rows, the opened contact and the one being moved. `belongs` tells who stays listed. */
export function useContactList(belongs: (contact: ContactRecord) => boolean = () => true) {
  const userId = useUserStore((state) => state.user_id);
  const currentUserId = userId ? String(userId) : null;
  const subgroups = useOrganizationsStore((state) => state.subgroups);
  const online = usePageOnline();
  const [rows, setRows] = useState<readonly ContactRecord[]>([]);
  const [selection, setSelection] = useState<Selection | null>(null);
  const [moving, setMoving] = useState<ContactRecord | null>(null);
  const latestSelection = useLatest(selection);
  const openings = useRef(0);
  const rereads = useScopeGuard();

  const listed = selection ? [...rows, selection.contact] : rows;
  const { displayContact, knownUserIds } = useTelegramUsernames(
    listed.map((contact) => contact.telegramUserId),
  );
  const nameByUserId = useUserDisplayNames(
    rows.flatMap(
      (contact) => contact.knownByUserIds ?? contact.includedPeople.map((person) => person.telegramUserId),
    ),
  );

  function reselect(contactId: string, record: ContactRecord | null): void {
    setSelection((held) => (held?.contact.id === contactId ? record && { ...held, contact: record } : held));
  }

  /** Takes a changed record; null when the contact is gone. */
  function changed(contactId: string, record: ContactRecord | null): void {
    const kept = record && belongs(record) ? record : null;
    setRows((held) => held.flatMap((row) => (row.id === contactId ? (kept ?? []) : row)));
    reselect(contactId, kept);
  }

  function openContact(contact: ContactRecord, intent: ContactIntent = 'view'): void {
    openings.current += 1;
    setSelection({ contact, intent, intentRequestId: openings.current });
  }

  return {
    currentUserId,
    online,
    subgroups,
    subgroupNames: useMemo(() => namesById(subgroups), [subgroups]),
    contacts: useMemo(() => rows.map(displayContact), [rows, displayContact]),
    nameByUserId,
    knownUserIds,
    selection: selection && { ...selection, contact: displayContact(selection.contact) },
    openContact,
    closeContact: () => setSelection(null),
    moving,
    endMove: () => setMoving(null),
    changed,
    stateOf: (contact: ContactRecord) => contactAccessState(contact, currentUserId, nameByUserId),
    menuOf: (contact: ContactRecord, subgroup?: { onRemove(): void }) =>
      contactRowMenuItems({
        contact,
        online,
        subgroup,
        onOpen: (intent) => openContact(contact, intent),
        onAssignSubgroup: () => setMoving(contact),
      }),

    /** Shows records that were read: in place of the rows, or merged into them. */
    show(records: readonly ContactRecord[], merge = false): void {
      setRows((held) =>
        merge ? [...new Map([...held, ...records].map((row) => [row.id, row])).values()] : records,
      );
      setSelection((held) => {
        const contact = held && records.find(({ id }) => id === held.contact.id);
        return held && contact ? { ...held, contact } : held;
      });
    },

    rereadSelected(): void {
      const contact = latestSelection.current?.contact;
      if (!contact) return;
      const isLatest = rereads.beginLatest();
      contactsClient.read(contact).then(
        (record) => isLatest() && reselect(contact.id, record),
        // The drawer keeps the record that it has.
        () => {},
      );
    },

    async assignSubgroup(contact: ContactRecord, subgroupId: string | null): Promise<void> {
      changed(contact.id, await contactsClient.setSubgroup(contact, subgroupId));
    },
  };
}
