import type { Mark, Node } from 'prosemirror-model';
import type * as Td from 'tdlib-types';
import { entityTypeForMark, markForEntityType, schema } from './schema';

/**
 * The document in Telegram's format: without one trailing line feed; entities in UTF-16 units, inner first.
 */
export function editorFormattedText(doc: Node): Td.formattedText {
  const spans: Array<{ start: number; end: number; type: Td.TextEntityType; mark?: Mark }> = [];
  let open: typeof spans = [];
  let whole = '';

  doc.forEach((node) => {
    const start = whole.length;
    whole += node.textContent;
    const end = whole.length;
    if (!node.isText) {
      const type = { _: 'textEntityTypeCustomEmoji', custom_emoji_id: node.attrs.customEmojiId } as const;
      spans.push({ start, end, type });
    }
    open = node.marks.map((mark) => {
      const running = open.find((span) => span.mark?.eq(mark));
      if (running) return Object.assign(running, { end });
      const span = { start, end, type: entityTypeForMark(mark), mark };
      spans.push(span);
      return span;
    });
  });

  const text = whole.endsWith('\n') ? whole.slice(0, -1) : whole;
  const entities = spans
    .map(({ start, end, type }): Td.textEntity => {
      return { _: 'textEntity', offset: start, length: Math.min(end, text.length) - start, type };
    })
    .filter(({ length }) => length > 0)
    .sort((a, b) => a.offset - b.offset || a.length - b.length);
  return { _: 'formattedText', text, entities };
}

/** The document that shows a formatted text. */
export function editorDocument({ text, entities }: Td.formattedText): Node {
  const edges = entities.flatMap(({ offset, length }) => [offset, offset + length]);
  const cuts = [...new Set([0, ...edges, text.length])]
    .filter((cut) => cut >= 0 && cut <= text.length)
    .sort((a, b) => a - b);

  const nodes = cuts.slice(1).map((end, index) => {
    const start = cuts[index]!;
    const piece = text.slice(start, end);
    let marks: readonly Mark[] = [];
    let customEmojiId: string | null = null;
    for (const { offset, length, type } of entities) {
      if (offset > start || offset + length < end) continue;
      if (type._ === 'textEntityTypeCustomEmoji' && length === piece.length)
        customEmojiId = type.custom_emoji_id;
      marks = markForEntityType(type)?.addToSet(marks) ?? marks;
    }
    return customEmojiId
      ? schema.nodes.customEmoji.create({ customEmojiId, emoji: piece }, null, marks)
      : schema.text(piece, marks);
  });
  return schema.node('doc', null, nodes);
}

/** The formats that the editor shows, as it writes them; links and hashtags are found by Telegram itself. */
export function editableFormats(text: Td.formattedText): Td.textEntity[] {
  return editorFormattedText(editorDocument(text)).entities;
}

/** The caret's place in the text, in UTF-16 units. */
export function editorCaretOffset(doc: Node, position: number): number {
  return doc.textBetween(0, position).length;
}

/** The document position that is `units` UTF-16 units of text before `position`. */
export function positionBefore(doc: Node, position: number, units: number): number {
  let at = position;
  for (let left = units; left > 0 && at > 0; at--) left -= doc.textBetween(at - 1, at).length;
  return at;
}
