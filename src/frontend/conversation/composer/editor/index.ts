/** The text field of the composer: formatted text in, formatted text out. */
export { type ActiveFormats, type CustomEmojiChoice, isLinkable, NO_FORMATS } from './commands';
export { findCommand, findEmojiShortcode, findMention, isSameQuery, type TypedQuery } from './completions';
export { hasPastedText, type RichTextAreaHandle } from './editor';
export { editableFormats } from './formattedText';
export { focusMessageFieldSoon, useMessageField, useWritingFocus } from './messageField';
export { RichTextArea } from './RichTextArea';
export type { Format } from './schema';
