import { useState } from 'react';
import type { ContactAttributeType, ContactRecord } from '../../../shared/contact-records';
import { joinNames } from '../../foundation/format';
import { contactsClient, countCodePoints } from '../model';
import { type ContactDraft, changesOf, type DraftLabel, draftOf } from './drafts';
import type { Operations } from './useOperations';

const MAX_NAME_CODE_POINTS = 80;

export type ContactEdits = ReturnType<typeof useContactEdits>;

/** Edit mode. Fields that the user has not touched follow the contact, so a save never undoes a colleague's change. */
export function useContactEdits(
  contact: ContactRecord,
  canEdit: boolean,
  operations: Operations,
  onChanged: (contact: ContactRecord) => void,
) {
  const [touched, setTouched] = useState<Partial<ContactDraft> | null>(null);
  if (touched && !canEdit) setTouched(null);
  const draft = { ...draftOf(contact), ...touched };
  const changes = changesOf(draft, contact);

  return {
    editing: touched !== null,
    setEditing: (editing: boolean) => setTouched((held) => (editing ? (held ?? {}) : null)),
    draft,
    editsDirty: touched !== null && Object.keys(changes).length > 0,
    edit: (change: Partial<ContactDraft>) => setTouched((held) => held && { ...held, ...change }),
    /** Brings labels that the user has chosen up to date. */
    reviseLabels: (type: ContactAttributeType, revise: (labels: readonly DraftLabel[]) => DraftLabel[]) =>
      setTouched((held) => (held?.[type] ? { ...held, [type]: revise(held[type]) } : held)),

    async saveEdits(): Promise<void> {
      const length = countCodePoints(joinNames(draft.firstName, draft.lastName));
      if (length === 0 || length > MAX_NAME_CODE_POINTS)
        return operations.setMessage('Enter a name of 1–80 characters.');
      if (operations.busy) return;
      if (Object.keys(changes).length === 0) return setTouched(null);
      await operations.perform(async (isOpen) => {
        const {
          contacts: [saved],
          succeeded,
          failures: [failure],
        } = await contactsClient.save(contact, changes);
        if (!isOpen()) return;
        if (saved) onChanged(saved);
        if (failure)
          operations.setMessage(`Saved: ${succeeded.join(', ') || 'none'}. ${failure.key}: ${failure.error}`);
        else setTouched(null);
      });
    },
  };
}
