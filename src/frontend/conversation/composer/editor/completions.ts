/** A word being typed after a sign such as "@", up to the caret. */
export interface TypedQuery {
  /** The text between the sign and the caret. */
  query: string;
  /** The offset of the sign. */
  start: number;
}

/** Finds a colon at the start of a word, followed by at least two characters of an emoji's name. */
export function findEmojiShortcode(text: string, caret: number): TypedQuery | null {
  const found = queryBehind(':', text, caret);
  if (!found || /\S/.test(text.charAt(found.start - 1))) return null;
  return /^[a-z0-9_+-]{2,}$/i.test(found.query) ? found : null;
}

/** Finds an "@", which need not start a word, and the rest of its word. */
export function findMention(text: string, caret: number): TypedQuery | null {
  const found = queryBehind('@', text, caret);
  return found && !/[ \n]/.test(found.query) ? found : null;
}

/** Finds the start of a bot's command that is the whole text. */
export function findCommand(text: string, caret: number): TypedQuery | null {
  return caret === text.length && /^\/\w*$/.test(text) ? { query: text.slice(1), start: 0 } : null;
}

export function isSameQuery(a: TypedQuery | null, b: TypedQuery | null): boolean {
  return a?.start === b?.start && a?.query === b?.query;
}

function queryBehind(sign: string, text: string, caret: number): TypedQuery | null {
  // A caret beyond the text is after the trailing line feed, which the text omits.
  if (caret > text.length) return null;
  const start = text.slice(0, caret).lastIndexOf(sign);
  return start < 0 ? null : { query: text.slice(start + 1, caret), start };
}
