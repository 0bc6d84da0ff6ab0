import { closeHistory, history, redo, undo } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMSerializer, type Mark, type Node } from 'prosemirror-model';
import {
  type Command,
  EditorState,
  type SelectionBookmark,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { EditorView, type MarkView, type NodeView } from 'prosemirror-view';
import type * as Td from 'tdlib-types';
import { joinRings } from '../../../foundation/ui';
import {
  type ActiveFormats,
  activeFormats,
  type CustomEmojiChoice,
  completeEmojiShortcode,
  createLink,
  isSameFormats,
  NO_FORMATS,
  replaceBeforeCaret,
  toggleFormat,
  toggleWrap,
} from './commands';
import type { TypedQuery } from './completions';
import { editorCaretOffset, editorDocument, editorFormattedText } from './formattedText';
import { schema } from './schema';
import { UndoSteps } from './undoSteps';

/** The callbacks of the editor. */
export interface EditorOwner {
  /** The user has changed the text or its formats; the caret is in UTF-16 units. */
  onChangeText(content: Td.formattedText, caret: number): void;
  /** The caret has moved without a change of the text; null for a selected range. */
  onCaretChange?(caret: number | null): void;
  onActiveFormatsChange?(formats: ActiveFormats): void;
  /** Called before the editor handles a key; calling preventDefault stops the editor from handling it. */
  onKeyDown?(event: KeyboardEvent): void;
  /** Loads the still picture of a custom emoji; null if there is none. */
  loadCustomEmojiPreview(customEmojiId: string): Promise<string | null>;
}

/** The composer's interface to the editor. Every change also focuses the editor. */
export interface RichTextAreaHandle {
  focus(): void;
  insertText(text: string): void;
  /** Replaces `count` UTF-16 units before the caret. */
  replaceBeforeCaret(count: number, text: string): void;
  /** Inserts the emoji and a non-breaking space, replacing `count` units before the caret. */
  insertCustomEmoji(emoji: CustomEmojiChoice, count?: number): void;
  /** Returns false, and changes nothing, if the caret is no longer behind that shortcode. */
  completeEmojiShortcode(shortcode: TypedQuery, emoji: string | CustomEmojiChoice): boolean;
  execInline(format: 'bold' | 'italic' | 'underline' | 'strikeThrough'): void;
  wrapInline(format: 'code' | 'spoiler'): void;
  /** Remembers the selection for `createLink` and returns its text. */
  saveSelection(): string;
  createLink(address: string, label: string): void;
}

/** The key code that browsers report for keys handled by an input method. */
const COMPOSITION_KEY_CODE = 229;

/** A format stays whatever the page does to the attributes of its element: nothing is read back from them. */
const FORMAT_VIEWS = Object.fromEntries(
  Object.values(schema.marks).map(({ name, spec }) => [
    name,
    (mark: Mark, _view: EditorView, isInline: boolean): MarkView => ({
      ...DOMSerializer.renderSpec(document, spec.toDOM!(mark, isInline)),
      ignoreMutation: ({ type }) => type === 'attributes',
    }),
  ]),
);

const plugins = [
  history(),
  keymap({ 'Mod-z': undo, 'Shift-Mod-z': redo, 'Mod-y': redo, 'Mod-a': selectText }),
];

/** The editable element, independent of React. */
export class Editor implements RichTextAreaHandle {
  private readonly view: EditorView;
  private readonly undoSteps = new UndoSteps();
  private formats = NO_FORMATS;
  private saved: SelectionBookmark | null = null;

  constructor(
    parent: HTMLElement,
    private content: Td.formattedText,
    private textId: string,
    private readonly owner: () => EditorOwner,
  ) {
    this.view = new EditorView(parent, {
      state: stateShowing(content),
      dispatchTransaction: (transaction) => this.apply(transaction),
      handleKeyDown: (_view, event) => this.handleKey(event),
      handleDOMEvents: {
        // When a closed dialog returns the focus, the browser would put the caret at the start of the text.
        focus: (view) => view.focus(),
        mousedown: (_view, event) => this.press(event),
        keydown: (_view, event) => this.escape(event),
        beforeinput: (_view, event) => this.insertLines(event),
        paste: (_view, event) => this.paste(event),
        drop: (_view, event) => this.drop(event),
      },
      nodeViews: { customEmoji: (node) => this.drawCustomEmoji(node) },
      markViews: FORMAT_VIEWS,
    });
  }

  /** Shows a text, with the caret at its end. A text that the editor itself has reported changes nothing. */
  show(content: Td.formattedText, textId: string): void {
    const isSameText = textId === this.textId;
    if (content === this.content && isSameText) return;
    this.content = content;
    this.textId = textId;
    this.saved = null;
    const { state } = this.view;
    this.view.updateState(isSameText ? this.stateAfter(replaceAll(state, content)) : stateShowing(content));
    this.reportFormats();
  }

  setAttributes(attributes: Record<string, string>): void {
    this.view.setProps({
      attributes: ({ doc }) => ({
        ...attributes,
        'data-text-id': this.textId,
        'data-empty': String(doc.content.size === 0),
      }),
    });
  }

  destroy(): void {
    this.view.destroy();
  }

  focus() {
    this.view.focus();
  }

  insertText(text: string) {
    if (text) this.run(replaceBeforeCaret(0, text));
  }

  replaceBeforeCaret(count: number, text: string) {
    this.run(replaceBeforeCaret(count, text));
  }

  insertCustomEmoji(emoji: CustomEmojiChoice, count = 0) {
    this.run(replaceBeforeCaret(count, emoji));
  }

  completeEmojiShortcode(shortcode: TypedQuery, emoji: string | CustomEmojiChoice) {
    return this.run(completeEmojiShortcode(shortcode, emoji));
  }

  execInline(format: Parameters<RichTextAreaHandle['execInline']>[0]) {
    this.run(toggleFormat(format));
  }

  wrapInline(format: 'code' | 'spoiler') {
    this.run(toggleWrap(format));
  }

  saveSelection() {
    const { doc, selection } = this.view.state;
    this.saved = selection.getBookmark();
    return doc.textBetween(selection.from, selection.to);
  }

  createLink(address: string, label: string) {
    const { doc, selection } = this.view.state;
    const place = this.saved?.resolve(doc) ?? selection;
    this.saved = null;
    this.run(createLink(place, address, label));
  }

  private run(command: Command): boolean {
    this.focus();
    return command(this.view.state, this.view.dispatch);
  }

  private apply(transaction: Transaction): void {
    // After everything was deleted, typing starts without formats.
    if (transaction.docChanged && transaction.doc.content.size === 0) transaction.setStoredMarks(null);
    const state = this.stateAfter(transaction);
    this.view.updateState(state);
    this.saved = this.saved?.map(transaction.mapping) ?? null;

    const caret = editorCaretOffset(state.doc, state.selection.head);
    if (transaction.docChanged) {
      this.content = editorFormattedText(state.doc);
      this.owner().onChangeText(this.content, caret);
    } else if (transaction.selectionSet) {
      this.owner().onCaretChange?.(state.selection.empty ? caret : null);
    }
    this.reportFormats();
  }

  private stateAfter(transaction: Transaction): EditorState {
    return this.view.state.apply(this.undoSteps.separate(transaction));
  }

  private reportFormats(): void {
    const formats = activeFormats(this.view.state);
    if (isSameFormats(formats, this.formats)) return;
    this.formats = formats;
    this.owner().onActiveFormatsChange?.(formats);
  }

  private handleKey(event: KeyboardEvent): boolean {
    // The Enter that confirms a composed word is the input method's: it neither sends nor breaks the line.
    if (event.isComposing || event.keyCode === COMPOSITION_KEY_CODE) return false;
    this.owner().onKeyDown?.(event);
    if (event.defaultPrevented) return true;
    return event.key === 'Enter' && this.run(replaceBeforeCaret(0, '\n'));
  }

  /** The library would prevent the default of every Escape, and nothing around the editor would close. */
  private escape(event: KeyboardEvent): boolean {
    if (event.key !== 'Escape') return false;
    this.handleKey(event);
    return true;
  }

  /** Dictation may insert several lines at once. The browser would make elements of them, and the library one line. */
  private insertLines(event: InputEvent): boolean {
    if (event.inputType !== 'insertText' || !event.cancelable || !event.data?.includes('\n')) return false;
    event.preventDefault();
    this.insertText(joinRings(event.data));
    return true;
  }

  /**
   * Leaves selecting to the browser: unlike the library, it follows the mouse outside the field, and scrolls along. But it
   * would place no caret beside a custom emoji that was pressed.
   */
  private press(event: MouseEvent): boolean {
    if (event.target instanceof HTMLImageElement) return false;
    const { view } = this;
    if (view.composing) return true;
    const { from, to } = view.state.selection;
    const place = this.placeAt(event);
    const isOnSelection = view.hasFocus() && place >= from && place <= to; // it may be dragged
    // A field that has just got the focus would return to its earlier selection, which the next letter would replace.
    if (!event.shiftKey && !isOnSelection) this.placeCaret(place);
    if (!view.hasFocus()) view.focus();
    return true;
  }

  private placeAt({ clientX, clientY }: MouseEvent): number {
    const place = this.view.posAtCoords({ left: clientX, top: clientY });
    return place?.pos ?? this.view.state.selection.head;
  }

  private placeCaret(place: number): void {
    const { doc, tr } = this.view.state;
    this.view.dispatch(tr.setSelection(TextSelection.create(doc, place)));
  }

  /** Pastes plain text only. Pasted files are attached by the conversation. */
  private paste(event: ClipboardEvent): boolean {
    event.preventDefault();
    const data = event.clipboardData;
    if (data && (data.files.length === 0 || hasPastedText(data))) this.insertText(plainText(data));
    return true;
  }

  /** Dropped text is handled like pasted text. Dropped files are attached by the conversation. */
  private drop(event: DragEvent): boolean {
    const data = event.dataTransfer;
    if (!data || data.files.length > 0) return true;
    if (this.view.dragging) return false;
    event.preventDefault();
    this.placeCaret(this.placeAt(event));
    this.insertText(plainText(data));
    return true;
  }

  private drawCustomEmoji(node: Node): NodeView {
    const image = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node)).dom as HTMLImageElement;
    if (!node.attrs.previewUrl) {
      void this.owner()
        .loadCustomEmojiPreview(node.attrs.customEmojiId)
        .then((url) => url && image.setAttribute('src', url));
    }
    return { dom: image };
  }
}

function plainText(data: DataTransfer): string {
  return joinRings(data.getData('text/plain')).replace(/\r\n?/g, '\n').replaceAll('\u200b', '');
}

/**
 * Whether a clipboard with files was copied as text: spreadsheets add a picture of the copied cells. File
 * managers add the files' names or paths as text.
 */
export function hasPastedText(data: DataTransfer): boolean {
  const [file] = data.files;
  const text = data.getData('text/plain').trim();
  const isAddress = /^[a-z]+:\/\/\S+$/i.test(text);
  return Boolean(text && file?.type.startsWith('image/')) && !isAddress && !text.endsWith(file!.name);
}

/** A step of its own for Undo. */
function replaceAll(state: EditorState, content: Td.formattedText): Transaction {
  const { tr } = state;
  tr.replaceWith(0, state.doc.content.size, editorDocument(content).content);
  return closeHistory(tr.setSelection(TextSelection.atEnd(tr.doc)));
}

function stateShowing(content: Td.formattedText): EditorState {
  const doc = editorDocument(content);
  return EditorState.create({ doc, plugins, selection: TextSelection.atEnd(doc) });
}

/** Selects everything as text, so that the caret is placed correctly after a replacement. */
function selectText(...[state, dispatch]: Parameters<Command>): boolean {
  dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, 0, state.doc.content.size)));
  return true;
}
