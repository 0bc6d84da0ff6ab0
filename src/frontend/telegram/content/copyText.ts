/*
 * Puts a message's text on the clipboard, with an HTML form beside the plain one if formatting is
 * wanted and the browser can write it. The HTML is built by collecting tags per text position and
 * then walking through the text once.
 */
import type * as Td from 'tdlib-types';
import { escapeHtml } from '../../../shared/escape-html';
import { isLinkAddress } from '../../../shared/web-address';
import { entityRanges, type TextWithEntities } from './entityRanges';
import { formattedTextOrCaption, type MessageWithContent } from './messageText';

type Tags = readonly [opening: string, closing: string];

const TAGS_OF_ENTITY: Partial<Record<Td.TextEntityType['_'], Tags>> = {
  textEntityTypeBold: ['<strong>', '</strong>'],
  textEntityTypeItalic: ['<em>', '</em>'],
  textEntityTypeUnderline: ['<u>', '</u>'],
  textEntityTypeStrikethrough: ['<s>', '</s>'],
  textEntityTypeCode: ['<code>', '</code>'],
  textEntityTypePre: ['<pre><code>', '</code></pre>'],
  textEntityTypePreCode: ['<pre><code>', '</code></pre>'],
};

function tagsOf(type: Td.TextEntityType): Tags | undefined {
  if (type._ !== 'textEntityTypeTextUrl') return TAGS_OF_ENTITY[type._];
  // The address is escaped because it stands inside an attribute. A refused address gets no tags,
  // so its text remains without a link.
  return isLinkAddress(type.url) ? [`<a href="${escapeHtml(type.url)}">`, '</a>'] : undefined;
}

export function formattedTextToHtml(formatted: TextWithEntities): string {
  // Both are indexed by position in the text.
  const openings: string[] = [];
  const closings: string[] = [];
  for (const { start, end, type } of entityRanges(formatted)) {
    const [opening, closing] = tagsOf(type) ?? ['', ''];
    openings[start] = (openings[start] ?? '') + opening;
    // Openings are appended but closings are put in front, so ranges listed from the outside in
    // nest properly: bold and italic over "ab" give <strong><em>ab</em></strong>.
    closings[end] = closing + (closings[end] ?? '');
  }
  const text = formatted?.text ?? '';
  let html = '';
  // Runs one step past the last character, where ranges that reach the end of the text close.
  // Closings come before openings, so neighbouring ranges do not overlap.
  for (let position = 0; position <= text.length; position += 1) {
    html += (closings[position] ?? '') + (openings[position] ?? '') + escapeHtml(text[position] ?? '');
  }
  return html.replaceAll('\n', '<br>');
}

/** Copies a message's text or caption; formatted text is also copied as HTML for programs that support it. */
export async function copyMessageText(message: MessageWithContent, withFormatting: boolean): Promise<void> {
  const formatted = formattedTextOrCaption(message);
  if (!formatted?.text) return;
  const takesRichItems = typeof ClipboardItem !== 'undefined' && 'write' in navigator.clipboard;
  // Without entities, HTML would add nothing to the plain text, so the simpler call is enough.
  if (!withFormatting || !formatted.entities?.length || !takesRichItems) {
    return navigator.clipboard.writeText(formatted.text);
  }
  await navigator.clipboard.write([
    new ClipboardItem({
      'text/plain': new Blob([formatted.text], { type: 'text/plain' }),
      'text/html': new Blob([formattedTextToHtml(formatted)], { type: 'text/html' }),
    }),
  ]);
}
