import { useState } from 'react';
import type {
  ContactNotesPayload,
  ContactNoteVisibility,
  ContactRecord,
} from '../../../shared/contact-records';
import type { ContactDetailSnapshot, ContactNoteResult } from '../../../shared/contact-requests';
import { useLatest } from '../../foundation/kit';
import { countCodePoints, describeContactError, scopeOf } from '../model';
import type { Operations } from './useOperations';

export const MAX_NOTE_CODE_POINTS = 240;
export const MAX_NOTES_PER_VISIBILITY = 20;

export interface NoteDraft {
  body: string;
  visibility: ContactNoteVisibility;
}

const EMPTY_NOTE: NoteDraft = { body: '', visibility: 'shared' };

export function isValidNote({ body }: NoteDraft): boolean {
  const length = countCodePoints(body.trim());
  return length > 0 && length <= MAX_NOTE_CODE_POINTS;
}

export type ContactNotes = ReturnType<typeof useContactNotes>;

/** The notes, the composer and the note being edited. When a note is refused, its text is kept. */
export function useContactNotes(
  contact: ContactRecord,
  watch: { snapshot: ContactDetailSnapshot | null; retry(): void },
  operations: Operations,
  onChanged: (contact: ContactRecord | null) => void,
) {
  const { snapshot } = watch;
  const latestSnapshot = useLatest(snapshot);
  const [composed, setComposed] = useState(EMPTY_NOTE);
  const [edited, setEdited] = useState<(NoteDraft & { noteId: string }) | null>(null);
  // The notes returned by a command, or kept by a retry, are shown until the next snapshot arrives.
  const [interim, setInterim] = useState<{
    over: ContactDetailSnapshot | null;
    payload: ContactNotesPayload | null;
  }>();
  const hasInterim = interim !== undefined && interim.over === snapshot;
  const payload = hasInterim ? interim.payload : (snapshot?.notes.payload ?? null);

  const original = payload?.items.find(({ id }) => id === edited?.noteId);
  // A colleague has deleted the note being edited: its text moves to the composer, as a new note.
  if (edited && payload && !original) {
    const body = [composed.body, edited.body].filter((text) => text.trim()).join('\n');
    setComposed({ body, visibility: edited.visibility });
    setEdited(null);
  }
  const isRewritten = edited !== null && edited.body.trim() !== original?.body;

  const send = (request: () => Promise<ContactNoteResult>, onDone: () => void) =>
    operations.perform(async () => {
      const answer = await request();
      setInterim({ over: latestSnapshot.current, payload: answer.notes ?? payload });
      onDone();
      if (answer.contact !== undefined) onChanged(answer.contact);
    });
  const inputOf = <Draft extends NoteDraft>(draft: Draft) => ({
    ...scopeOf(contact),
    ...draft,
    body: draft.body.trim(),
  });

  return {
    items: payload?.items ?? [],
    countOf: (visibility: ContactNoteVisibility) =>
      (visibility === 'shared' ? payload?.sharedCount : payload?.privateCount) ?? 0,
    refreshing: snapshot?.refreshing ?? false,
    /** Why the notes could not be loaded. */
    failure: snapshot?.recoveryError && !hasInterim ? describeContactError(snapshot.recoveryError) : null,
    /** Whether closing the drawer would lose text. */
    hasUnsent: composed.body.trim() !== '' || isRewritten,
    retry() {
      setInterim({ over: snapshot, payload });
      watch.retry();
    },
    composed,
    setComposed,
    edited,
    setEdited,
    async addNote() {
      if (!isValidNote(composed)) return;
      // Text typed while the note was being sent is not part of it, and stays in the composer.
      await send(
        () => window.zulvo.contacts.addNote(inputOf(composed)),
        () => setComposed((now) => (now === composed ? EMPTY_NOTE : now)),
      );
    },
    async saveEditedNote() {
      if (edited && isValidNote(edited))
        await send(
          () => window.zulvo.contacts.updateNote(inputOf(edited)),
          () => setEdited((now) => (now === edited ? null : now)),
        );
    },
    deleteNote: (noteId: string, onDone: () => void) =>
      send(() => window.zulvo.contacts.deleteNote({ ...scopeOf(contact), noteId }), onDone),
  };
}
