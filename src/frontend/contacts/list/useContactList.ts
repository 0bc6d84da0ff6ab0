import { useMemo, useRef, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { useFollow, usePageOnline } from '../../foundation/kit';
import { useOrganizationsStore, useUserStore } from '../../foundation/stores';
import { type ContactIntent, contactRowMenuItems, dropNoteDrafts, unsentWordsAbout } from '../detail';
import {
  contactAccessState,
  contactsClient,
  namesById,
  onTablesChanged,
  scopeOf,
  useTelegramUsernames,
  useUserDisplayNames,
} from '../model';

/** The tables whose changes affect a contact's row. */
export const CONTACT_TABLES = [
  'workspace_contacts',
  'contact_projection_state',
  'contact_attribute_options',
  'contact_attribute_projection_state',
];

/** The contact that is open over the list, and what it was opened for. */
interface Opening {
  contactId: string;
  name: string;
  purpose: ContactIntent | 'move';
  /** Increases with every opening. */
  requestId: number;
}

/** The contact that was open until the viewer lost it, with what they had written about it and not posted. */
interface LostContact {
  contactId: string;
  name: string;
  words: string;
}

interface ContactListOptions {
  organizationId: string;
  rows: readonly ContactRecord[];
  /** Whether a contact stays in this list after a change. */
  belongs?(contact: ContactRecord): boolean;
}

export type ContactList = ReturnType<typeof useContactList>;

/** What both lists share: names, menus, and the contact that is open or being moved. */
export function useContactList({ organizationId, rows, belongs = () => true }: ContactListOptions) {
  const userId = useUserStore((state) => state.user_id);
  const currentUserId = userId ? String(userId) : null;
  const subgroups = useOrganizationsStore((state) => state.subgroups);
  const online = usePageOnline();
  const [opening, setOpening] = useState<Opening | null>(null);
  const openings = useRef(0);
  const [lost, setLost] = useState<LostContact | null>(null);

  const { value: current, push: setCurrent } = useFollow<ContactRecord | null>(opening?.contactId, {
    subscribe: ({ refresh }) => onTablesChanged(organizationId, CONTACT_TABLES, refresh),
    read: () => contactsClient.read({ organizationId, contactId: opening!.contactId }),
  });
  if (opening && current === null) lose(opening);
  const opened = opening && (current ?? rows.find(({ id }) => id === opening.contactId));

  const listed = opened ? [...rows, opened] : rows;
  const { displayContact, knownUserIds } = useTelegramUsernames(
    listed.map((contact) => contact.telegramUserId),
  );
  const nameByUserId = useUserDisplayNames(
    rows.flatMap(
      (contact) => contact.knownByUserIds ?? contact.includedPeople.map((person) => person.telegramUserId),
    ),
  );

  function openContact({ id, name }: ContactRecord, purpose: Opening['purpose'] = 'view'): void {
    openings.current += 1;
    setOpening({ contactId: id, name, purpose, requestId: openings.current });
  }

  /** The viewer no longer sees the open contact: whoever caused that, it must not vanish without a word. */
  function lose({ contactId, name }: Opening): void {
    setOpening((now) => (now?.contactId === contactId ? null : now)); // another may have been opened since
    setLost({ contactId, name, words: unsentWordsAbout({ organizationId, contactId }) });
  }

  /** Updates the open contact after a change; null closes it. The rows reload by themselves. */
  function changed(record: ContactRecord | null): void {
    if (!record && opening) lose(opening);
    else if (record && (belongs(record) || unsentWordsAbout(scopeOf(record)))) setCurrent(record);
    else setOpening(null);
  }

  return {
    currentUserId,
    online,
    subgroups,
    subgroupNames: useMemo(() => namesById(subgroups), [subgroups]),
    contacts: useMemo(() => rows.map(displayContact), [rows, displayContact]),
    nameByUserId,
    knownUserIds,
    opened: opening && opened ? { ...opening, contact: displayContact(opened) } : null,
    openContact,
    close: () => setOpening(null),
    changed,
    lost,
    forgetLost() {
      if (lost) dropNoteDrafts({ organizationId, contactId: lost.contactId });
      setLost(null);
    },
    stateOf: (contact: ContactRecord) => contactAccessState(contact, currentUserId, nameByUserId),
    menuOf: (contact: ContactRecord, subgroup?: { onRemove(): void }) =>
      contactRowMenuItems({
        contact,
        online,
        subgroup,
        onOpen: (intent) => openContact(contact, intent),
        onAssignSubgroup: () => openContact(contact, 'move'),
      }),
  };
}
