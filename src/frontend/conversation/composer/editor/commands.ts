import { toggleMark } from 'prosemirror-commands';
import type { MarkType, Node } from 'prosemirror-model';
import { type Command, type EditorState, type Selection, TextSelection } from 'prosemirror-state';
import { findEmojiShortcode, isSameQuery, type TypedQuery } from './completions';
import { editorCaretOffset, positionBefore } from './formattedText';
import { type Format, schema, type ToggledFormat } from './schema';

/** A custom emoji as passed from the picker to the editor. */
export interface CustomEmojiChoice {
  customEmojiId: string;
  /** The ordinary emoji that represents it in the text. */
  emoji: string;
  /** The URL of a still picture, if already known. */
  previewUrl: string | null;
}

/** Which formats the selection has. */
export type ActiveFormats = Readonly<Record<Format, boolean>>;

export const NO_FORMATS: ActiveFormats = {
  bold: false,
  italic: false,
  underline: false,
  strikeThrough: false,
  code: false,
  spoiler: false,
  link: false,
};

const FORMATS = Object.keys(NO_FORMATS) as Format[];
const NO_BREAK_SPACE = '\u00a0';

export function activeFormats(state: EditorState): ActiveFormats {
  const { empty, $from, from, to } = state.selection;
  const isActive = (type: MarkType) =>
    empty
      ? Boolean(type.isInSet(state.storedMarks ?? $from.marks()))
      : runAround(state.doc, from, to, type) !== null;
  return Object.fromEntries(
    FORMATS.map((format) => [format, isActive(schema.marks[format])]),
  ) as ActiveFormats;
}

export function isSameFormats(a: ActiveFormats, b: ActiveFormats): boolean {
  return FORMATS.every((format) => a[format] === b[format]);
}

/** Switches a format for the selection, or for the text typed next. */
export function toggleFormat(format: ToggledFormat): Command {
  return toggleMark(schema.marks[format], null, { removeWhenPresent: false, includeWhitespace: true });
}

/**
 * Like `toggleFormat`, but inside a piece of code or a spoiler it removes the format from the whole piece.
 */
export function toggleWrap(format: 'code' | 'spoiler'): Command {
  return (state, dispatch) => {
    const { from, to } = state.selection;
    const run = runAround(state.doc, from, to, schema.marks[format]);
    // At the end of the piece, the user wants to continue without the format.
    if (!run || from === run.to || to === run.from) return toggleFormat(format)(state, dispatch);
    dispatch?.(state.tr.removeMark(run.from, run.to, schema.marks[format]));
    return true;
  };
}

/** Replaces the selection and `count` UTF-16 units before it with a text or a custom emoji. */
export function replaceBeforeCaret(count: number, insertion: string | CustomEmojiChoice): Command {
  return (state, dispatch) => {
    const { tr, doc, selection, storedMarks } = state;
    if (count > 0)
      tr.delete(positionBefore(doc, selection.from, count), selection.from).setStoredMarks(storedMarks);
    if (typeof insertion === 'string') tr.insertText(insertion);
    else tr.replaceSelectionWith(schema.nodes.customEmoji.create(insertion)).insertText(NO_BREAK_SPACE);
    dispatch?.(tr.scrollIntoView());
    return true;
  };
}

/** Does nothing if the caret is no longer behind that shortcode. */
export function completeEmojiShortcode(shortcode: TypedQuery, emoji: string | CustomEmojiChoice): Command {
  return (state, dispatch) => {
    const { doc, selection } = state;
    const atCaret = findEmojiShortcode(doc.textContent, editorCaretOffset(doc, selection.head));
    if (!selection.empty || !isSameQuery(atCaret, shortcode)) return false;
    return replaceBeforeCaret(shortcode.query.length + 1, emoji)(state, dispatch);
  };
}

function webAddress(typed: string): string {
  const address = typed.trim();
  return /^https?:\/\//i.test(address) ? address : `https://${address}`;
}

/** Whether Telegram sends a message with a link to this address. A host needs a dot, unless it is a number in brackets. */
export function isLinkable(address: string): boolean {
  const url = webAddress(address);
  const [, , host = ''] = url.split(/[/?#]/);
  return URL.canParse(url) && /[.[]/.test(host.replace(/.*@/, ''));
}

export function createLink(selection: Selection, address: string, label: string): Command {
  return (state, dispatch) => {
    if (!address.trim()) return false;
    const url = webAddress(address);
    const text = label.trim() || url;
    const link = schema.marks.link.create({ url });
    const tr = state.tr.setSelection(selection);
    const selected = state.doc.textBetween(selection.from, selection.to);

    if (selected.trim() === text) {
      // The selected words keep their formats and the spaces around them.
      const from = selection.from + selected.length - selected.trimStart().length;
      const to = selection.to - (selected.length - selected.trimEnd().length);
      tr.addMark(from, to, link).setSelection(TextSelection.create(tr.doc, selection.to));
    } else {
      tr.replaceSelectionWith(schema.text(text, link.addToSet(selection.$from.marks())), false);
    }
    dispatch?.(tr.scrollIntoView());
    return true;
  };
}

/** The continuous stretch of a format that contains the whole range. */
function runAround(doc: Node, from: number, to: number, type: MarkType): { from: number; to: number } | null {
  const runs: Array<{ from: number; to: number }> = [];
  doc.forEach((node, offset) => {
    if (!type.isInSet(node.marks)) return;
    const last = runs.at(-1);
    if (last?.to === offset) last.to += node.nodeSize;
    else runs.push({ from: offset, to: offset + node.nodeSize });
  });
  return runs.find((run) => run.from <= from && to <= run.to) ?? null;
}
