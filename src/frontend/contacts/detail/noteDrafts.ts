import { type NoteDraft, type NoteDrafts, useNoteDraftsStore } from '../../foundation/stores';

const EMPTY_NOTE: NoteDraft = { body: '', visibility: 'shared' };
const NO_DRAFTS: NoteDrafts = { composed: EMPTY_NOTE, edited: null, posting: null };

/** The drafts outlive the drawer and the program, until their note is posted or given up. */
export function useNoteDrafts(contactId: string): NoteDrafts {
  return useNoteDraftsStore(({ drafts }) => drafts[contactId]) ?? NO_DRAFTS;
}

export function changeNoteDrafts(contactId: string, change: (held: NoteDrafts) => Partial<NoteDrafts>): void {
  useNoteDraftsStore.setState(({ drafts: { [contactId]: held = NO_DRAFTS, ...others } }) => {
    const next = { ...held, ...change(held) };
    const { composed, edited, posting } = next;
    const isEmpty = composed.body === '' && composed.visibility === 'shared' && !edited && !posting;
    return { drafts: isEmpty ? others : { ...others, [contactId]: next } };
  });
}

/** The words that exist only in the drafts. */
export function unsentWords({ composed, edited, posting }: NoteDrafts): string {
  const rewritten = edited && edited.body.trim() !== edited.seen.trim() ? edited.body : '';
  return joinTexts(posting?.body ?? '', composed.body, rewritten);
}

export function unsentWordsAbout(contactId: string): string {
  return unsentWords(useNoteDraftsStore.getState().drafts[contactId] ?? NO_DRAFTS);
}

/** Ends the editing of a note in which nothing was changed. */
export function dropUntouchedEdit(contactId: string): void {
  changeNoteDrafts(contactId, ({ edited }) => (edited?.body === edited?.seen ? { edited: null } : {}));
}

export const dropNoteDrafts = (contactId: string) => changeNoteDrafts(contactId, () => NO_DRAFTS);

/** Notes whose answer is still awaited. A note stored by an earlier run of the program is not among them. */
const awaited = new WeakSet<NoteDraft>();

/** Takes the note out of the composer, which is free for the next one at once. */
export function beginPosting(contactId: string, note: NoteDraft): void {
  awaited.add(note);
  changeNoteDrafts(contactId, () => ({ composed: EMPTY_NOTE, posting: note }));
}

/** A note that was not posted returns to the composer, before what was written since. */
export function endPosting(contactId: string, note: NoteDraft, wasPosted: boolean): void {
  changeNoteDrafts(contactId, ({ composed, posting }) => {
    if (posting !== note) return {};
    return { posting: null, composed: wasPosted ? composed : joinNotes(note, composed) };
  });
}

/** The note whose answer was lost when the program ended, so that nobody knows yet whether it was posted. */
export const cutOffNote = ({ posting }: NoteDrafts) => (posting && !awaited.has(posting) ? posting : null);

/** The note being edited is gone, so its text becomes part of the new one. */
export function asNewNote({ composed, edited }: NoteDrafts): Partial<NoteDrafts> {
  return edited ? { composed: joinNotes(composed, edited), edited: null } : {};
}

/** Private words stay private. */
function joinNotes(first: NoteDraft, second: NoteDraft): NoteDraft {
  const isPrivate = [first, second].some(({ visibility }) => visibility === 'only_me');
  return { body: joinTexts(first.body, second.body), visibility: isPrivate ? 'only_me' : 'shared' };
}

const joinTexts = (...texts: string[]) => texts.filter((text) => text.trim()).join('\n');
