/*
 * Runs the editor's commands against a bare ProseMirror state, with no view or DOM, and checks the
 * resulting text, entities, undo steps and active formats. A table row lists commands that run
 * plays in order from an empty document, passing each transaction through one UndoSteps as Editor
 * does, so grouping for Undo is exercised too. The expected value is then compared with the final
 * document. The last tables call the address and query checks directly, since those need no state.
 */
import { history, undo } from 'prosemirror-history';
import { type Command, EditorState, TextSelection } from 'prosemirror-state';
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import {
  activeFormats,
  completeEmojiShortcode,
  createLink,
  isLinkable,
  replaceBeforeCaret,
  toggleFormat,
  toggleWrap,
} from './commands';
import { findEmojiShortcode, findMention } from './completions';
import { editorDocument, editorFormattedText } from './formattedText';
import { UndoSteps } from './undoSteps';

/**
 * Offset and length count UTF-16 units. The cast is needed because the type name is assembled from
 * a string, so a misspelt name shows up only as a failed comparison.
 */
const entity = (offset: number, length: number, name: string, fields = {}) =>
  ({ _: 'textEntity', offset, length, type: { _: `textEntityType${name}`, ...fields } }) as Td.textEntity;
const formatted = (text: string, ...entities: Td.textEntity[]): Td.formattedText => ({
  _: 'formattedText',
  text,
  entities,
});

/**
 * Inserts the whole text in one transaction. For Undo this differs from one transaction per
 * character: a multi-character insertion stands for a paste.
 */
const type = (text: string) => replaceBeforeCaret(0, text);
/**
 * Takes document positions, not text offsets: they start at 0, and a custom emoji takes one
 * position though its text has two units. So select(0, 3) covers "a", the cat and its space, which
 * are four units of text. Without a second argument it places a caret.
 */
const select =
  (from: number, to = from): Command =>
  (state, dispatch) => {
    dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, from, to)));
    return true;
  };
/**
 * Reads the selection when the command runs, so it sees what the preceding commands selected.
 */
const link =
  (address: string, label: string): Command =>
  (state, dispatch) =>
    createLink(state.selection, address, label)(state, dispatch);
const cat = { customEmojiId: '77', emoji: '😺', previewUrl: null };
const catEntity = (offset: number) => entity(offset, 2, 'CustomEmoji', { custom_emoji_id: '77' });

/**
 * Commands depend on their order, because each receives the state left by the one before. Return
 * values are ignored: a command that refuses dispatches nothing, and the state simply stays as it
 * was.
 */
function run(...commands: Command[]): EditorState {
  // The undo command finds nothing to take back unless the history plugin is in the state.
  let state = EditorState.create({ doc: editorDocument(formatted('')), plugins: [history()] });
  const steps = new UndoSteps();
  for (const command of commands) {
    command(state, (transaction) => {
      state = state.apply(steps.separate(transaction));
    });
  }
  return state;
}

describe('what the editor sends', () => {
  // Entities are compared in order, so their sorting is part of the expectation. In the link row,
  // "this " spans 4 to 9; its trailing space is left out, giving a link from 4 to 8, and the caret
  // goes to 9, so "!" lands outside the link.
  it.each<[string, Command[], Td.formattedText]>([
    [
      'offsets in UTF-16 units',
      [type('😀'), toggleFormat('bold'), type('b')],
      formatted('😀b', entity(2, 1, 'Bold')),
    ],
    [
      'inner entities first',
      [type('ab'), select(0, 2), toggleFormat('italic'), select(0, 1), toggleFormat('bold')],
      formatted('ab', entity(0, 1, 'Bold'), entity(0, 2, 'Italic')),
    ],
    [
      'empty lines, less one trailing line feed, with clamped entities',
      [toggleFormat('bold'), type('a\n\nb\n')],
      formatted('a\n\nb', entity(0, 4, 'Bold')),
    ],
    [
      'a spoiler over a custom emoji',
      [type('a'), replaceBeforeCaret(0, cat), select(0, 3), toggleWrap('spoiler')],
      formatted('a😺\u00a0', entity(0, 4, 'Spoiler'), catEntity(1)),
    ],
    [
      'nothing for code that was switched on and off',
      [toggleWrap('code'), toggleWrap('code'), type('a')],
      formatted('a'),
    ],
    [
      'code that is left at its end',
      [toggleWrap('code'), type('ab'), toggleWrap('code'), type('c')],
      formatted('abc', entity(0, 2, 'Code')),
    ],
    [
      'code or another format, whichever was chosen last',
      [
        toggleWrap('code'),
        type('abc'),
        select(0, 1),
        toggleFormat('bold'),
        select(1, 2),
        link('a.org', 'b'),
        select(0, 1),
        toggleWrap('code'),
      ],
      formatted(
        'abc',
        entity(0, 1, 'Code'),
        entity(1, 1, 'TextUrl', { url: 'https://a.org' }),
        entity(2, 1, 'Code'),
      ),
    ],
    [
      'code that is taken off from inside',
      [toggleWrap('code'), type('ab'), select(1), toggleWrap('code')],
      formatted('ab'),
    ],
    [
      'a link over selected words, which does not grow',
      [type('see this '), select(4, 9), link(' a.org ', 'this '), type('!')],
      formatted('see this !', entity(4, 4, 'TextUrl', { url: 'https://a.org' })),
    ],
    [
      'the address as the label of a link',
      [link('HTTP://a.org', ' ')],
      formatted('HTTP://a.org', entity(0, 12, 'TextUrl', { url: 'HTTP://a.org' })),
    ],
    ['no link without an address', [link(' ', 'label')], formatted('')],
    [
      'a shortcode completed behind a custom emoji',
      [replaceBeforeCaret(0, cat), type(':sm'), completeEmojiShortcode({ query: 'sm', start: 3 }, '🙂')],
      formatted('😺\u00a0🙂', catEntity(0)),
    ],
    [
      'no completion once the caret has left',
      [type(':smile'), select(4), completeEmojiShortcode({ query: 'smile', start: 0 }, '🙂')],
      formatted(':smile'),
    ],
  ])('%s', (_name, commands, expected) => {
    expect(editorFormattedText(run(...commands).doc)).toEqual(expected);
  });
});

it('keeps the formats of an edited message, and leaves to Telegram what it finds by itself', () => {
  const kept = [
    entity(0, 9, 'BlockQuote'),
    entity(1, 3, 'MentionName', { user_id: 5 }),
    catEntity(4),
    entity(6, 3, 'PreCode', { language: 'ts' }),
  ];
  // The hashtag is passed in but is absent from the expected result; the other entities must come
  // back with the same offsets and order.
  const doc = editorDocument(formatted('>Ann😺let #tag', ...kept, entity(10, 4, 'Hashtag')));
  expect(editorFormattedText(doc)).toEqual(formatted('>Ann😺let #tag', ...kept));
});

describe('what Undo takes back at once', () => {
  // Spreading splits by code point, so an emoji made of a surrogate pair would stay one insertion.
  const letters = (text: string) => [...text].map(type);
  const erase = replaceBeforeCaret(1, '');
  // Imitates an input method, which rewrites its unfinished word: everything from the given
  // position to the end is replaced each time. After "a", the calls give "an", "aに", "a日本" and,
  // with a second word at 3, "a日本語".
  const compose =
    (word: number, from: number, text: string): Command =>
    (state, dispatch) => {
      const tr = state.tr.insertText(text, from, state.doc.content.size);
      // The history plugin reads this metadata to recognise steps of the same composition, so
      // calls for one word must share a number.
      dispatch?.(tr.setMeta('composition', word));
      return true;
    };

  it.each<[string, Command[], string[]]>([
    ['plain typing', [...letters('One'), type('\n'), ...letters('two')], ['']],
    [
      'an erased word, but not what was typed before',
      [...letters('One two'), erase, erase, erase],
      ['One two', ''],
    ],
    ['a corrected letter', [...letters('tow'), erase, erase, ...letters('wo')], ['tow', '']],
    [
      'a paste, but not what was typed on',
      [...letters('a '), type('paste'), ...letters(' b')],
      ['a paste', 'a ', ''],
    ],
    ['a text typed over all', [...letters('One'), select(0, 3), ...letters('xy')], ['One', '']],
    ['emoji one by one', [replaceBeforeCaret(0, cat), replaceBeforeCaret(0, cat)], ['😺\u00a0', '']],
    [
      'composed words like typed ones',
      [...letters('a'), compose(1, 1, 'n'), compose(1, 1, 'に'), compose(1, 1, '日本'), compose(2, 3, '語')],
      [''],
    ],
    ['a word composed over all', [...letters('One'), compose(1, 0, 'n'), compose(1, 0, 'に')], ['One', '']],
  ])('%s', (_name, commands, expected) => {
    // The expected text at index i is the one left after i + 1 undos. Each count replays all
    // commands from the start, since run returns only its final state.
    const texts = expected.map((_text, index) => {
      const undone = Array.from({ length: index + 1 }, () => undo);
      return run(...commands, ...undone).doc.textContent;
    });
    expect(texts).toEqual(expected);
  });
});

it('marks a format as active only when the whole selection has it', () => {
  // The second toggle has no selection to change, so it only switches bold off for the next text:
  // the bold run is 0 to 2, and a selection ending at 3 exceeds it.
  const written = [toggleFormat('bold'), type('ab'), toggleFormat('bold'), type('c')];
  expect(activeFormats(run(...written, select(0, 2))).bold).toBe(true);
  expect(activeFormats(run(...written, select(1, 3))).bold).toBe(false);
});

it.each([
  ['example.org', true],
  [' HTTP://user@example.org:8080/a b?c ', true],
  ['192.168.1.1', true],
  ['[::1]/', true],
  ['пример.рф', true],
  ['localhost:8080', false],
  ['http://intranet/page.html', false],
  ['first.last@host', false],
  ['example.org:99999', false],
  ['two words.org', false],
  ['tg://resolve?domain=example.org', false],
])('knows whether Telegram sends a link to %s', (address, expected) => {
  expect(isLinkable(address)).toBe(expected);
});

it.each([
  [findEmojiShortcode, ':sm', { query: 'sm', start: 0 }],
  [findEmojiShortcode, 'a :+1', { query: '+1', start: 2 }],
  [findEmojiShortcode, ':s', null],
  [findEmojiShortcode, 'a:smile', null],
  [findEmojiShortcode, ':sm ile', null],
  [findMention, '@', { query: '', start: 0 }],
  [findMention, 'me@ho', { query: 'ho', start: 2 }],
  [findMention, '@ann ', null],
])('finds the word at the caret (%#)', (find, text, expected) => {
  // The text goes on behind the caret, so a finder that read past it would return "smrest" instead
  // of "sm".
  expect(find(`${text}rest`, text.length)).toEqual(expected);
});
