import type { ContactScope } from '../../../shared/contact-requests';
import { type NoteDraft, type NoteDrafts, useNoteDraftsStore } from '../../foundation/stores';

const EMPTY_NOTE: NoteDraft = { body: '', visibility: 'shared' };
const NO_DRAFTS: NoteDrafts = { composed: EMPTY_NOTE, edited: null, posting: null };

/** Workspaces may number their contacts alike. */
export const draftsKeyOf = ({ organizationId, contactId }: ContactScope) => `${organizationId}/${contactId}`;

/** The drafts outlive the drawer and the program, until their note is posted or given up. */
export function useNoteDrafts(key: string): NoteDrafts {
  return useNoteDraftsStore(({ drafts }) => drafts[key]) ?? NO_DRAFTS;
}

/** Notes written since the program started. */
const ofThisRun = new WeakSet<NoteDraft>();

export function changeNoteDrafts(key: string, change: (held: NoteDrafts) => Partial<NoteDrafts>): void {
  useNoteDraftsStore.setState(({ drafts: { [key]: held = NO_DRAFTS, ...others } }) => {
    const changes = change(held);
    for (const note of [changes.composed, changes.posting]) if (note) ofThisRun.add(note);
    const next = { ...held, ...changes };
    const { composed, edited, posting } = next;
    const isEmpty = composed.body === '' && composed.visibility === 'shared' && !edited && !posting;
    return { drafts: isEmpty ? others : { ...others, [key]: next } };
  });
}

/** The words that exist only in the drafts. */
export function unsentWords({ composed, edited, posting }: NoteDrafts): string {
  const rewritten = edited && edited.body.trim() !== edited.seen.trim() ? edited.body : '';
  return joinTexts(posting?.body ?? '', composed.body, rewritten);
}

export function unsentWordsAbout(contact: ContactScope): string {
  return unsentWords(useNoteDraftsStore.getState().drafts[draftsKeyOf(contact)] ?? NO_DRAFTS);
}

/** Ends the editing of a note in which nothing was changed. */
export function dropUntouchedEdit(key: string): void {
  changeNoteDrafts(key, ({ edited }) => (edited?.body === edited?.seen ? { edited: null } : {}));
}

export const dropNoteDrafts = (contact: ContactScope) =>
  changeNoteDrafts(draftsKeyOf(contact), () => NO_DRAFTS);

/** Takes the note out of the composer, which is free for the next one at once. */
export function beginPosting(key: string, note: NoteDraft): void {
  changeNoteDrafts(key, () => ({ composed: EMPTY_NOTE, posting: note }));
}

/** A note that was not posted stays in the composer, or returns there before what was written since. */
export function endPosting(key: string, note: NoteDraft, wasPosted: boolean): void {
  changeNoteDrafts(key, ({ composed, posting }) => {
    if (composed === note) return { composed: wasPosted ? EMPTY_NOTE : note };
    if (posting !== note) return {};
    return { posting: null, composed: wasPosted ? composed : joinNotes(note, composed) };
  });
}

/** Whether an earlier run of the program has left the note, and may have posted it right before it ended. */
export const isCutOff = (note: NoteDraft) => note.body !== '' && !ofThisRun.has(note);

export const cutOffNote = ({ posting, composed }: NoteDrafts) =>
  [posting, composed].find((note) => note && isCutOff(note));

/** The note being edited is gone, so its text becomes part of the new one. */
export function asNewNote({ composed, edited }: NoteDrafts): Partial<NoteDrafts> {
  return edited ? { composed: joinNotes(composed, edited), edited: null } : {};
}

/** The joined note is private if either part was. */
function joinNotes(first: NoteDraft, second: NoteDraft): NoteDraft {
  const isPrivate = [first, second].some(({ visibility }) => visibility === 'only_me');
  return { body: joinTexts(first.body, second.body), visibility: isPrivate ? 'only_me' : 'shared' };
}

const joinTexts = (...texts: string[]) => texts.filter((text) => text.trim()).join('\n');
