import type * as Td from 'tdlib-types';
import { plainFormattedText } from '../../../telegram/content';

/** A text in the composer. */
export interface DraftText {
  content: Td.formattedText;
  /** It came from outside the editor as plain text, so its markdown is parsed when it is sent. */
  isMarkdown: boolean;
}

/** Everything that is being written under one draft key. */
export interface DraftState {
  /** The unsent message. An edit leaves it untouched. */
  unsent: DraftText;
  /** The sent message that the editor shows in place of the unsent one. */
  edit: { messageId: number; content: Td.formattedText } | null;
  /** The user has changed the unsent message since the composer opened. */
  isTouched: boolean;
  /** The unsent message is newer than the saved draft. */
  isUnsaved: boolean;
}

export type DraftEvent =
  /** A composer begins to show this draft. */
  | { type: 'opened' }
  /** The editor reports the user's change. */
  | { type: 'typed'; content: Td.formattedText }
  /** Text was handed over from outside the editor. */
  | { type: 'appended'; text: string }
  /** The unsent message has left the composer. */
  | { type: 'taken' }
  /** What was taken could not be sent. */
  | { type: 'returned'; text: DraftText }
  /** The draft that Telegram holds was read. */
  | { type: 'remoteRead'; text: string }
  /** Telegram's draft is about to go, or has gone, although the text is still wanted. */
  | { type: 'remoteDropped' }
  /** This version of the unsent message is stored. */
  | { type: 'saved'; text: DraftText }
  | { type: 'editStarted'; messageId: number; content: Td.formattedText }
  | { type: 'editEnded' };

const fromOutside = (text: string): DraftText => ({ content: plainFormattedText(text), isMarkdown: true });

export function initialDraft(text: string, isUnsaved = false): DraftState {
  return { unsent: fromOutside(text), edit: null, isTouched: false, isUnsaved };
}

/** What the editor shows. */
export function shownContent({ edit, unsent }: DraftState): Td.formattedText {
  return (edit ?? unsent).content;
}

export function isBlank(text: string): boolean {
  return text.trim() === '';
}

export function reduceDraft(state: DraftState, event: DraftEvent): DraftState {
  const { content } = state.unsent;
  const write = (unsent: DraftText) => ({ ...state, unsent, isTouched: true, isUnsaved: true });

  switch (event.type) {
    case 'opened':
      return { ...state, isTouched: false };
    case 'typed':
      if (state.edit) return { ...state, edit: { ...state.edit, content: event.content } };
      return write({ content: event.content, isMarkdown: false });
    case 'appended':
      // Parsing markdown would drop the formats that the text has already.
      return write({
        content: { ...content, text: content.text + event.text },
        isMarkdown: content.entities.length === 0,
      });
    case 'taken':
      return write(fromOutside(''));
    case 'returned':
      return isBlank(content.text) ? write(event.text) : state;
    case 'remoteRead':
      // Telegram keeps plain text only: the echo of a save must not strip the formats.
      if (state.isTouched || state.isUnsaved || event.text === content.text) return state;
      return { ...state, unsent: fromOutside(event.text) };
    case 'remoteDropped':
      return isBlank(content.text) ? state : { ...state, isUnsaved: true };
    case 'saved':
      return event.text === state.unsent ? { ...state, isUnsaved: false } : state;
    case 'editStarted':
      if (state.edit?.messageId === event.messageId) return state;
      return { ...state, edit: { messageId: event.messageId, content: event.content } };
    case 'editEnded':
      return state.edit ? { ...state, edit: null } : state;
  }
}
