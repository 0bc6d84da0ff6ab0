/*
 * Turns a contact and the user's unsaved edits into a draft, and a draft back into the changes to
 * send. Label edits are kept as additions and removals, not as a finished list, so what colleagues
 * do to the stored list meanwhile shows through. `editsBetween` records such edits, `withEdits`
 * replays them on whatever list is stored now, and `draftOf` does so for a whole contact.
 * `changesOf` then compares the draft with the contact.
 */
import { namesOf } from '../../../shared/contact-names';
import type {
  ContactAttributeOption,
  ContactAttributeType,
  ContactRecord,
} from '../../../shared/contact-records';
import type { ContactChanges } from '../../../shared/contact-requests';

/** The contact's fields that hold its labels of each type. */
export const LABEL_FIELDS = {
  company: { title: 'Company', labels: 'companies', ids: 'companyOptionIds' },
  position: { title: 'Position', labels: 'positions', ids: 'positionOptionIds' },
} as const;

export const LABEL_TYPES: readonly ContactAttributeType[] = ['company', 'position'];

/**
 * `rev` may be absent; `refreshLabels` then lets any record with the same id replace the name and
 * status.
 */
export interface DraftLabel {
  id: string;
  name: string;
  status: string;
  rev?: string;
}

export interface ContactDraft {
  firstName: string;
  lastName: string;
  company: readonly DraftLabel[];
  position: readonly DraftLabel[];
  subgroupId: string | null;
}

/** The user's additions to a list and removals from it. All other items follow the stored list. */
export interface ListEdits<Item extends { id: string }> {
  added: readonly Item[];
  removedIds: readonly string[];
}

export const NO_LIST_EDITS = { added: [], removedIds: [] };

const without = <Item extends { id: string }>(items: readonly Item[], ids: readonly string[]) =>
  items.filter(({ id }) => !ids.includes(id));
const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id);

/**
 * With held [a, b] and wanted [b, c] this gives added [c] and removedIds [a]; b is in both and is
 * not recorded.
 */
export function editsBetween<Item extends { id: string }>(
  held: readonly Item[],
  wanted: readonly Item[],
): ListEdits<Item> {
  return { added: without(wanted, idsOf(held)), removedIds: idsOf(without(held, idsOf(wanted))) };
}

export function withEdits<Item extends { id: string }>(
  held: readonly Item[],
  { added, removedIds }: ListEdits<Item> = NO_LIST_EDITS,
): Item[] {
  // Added items that are already held are skipped, so a label that a colleague has added too does
  // not appear twice. With added [c] and removedIds [a], a stored list of [a, b, d] becomes [b, d,
  // c].
  return [...without(held, removedIds), ...without(added, idsOf(held))];
}

/** The user's changes; an absent field follows the contact. */
export type ContactEdit = Partial<
  Omit<ContactDraft, ContactAttributeType> & Record<ContactAttributeType, ListEdits<DraftLabel>>
>;

export function draftOf(contact: ContactRecord, edit: ContactEdit = {}): ContactDraft {
  // The order matters: `edit` overrides the stored names and subgroup, but its company and
  // position are edits, not lists, so they must be replaced by the two lines after it.
  return {
    ...namesOf(contact),
    subgroupId: contact.subgroupId,
    ...edit,
    company: withEdits<DraftLabel>(contact.companies, edit.company),
    position: withEdits<DraftLabel>(contact.positions, edit.position),
  };
}

/** What `changesOf` has compared the draft with. */
export const seenIn = (contact: ContactRecord): ContactChanges['seen'] => ({
  name: namesOf(contact),
  company: contact.companyOptionIds,
  position: contact.positionOptionIds,
});

/** Returns only the fields that differ from the contact. */
export function changesOf(draft: ContactDraft, contact: ContactRecord): ContactChanges {
  const stored = draftOf(contact);
  const changes: ContactChanges = {};
  // Trimmed before comparing, so spaces typed around an unchanged name are not a change.
  const name = { firstName: draft.firstName.trim(), lastName: draft.lastName.trim() };
  if (name.firstName !== stored.firstName || name.lastName !== stored.lastName) changes.name = name;
  for (const type of LABEL_TYPES) {
    const held = contact[LABEL_FIELDS[type].ids];
    const ids = draft[type].map(({ id }) => id);
    // Order does not count: [b, a] against held [a, b] is no change. This relies on ids being
    // unique within a list. When something differs, the full list of ids is sent, not the
    // difference.
    if (ids.length !== held.length || !ids.every((id) => held.includes(id))) changes[type] = ids;
  }
  // Null is a real value here and means no subgroup; an absent `subgroupId` means unchanged.
  if (draft.subgroupId !== contact.subgroupId) changes.subgroupId = draft.subgroupId;
  return changes;
}

/** Drops deleted labels and updates the names of the others; an older record never overwrites a newer one. */
export function refreshLabels<Label extends DraftLabel>(
  labels: readonly Label[],
  records: readonly ContactAttributeOption[],
  deletedIds: readonly string[],
): Label[] {
  return labels
    .filter(({ id }) => !deletedIds.includes(id))
    .map((label) => {
      // Labels without a matching record are kept as they are. A record with an equal revision is
      // still applied.
      const record = records.find(({ id }) => id === label.id);
      if (!record || record.rev < (label.rev ?? '')) return label;
      return { ...label, name: record.name, status: record.status, rev: record.rev };
    });
}
