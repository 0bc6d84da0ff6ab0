/** Shorter names are only cut where nothing else fits either. */
const MIN_DIVIDED_LENGTH = 12;
/** The most of the room that the end of a name may take. */
const END_SHARE = 0.6;
const ELLIPSIS = '…';
const RIGHT_TO_LEFT = /\p{Script=Hebrew}|\p{Script=Arabic}/u;
const LEFT_TO_RIGHT = /\p{Script=Latin}|\p{Script=Cyrillic}|\p{Script=Greek}/u;
const JOINED_LETTERS = /\p{Script=Arabic}/u;

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
const lettersOf = (text: string) => Array.from(segmenter.segment(text), ({ segment }) => segment);

/**
 * Leaves out the middle of a name that is wider than its room, since groups are often named alike but for the end, which
 * begins with a word if one fits. Null for a name that is drawn as a whole and cut at its end: one that is short, mixes
 * both directions, or consists of joined letters.
 */
export function shortenName(name: string, room: number, widthOf: (text: string) => number): string | null {
  if (name.length < MIN_DIVIDED_LENGTH) return null;
  if (RIGHT_TO_LEFT.test(name) && LEFT_TO_RIGHT.test(name)) return null;
  const left = room - widthOf(ELLIPSIS);
  const half = name.slice(name.length / 2);
  const endOf = (parts: readonly string[]) => {
    const from = parts.findIndex(
      (_, at) => widthOf(parts.slice(at).join('').trimStart()) <= left * END_SHARE,
    );
    return from < 0 ? '' : parts.slice(from).join('').trimStart();
  };
  const end = endOf(half.match(/\s+\S+/g) ?? []) || (JOINED_LETTERS.test(name) ? '' : endOf(lettersOf(half)));
  if (!end) return null;
  let start = '';
  for (const letter of lettersOf(name)) {
    if (widthOf(start + letter + ELLIPSIS + end) > room) break;
    start += letter;
  }
  return start.trimEnd() + ELLIPSIS + end;
}
