/*
 * Builds the `formattedText` that message contents carry. `toFormatted` trims the text first,
 * shifts the caller's entities to match, then runs detection on the trimmed string and lets it
 * fill just the stretches those entities leave free. `plain` and `textContent` are shortcuts for
 * text without given entities.
 */
import type { Td } from '../td';

const patterns: [pattern: RegExp, type: Td.TextEntityType['_']][] = [
  [/[\w.+-]+@[\w-]+(\.[\w-]+)+/g, 'textEntityTypeEmailAddress'],
  [/https?:\/\/[^\s]*[^\s.,;:!?)]/g, 'textEntityTypeUrl'],
  [/(?<![\w/@])(?:[\w-]+\.)+(?:com|org|net|invalid)(?:\/[^\s]*[^\s.,;:!?)])?/g, 'textEntityTypeUrl'],
  [/(?<![\w@])@[A-Za-z]\w{3,31}/g, 'textEntityTypeMention'],
  [/(?<![\p{L}\w])#[\p{L}\w]+/gu, 'textEntityTypeHashtag'],
  [/(?<![\w/])\/[A-Za-z]\w*(?:@\w+)?/g, 'textEntityTypeBotCommand'],
];

/** The links, names and tags that Telegram detects in a text. */
function findEntities(text: string): Td.textEntity[] {
  const found: Td.textEntity[] = [];
  const overlaps = (start: number, end: number) =>
    found.some((entity) => start < entity.offset + entity.length && entity.offset < end);
  for (const [pattern, type] of patterns) {
    for (const match of text.matchAll(pattern)) {
      const { index } = match;
      const { length } = match[0];
      if (overlaps(index, index + length)) continue;
      found.push({ _: 'textEntity', offset: index, length, type: { _: type } as Td.TextEntityType });
    }
  }
  return found.sort((one, other) => one.offset - other.offset);
}

/** The text as Telegram stores it: trimmed, with the given and the detected entities. */
export function toFormatted(input: Td.formattedText$Input | undefined | null): Td.formattedText {
  const given = input?.text ?? '';
  const text = given.trimEnd();
  // Counts the leading whitespace removed. For `"  hi "` it is 2, so a given entity at offset 2
  // with length 3 becomes offset 0, length 2: shifted left, then cut at the new end.
  const start = text.length - text.trimStart().length;
  const entities = (input?.entities ?? []).flatMap((entity): Td.textEntity[] => {
    const offset = Math.max(0, (entity.offset ?? 0) - start);
    const end = Math.min(text.length - start, (entity.offset ?? 0) + (entity.length ?? 0) - start);
    // Nothing is left of an entity that covered just trimmed whitespace.
    if (end <= offset || !entity.type) return [];
    return [{ _: 'textEntity', offset, length: end - offset, type: entity.type as Td.TextEntityType }];
  });
  const trimmed = text.trimStart();
  const isFree = ({ offset, length }: Td.textEntity) =>
    !entities.some((entity) => offset < entity.offset + entity.length && entity.offset < offset + length);
  const all = [...entities, ...findEntities(trimmed).filter(isFree)];
  return { _: 'formattedText', text: trimmed, entities: all.sort((one, other) => one.offset - other.offset) };
}

export const plain = (text: string): Td.formattedText => toFormatted({ _: 'formattedText', text });

export const textContent = (text: string): Td.messageText => ({ _: 'messageText', text: plain(text) });
