/*
 * Cuts a formatted text into consecutive segments whose texts, joined together, give the original
 * text again. Entities are clipped and sorted, then those with a meaning are taken from left to
 * right, each becoming one segment. The text between them is split into runs of equal style, and
 * each run is searched for unmarked usernames. Styles therefore divide ordinary text but never a
 * link, mention or other segment with a meaning.
 */
import type * as Td from 'tdlib-types';
import { isLinkAddress, withScheme } from '../../../shared/web-address';
import { entityRanges, type TextWithEntities } from './entityRanges';

/** The order of every style list; the first is the outermost element. */
const STYLE_ORDER = ['bold', 'italic', 'underline', 'strike', 'spoiler', 'code', 'pre'] as const;

export type TextStyle = (typeof STYLE_ORDER)[number];

/**
 * Entity types missing here add no style; they may still have a meaning.
 */
const STYLE_OF_ENTITY: Partial<Record<Td.TextEntityType['_'], TextStyle>> = {
  textEntityTypeBold: 'bold',
  textEntityTypeItalic: 'italic',
  textEntityTypeUnderline: 'underline',
  textEntityTypeStrikethrough: 'strike',
  textEntityTypeCode: 'code',
  textEntityTypePre: 'pre',
  textEntityTypePreCode: 'pre',
  textEntityTypeSpoiler: 'spoiler',
};

type SegmentMeaning =
  | { kind: 'plain' | 'email' | 'phone' | 'hashtag' | 'command' }
  | { kind: 'mention'; username: string }
  | { kind: 'mentionUser'; user_id: number }
  | { kind: 'link'; url: string }
  | { kind: 'customEmoji'; customEmojiId: string };

/** A piece of text with a single meaning and set of styles. */
export type TextSegment = SegmentMeaning & { text: string; styles: TextStyle[] };

interface StyleRange {
  start: number;
  end: number;
  style: TextStyle;
}

/**
 * A letter and 4 to 31 more word characters, so names of 5 to 32 characters.
 */
const PLAIN_MENTION = /@[A-Za-z]\w{4,31}/g;

/**
 * A refused address yields undefined, which leaves the text in place as ordinary text.
 */
const linkTo = (url: string) => (isLinkAddress(url) ? ({ kind: 'link', url } as const) : undefined);

/** The meaning that an entity gives its text; undefined for ordinary text. */
function meaningOf(type: Td.TextEntityType, text: string): SegmentMeaning | undefined {
  switch (type._) {
    case 'textEntityTypeMention':
      return { kind: 'mention', username: text.replace(/^@/, '') };
    case 'textEntityTypeMentionName':
      return { kind: 'mentionUser', user_id: type.user_id };
    case 'textEntityTypeUrl':
      return linkTo(withScheme(text));
    case 'textEntityTypeTextUrl':
      return linkTo(type.url);
    case 'textEntityTypeEmailAddress':
      return { kind: 'email' };
    case 'textEntityTypePhoneNumber':
      return { kind: 'phone' };
    case 'textEntityTypeHashtag':
      return { kind: 'hashtag' };
    case 'textEntityTypeBotCommand':
      return { kind: 'command' };
    case 'textEntityTypeCustomEmoji':
      return { kind: 'customEmoji', customEmojiId: type.custom_emoji_id };
    default:
      return undefined;
  }
}

/** The styles that apply anywhere within the range. */
function stylesWithin(ranges: readonly StyleRange[], start: number, end: number): TextStyle[] {
  // Ends are exclusive, so a range from 1 to 5 does not touch one that starts at 5.
  const touching = ranges.filter((range) => range.start < end && range.end > start);
  return STYLE_ORDER.filter((style) => touching.some((range) => range.style === style));
}

/** Splits a range wherever its styles change. */
function styledRuns(ranges: readonly StyleRange[], start: number, end: number) {
  const innerCuts = ranges
    .flatMap((range) => [range.start, range.end])
    .filter((cut) => cut > start && cut < end);
  const runs: { start: number; end: number; styles: TextStyle[] }[] = [];
  // The cuts must be in ascending order, as each run begins where the previous one ended. Adding
  // the end closes the last run. For a bold range from 1 to 5, the stretch from 0 to 3 gives the
  // runs 0 to 1 and 1 to 3.
  for (const cut of new Set([...innerCuts.sort((first, second) => first - second), end])) {
    const previous = runs.at(-1);
    const from = previous?.end ?? start;
    const styles = stylesWithin(ranges, from, cut);
    // A cut may change nothing, as where two bold entities meet. Extending the previous run keeps
    // a username that spans the cut in one piece.
    if (previous?.styles.join() === styles.join()) previous.end = cut;
    else runs.push({ start: from, end: cut, styles });
  }
  return runs;
}

/** Appends one styled run. Usernames in it become mentions even where Telegram has marked none. */
function splitPlainMentions(output: TextSegment[], text: string, styles: TextStyle[]): void {
  let position = 0;
  const appendPlainUpTo = (end: number) => {
    // Skips the empty pieces that arise when a mention opens or closes the run, or when the run
    // itself is empty.
    if (end > position) output.push({ kind: 'plain', text: text.slice(position, end), styles });
  };
  const isCode = styles.includes('code') || styles.includes('pre');
  for (const { 0: mention, index } of isCode ? [] : text.matchAll(PLAIN_MENTION)) {
    if (/\w/.test(text[index - 1] ?? '')) continue; // the middle of an e-mail address
    appendPlainUpTo(index);
    output.push({ kind: 'mention', text: mention, username: mention.slice(1), styles });
    position = index + mention.length;
  }
  appendPlainUpTo(text.length);
}

/** Styles may overlap freely. Of two overlapping meanings the earlier wins; at the same start, the longer. */
export function formattedTextSegments(formatted: TextWithEntities): TextSegment[] {
  const text = formatted?.text ?? '';
  // Empty text still gives one segment, so the result is never an empty list.
  if (!text) return [{ kind: 'plain', text, styles: [] }];

  // entityRanges returns a new array, so sorting in place leaves the message's own entities
  // untouched.
  const ranges = entityRanges(formatted).sort(
    (first, second) => first.start - second.start || second.end - first.end,
  );
  // Collected before any segment is built, because a segment also needs the styles that start
  // inside it.
  const styleRanges = ranges.flatMap(({ start, end, type }) => {
    const style = STYLE_OF_ENTITY[type._];
    return style ? [{ start, end, style }] : [];
  });

  const segments: TextSegment[] = [];
  let position = 0;
  const appendOrdinaryUpTo = (end: number) => {
    for (const run of styledRuns(styleRanges, position, end)) {
      splitPlainMentions(segments, text.slice(run.start, run.end), run.styles);
    }
  };
  for (const { start, end, type } of ranges) {
    const covered = text.slice(start, end);
    // A start before the current position lies inside a segment already taken. That entity loses
    // its meaning, but its remaining text is still added as ordinary text. A refused link does not
    // move the position, so a later entity within the same text can still count.
    const meaning = start >= position && meaningOf(type, covered);
    if (!meaning) continue;
    // The text before the entity has to go first, while the position still marks the end of the
    // previous segment.
    appendOrdinaryUpTo(start);
    segments.push({ ...meaning, text: covered, styles: stylesWithin(styleRanges, start, end) });
    position = end;
  }
  appendOrdinaryUpTo(text.length);
  return segments;
}
