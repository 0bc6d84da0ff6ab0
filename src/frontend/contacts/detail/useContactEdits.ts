/*
 * Keeps the user's unsaved edits as a layer over the stored contact, and derives the draft and the
 * pending changes from both at every render. A null layer means viewing, and an empty object means
 * editing with nothing touched yet. Editing and label updates only extend a layer that exists, so
 * edit mode must be switched on first. Saving sends the differences and clears the layer once
 * nothing has failed.
 */
import { useState } from 'react';
import { namesOf } from '../../../shared/contact-names';
import type { ContactAttributeType, ContactRecord } from '../../../shared/contact-records';
import type { ContactName } from '../../../shared/contact-requests';
import { joinNames } from '../../foundation/format';
import { useLatest } from '../../foundation/kit';
import {
  type ContactCapabilityState,
  countCodePoints,
  describeContactError,
  scopeOf,
  useContactWorkflows,
} from '../model';
import {
  type ContactDraft,
  type ContactEdit,
  changesOf,
  type DraftLabel,
  draftOf,
  editsBetween,
  seenIn,
} from './drafts';
import type { Operations } from './useOperations';

const MAX_NAME_CODE_POINTS = 80;

export type ContactEdits = ReturnType<typeof useContactEdits>;

/** Edit mode. Untouched fields follow the contact, so that saving never undoes a colleague's change. */
export function useContactEdits(
  contact: ContactRecord,
  { freshness, canEditFields }: ContactCapabilityState,
  operations: Operations,
  onChanged: (contact: ContactRecord) => void,
) {
  const [touched, setTouched] = useState<ContactEdit | null>(null);
  /** The names as they were when the user began to change them. */
  const [namesBefore, setNamesBefore] = useState<Partial<ContactName>>({});
  const [saving, setSaving] = useState(false);
  const workflows = useContactWorkflows();
  const latestContact = useLatest(contact);
  const draft = draftOf(contact, touched ?? {});
  const changes = changesOf(draft, contact);
  // Edits are dropped only once the loss of the permission is confirmed, not while it is being refreshed.
  if (touched && freshness === 'fresh' && !canEditFields) {
    // This runs during render, so React renders again at once; the next pass finds null and does
    // not enter this branch again.
    setTouched(null);
    if (changes.name)
      operations.setMessage(
        `You can no longer edit this contact. Not saved: “${joinNames(draft.firstName, draft.lastName)}”`,
      );
  }

  return {
    editing: touched !== null,
    saving,
    setEditing(editing: boolean): void {
      setTouched((held) => (editing ? (held ?? {}) : null));
      if (!editing) setNamesBefore({});
    },
    draft,
    editsDirty: touched !== null && Object.keys(changes).length > 0,
    edit({ company, position, ...change }: Partial<ContactDraft>): void {
      const edit: ContactEdit = change;
      // Labels are stored as a difference from the newest record's list, while names are stored as
      // typed.
      const stored = draftOf(latestContact.current);
      if (company) edit.company = editsBetween(stored.company, company);
      if (position) edit.position = editsBetween(stored.position, position);
      const { firstName, lastName } = stored;
      // The held values are spread last, so the first base wins: if the stored name turns from Ann
      // into Anna while the user types, the base remains Ann.
      setNamesBefore((held) => ({
        ...('firstName' in change && { firstName }),
        ...('lastName' in change && { lastName }),
        ...held,
      }));
      setTouched((held) => held && { ...held, ...edit });
    },
    /** What a colleague has made of a name while the user was changing it too. */
    renamedMeanwhile(field: keyof ContactName): string | null {
      const { [field]: before } = namesBefore;
      const stored = namesOf(contact)[field];
      // A conflict needs a stored name that differs from both others: base Ann, draft Anne and
      // stored Anna give Anna. If the colleague chose Anne as well, the result is null.
      return before === undefined || [before, draft[field]].includes(stored) ? null : stored;
    },
    /** Updates the labels that the user has added. */
    reviseLabels: (type: ContactAttributeType, revise: (labels: readonly DraftLabel[]) => DraftLabel[]) =>
      setTouched((held) => {
        // A type without an entry is untouched and stays so; creating one here would count as an
        // edit by the user.
        const edit = held?.[type];
        return edit ? { ...held, [type]: { ...edit, added: revise(edit.added) } } : held;
      }),

    async saveEdits(): Promise<void> {
      const length = countCodePoints(joinNames(draft.firstName, draft.lastName));
      if (length === 0 || length > MAX_NAME_CODE_POINTS)
        return operations.setMessage('Enter a name of 1–80 characters.');
      // Returning before the saving flag is set keeps this call from altering the flag while
      // another operation runs.
      if (operations.busy) return;
      if (Object.keys(changes).length === 0) return setTouched(null);
      setSaving(true);
      await operations.perform(async (isOpen) => {
        const {
          contacts: [saved],
          succeeded,
          failures: [failure],
        } = await workflows.run({
          kind: 'save',
          ...scopeOf(contact),
          changes: { ...changes, seen: seenIn(contact) },
        });
        if (!isOpen()) return;
        if (saved) onChanged(saved);
        // On a partial failure the edits stay. Once the saved record comes back as the contact,
        // the changes are computed against it, so the next save need not repeat what already
        // matches.
        if (failure)
          operations.setMessage(
            `Saved: ${succeeded.join(', ') || 'none'}. ${failure.key}: ${describeContactError(failure.error)}`,
          );
        else {
          setTouched(null);
          setNamesBefore({});
        }
      });
      setSaving(false);
    },
  };
}
