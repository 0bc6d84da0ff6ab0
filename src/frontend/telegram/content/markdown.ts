import type * as Td from 'tdlib-types';

interface MarkdownForm {
  /** Captures the inner text, followed by the URL for links. */
  pattern: RegExp;
  entity(address: string): Td.TextEntityType;
}

/** If two forms begin at the same position, the earlier one in this list wins. */
const FORMS: readonly MarkdownForm[] = [
  { pattern: /```\n?([\s\S]+?)\n?```/y, entity: () => ({ _: 'textEntityTypePre' }) },
  { pattern: /`([^`\n]+)`/y, entity: () => ({ _: 'textEntityTypeCode' }) },
  { pattern: /\*\*([^*]+)\*\*/y, entity: () => ({ _: 'textEntityTypeBold' }) },
  { pattern: /__([^_]+)__/y, entity: () => ({ _: 'textEntityTypeItalic' }) },
  { pattern: /~~([^~]+)~~/y, entity: () => ({ _: 'textEntityTypeStrikethrough' }) },
  { pattern: /\|\|([^|]+)\|\|/y, entity: () => ({ _: 'textEntityTypeSpoiler' }) },
  { pattern: /\+\+([^+]+)\+\+/y, entity: () => ({ _: 'textEntityTypeUnderline' }) },
  {
    pattern: /\[([^\]\n]+)\]\((https?:\/\/[^\s)]+)\)/y,
    entity: (url) => ({ _: 'textEntityTypeTextUrl', url }),
  },
];

function formAt(raw: string, position: number) {
  for (const { pattern, entity } of FORMS) {
    pattern.lastIndex = position;
    const match = pattern.exec(raw);
    if (match) return { inner: match[1]!, type: entity(match[2] ?? ''), end: pattern.lastIndex };
  }
  return undefined;
}

/** Turns typed markers into entities. Forms do not nest: markers inside one stay as typed. */
export function parseComposerMarkdown(raw: string): Td.formattedText {
  const entities: Td.textEntity[] = [];
  let text = '';
  let position = 0;
  while (position < raw.length) {
    const form = formAt(raw, position);
    if (form) {
      entities.push({ _: 'textEntity', offset: text.length, length: form.inner.length, type: form.type });
    }
    text += form?.inner ?? raw[position];
    position = form?.end ?? position + 1;
  }
  return { _: 'formattedText', text, entities };
}

/** Wraps plain text without entities. */
export function plainFormattedText(text: string): Td.formattedText {
  return { _: 'formattedText', text, entities: [] };
}
