/*
 * Joins the watched notes, the drafts and the note commands into what the notes view shows and
 * does. The notes come from the snapshot unless a command or a retry has laid an interim payload
 * over it. Adding, rewriting and deleting share one path, which shows the returned notes, then
 * settles the draft, then passes on a changed contact. Drafts are held outside the hook under a
 * key for the contact's scope, and a post that was cut off is settled by looking for it among
 * freshly read notes.
 */
import { useEffect, useState } from 'react';
import type {
  ContactNote,
  ContactNotesPayload,
  ContactNoteVisibility,
  ContactRecord,
} from '../../../shared/contact-records';
import type { ContactDetailSnapshot, ContactNoteResult } from '../../../shared/contact-requests';
import { useLatest } from '../../foundation/kit';
import { type NoteDraft, type NoteDrafts, useUserStore } from '../../foundation/stores';
import { countCodePoints, describeContactError, scopeOf } from '../model';
import {
  asNewNote,
  beginPosting,
  changeNoteDrafts,
  cutOffNote,
  draftsKeyOf,
  dropUntouchedEdit,
  endPosting,
  isCutOff,
  unsentWords,
  useNoteDrafts,
} from './noteDrafts';
import type { Operations } from './useOperations';

export const MAX_NOTE_CODE_POINTS = 240;
export const MAX_NOTES_PER_VISIBILITY = 20;

const REWRITTEN_MEANWHILE = 'This note has been changed meanwhile. Compare it with yours, and save again.';

/**
 * Spaces at the ends do not count: a body of spaces alone has length 0 and is invalid, while 240
 * characters with a trailing space are accepted.
 */
export function isValidNote({ body }: NoteDraft): boolean {
  const length = countCodePoints(body.trim());
  return length > 0 && length <= MAX_NOTE_CODE_POINTS;
}

/**
 * The body is trimmed because the trimmed text is what gets sent; otherwise a draft ending in a
 * space would never match its posted note.
 */
const isOwnNote =
  ({ body, visibility }: NoteDraft) =>
  (note: ContactNote) =>
    note.authorTelegramUserId === String(useUserStore.getState().user_id) &&
    note.body === body.trim() &&
    note.visibility === visibility;

export type ContactNotes = ReturnType<typeof useContactNotes>;

/** The notes, the composer and the note being edited. */
export function useContactNotes(
  contact: ContactRecord,
  watch: { snapshot: ContactDetailSnapshot | null; retry(): void },
  operations: Operations,
  onChanged: (contact: ContactRecord | null) => void,
) {
  const { snapshot } = watch;
  const { contacts } = window.zulvo;
  const latestSnapshot = useLatest(snapshot);
  const draftsKey = draftsKeyOf(scopeOf(contact));
  const drafts = useNoteDrafts(draftsKey);
  const { composed, edited } = drafts;
  const changeDrafts = (change: (held: NoteDrafts) => Partial<NoteDrafts>) =>
    changeNoteDrafts(draftsKey, change);
  // The notes returned by a command, or kept by a retry, are shown until the next snapshot arrives.
  const [interim, setInterim] = useState<{
    over: ContactDetailSnapshot | null;
    payload: ContactNotesPayload | null;
  }>();
  // The snapshot's identity decides, so a newly accepted snapshot retires the interim notes
  // without anything having to clear them.
  const hasInterim = interim !== undefined && interim.over === snapshot;
  const payload = hasInterim ? interim.payload : (snapshot?.notes.payload ?? null);
  // The notes are laid over the snapshot that is current when the answer arrives. With the one
  // from the start of the command, a snapshot received meanwhile would hide the result at once.
  const showNotes = (notes: ContactNotesPayload | null) =>
    setInterim({ over: latestSnapshot.current, payload: notes });

  const original = payload?.items.find(({ id }) => id === edited?.noteId);
  // A null payload means that no notes are loaded, which must not be taken for a deletion.
  const isEditedGone = edited !== null && payload !== null && !original;
  useEffect(() => {
    if (isEditedGone) changeNoteDrafts(draftsKey, asNewNote);
  }, [isEditedGone, draftsKey]);

  useEffect(() => () => dropUntouchedEdit(draftsKey), [draftsKey]);

  /** The notes as the backend has them now; null if it does not answer. */
  const readNotes = () =>
    contacts.refreshNotes(scopeOf(contact)).then(
      (state) => state.payload,
      () => null,
    );

  const cutOff = cutOffNote(drafts);
  const latestReadNotes = useLatest(readNotes);
  // A matching note of the user's own counts as proof that the post arrived. The cut-off state is
  // checked again after the read, since the draft may have been settled meanwhile, and a failed
  // read changes nothing.
  useEffect(() => {
    if (!cutOff || !snapshot) return; // each snapshot is another chance to reach the backend
    void latestReadNotes.current().then((notes) => {
      if (notes && isCutOff(cutOff)) endPosting(draftsKey, cutOff, notes.items.some(isOwnNote(cutOff)));
    });
  }, [cutOff, snapshot, draftsKey, latestReadNotes]);

  const send = (request: () => Promise<ContactNoteResult>, onDone: () => void) =>
    operations.perform(async (isOpen) => {
      // A rejected request skips everything below it, so the draft is cleaned up only after a
      // success.
      const answer = await request();
      showNotes(answer.notes ?? payload);
      onDone();
      if (answer.contact !== undefined && isOpen()) onChanged(answer.contact);
    }, `The notes about ${contact.name} could not be changed`);
  const inputOf = ({ body, visibility }: NoteDraft) => ({
    ...scopeOf(contact),
    body: body.trim(),
    visibility,
  });

  // Reads the notes again before saving. If the screen shows “Call Monday” but the stored text is
  // now “Call Tuesday”, the new list is shown and nothing is sent. The next save compares with the
  // list now on screen, so it goes through unless the text has changed once more. If the read
  // fails or lacks the note, the update is sent regardless.
  async function rewrite(note: NonNullable<NoteDrafts['edited']>): Promise<ContactNoteResult> {
    const latest = await readNotes();
    const present = latest?.items.find(({ id }) => id === note.noteId);
    if (present && present.body !== original?.body) {
      showNotes(latest);
      throw new Error(REWRITTEN_MEANWHILE);
    }
    return contacts.updateNote({ ...inputOf(note), noteId: note.noteId });
  }

  return {
    items: payload?.items ?? [],
    countOf: (visibility: ContactNoteVisibility) =>
      (visibility === 'shared' ? payload?.sharedCount : payload?.privateCount) ?? 0,
    refreshing: snapshot?.refreshing ?? false,
    /** Why the notes could not be loaded. */
    failure: snapshot?.recoveryError && !hasInterim ? describeContactError(snapshot.recoveryError) : null,
    retry() {
      // Keeping the present notes as interim also hides the old failure until the next snapshot
      // arrives.
      setInterim({ over: snapshot, payload });
      watch.retry();
    },
    hasUnsent: unsentWords(drafts) !== '',
    composed,
    setComposed: (next: NoteDraft) => changeDrafts(() => ({ composed: next })),
    edited,
    /** What others have made of the edited note since the editing began. */
    rewrittenText: edited && original && original.body !== edited.seen ? original.body : null,
    setEdited: (next: NoteDrafts['edited']) => changeDrafts(() => ({ edited: next })),
    /** The next note can be written already, but not posted. */
    isPosting: !!drafts.posting,
    // The composed draft of this render is used to begin and to end the posting, even if the user
    // has started the next note by then. A failure ends the posting first and is then rethrown, so
    // that the operation still fails.
    async addNote() {
      if (drafts.posting || !isValidNote(composed)) return;
      beginPosting(draftsKey, composed);
      const end = (wasPosted: boolean) => endPosting(draftsKey, composed, wasPosted);
      await send(
        () =>
          contacts.addNote(inputOf(composed)).catch((error) => {
            end(false);
            throw error;
          }),
        () => end(true),
      );
    },
    async saveEditedNote() {
      // Typing during the save replaces the edited object, so the identity check keeps those newer
      // words instead of closing the editor.
      if (edited && isValidNote(edited))
        await send(
          () => rewrite(edited),
          () => changeDrafts((held) => (held.edited === edited ? { edited: null } : {})),
        );
    },
    deleteNote: (noteId: string, onDone: () => void) =>
      send(() => contacts.deleteNote({ ...scopeOf(contact), noteId }), onDone),
  };
}
