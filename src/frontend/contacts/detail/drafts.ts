import type {
  ContactAttributeOption,
  ContactAttributeType,
  ContactRecord,
} from '../../../shared/contact-records';
import type { ContactChanges } from '../../../shared/contact-requests';

/** Where a contact keeps its labels of each type. */
export const LABEL_FIELDS = {
  company: { title: 'Company', labels: 'companies', ids: 'companyOptionIds' },
  position: { title: 'Position', labels: 'positions', ids: 'positionOptionIds' },
} as const;

export const LABEL_TYPES: readonly ContactAttributeType[] = ['company', 'position'];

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

export function draftOf(contact: ContactRecord): ContactDraft {
  const [first = '', ...rest] = contact.name.trim().split(/\s+/);
  return {
    firstName: contact.firstName ?? first,
    lastName: contact.lastName ?? rest.join(' '),
    company: contact.companies,
    position: contact.positions,
    subgroupId: contact.subgroupId,
  };
}

/** Only what differs from the contact. */
export function changesOf(draft: ContactDraft, contact: ContactRecord): ContactChanges {
  const stored = draftOf(contact);
  const changes: ContactChanges = {};
  const name = { firstName: draft.firstName.trim(), lastName: draft.lastName.trim() };
  if (name.firstName !== stored.firstName || name.lastName !== stored.lastName) changes.name = name;
  for (const type of LABEL_TYPES) {
    const held = contact[LABEL_FIELDS[type].ids];
    const ids = draft[type].map(({ id }) => id);
    if (ids.length !== held.length || !ids.every((id) => held.includes(id))) changes[type] = ids;
  }
  if (draft.subgroupId !== contact.subgroupId) changes.subgroupId = draft.subgroupId;
  return changes;
}

/** The labels without the deleted ones and with their current names; an older record never overwrites a newer. */
export function refreshLabels<Label extends DraftLabel>(
  labels: readonly Label[],
  records: readonly ContactAttributeOption[],
  deletedIds: readonly string[],
): Label[] {
  return labels
    .filter(({ id }) => !deletedIds.includes(id))
    .map((label) => {
      const record = records.find(({ id }) => id === label.id);
      if (!record || record.rev < (label.rev ?? '')) return label;
      return { ...label, name: record.name, status: record.status, rev: record.rev };
    });
}
