import { type NoteDraft, type NoteDrafts, useNoteDraftsStore } from '../../foundation/stores';

export const EMPTY_NOTE: NoteDraft = { body: '', visibility: 'shared' };
const NO_DRAFTS: NoteDrafts = { composed: EMPTY_NOTE, edited: null };

/** The drafts outlive the drawer and the program, until their note is posted or given up. */
export function useNoteDrafts(contactId: string): NoteDrafts {
  return useNoteDraftsStore(({ drafts }) => drafts[contactId]) ?? NO_DRAFTS;
}

export function changeNoteDrafts(contactId: string, change: (held: NoteDrafts) => Partial<NoteDrafts>): void {
  useNoteDraftsStore.setState(({ drafts: { [contactId]: held = NO_DRAFTS, ...others } }) => {
    const next = { ...held, ...change(held) };
    const isEmpty = next.composed.body === '' && next.composed.visibility === 'shared' && !next.edited;
    return { drafts: isEmpty ? others : { ...others, [contactId]: next } };
  });
}

/** The words that exist only in the drafts. */
export function unsentWords({ composed, edited }: NoteDrafts): string {
  const rewritten = edited && edited.body.trim() !== edited.seen.trim() ? edited.body : '';
  return joinNotes(composed.body, rewritten);
}

export function unsentWordsAbout(contactId: string): string {
  return unsentWords(useNoteDraftsStore.getState().drafts[contactId] ?? NO_DRAFTS);
}

/** Ends the editing of a note in which nothing was changed. */
export function dropUntouchedEdit(contactId: string): void {
  changeNoteDrafts(contactId, ({ edited }) => (edited?.body === edited?.seen ? { edited: null } : {}));
}

export const dropNoteDrafts = (contactId: string) => changeNoteDrafts(contactId, () => NO_DRAFTS);

/** A posted note leaves the composer; what was typed behind it meanwhile stays. */
export function withoutPosted(composed: NoteDraft, posted: NoteDraft): NoteDraft {
  if (!composed.body.startsWith(posted.body)) return composed;
  const body = composed.body.slice(posted.body.length).trimStart();
  return body === '' ? EMPTY_NOTE : { ...composed, body };
}

/** The note being edited is gone, so its text becomes part of the new one. Private words stay private. */
export function asNewNote({ composed, edited }: NoteDrafts): NoteDrafts {
  if (!edited) return { composed, edited };
  const isPrivate = [composed, edited].some(({ visibility }) => visibility === 'only_me');
  return {
    composed: {
      body: joinNotes(composed.body, edited.body),
      visibility: isPrivate ? 'only_me' : 'shared',
    },
    edited: null,
  };
}

const joinNotes = (...texts: string[]) => texts.filter((text) => text.trim()).join('\n');
