import { type Mark, type MarkSpec, Schema } from 'prosemirror-model';
import type * as Td from 'tdlib-types';

/** The on/off formats, and the Telegram entity for each. */
const TOGGLED_ENTITIES = {
  bold: 'textEntityTypeBold',
  italic: 'textEntityTypeItalic',
  underline: 'textEntityTypeUnderline',
  strikeThrough: 'textEntityTypeStrikethrough',
  code: 'textEntityTypeCode',
  spoiler: 'textEntityTypeSpoiler',
} as const;

export type ToggledFormat = keyof typeof TOGGLED_ENTITIES;
export type Format = ToggledFormat | 'link';

/** Formats that the toolbar lacks but an edited message may have; editing must not remove them. */
const KEPT_ENTITIES: ReadonlySet<Td.TextEntityType['_']> = new Set([
  'textEntityTypePre',
  'textEntityTypePreCode',
  'textEntityTypeBlockQuote',
  'textEntityTypeExpandableBlockQuote',
  'textEntityTypeMentionName',
] as const);

const formats: Record<Format, MarkSpec> = {
  bold: { toDOM: () => ['strong'] },
  italic: { toDOM: () => ['em'] },
  underline: { toDOM: () => ['u'] },
  strikeThrough: { toDOM: () => ['s'] },
  code: { toDOM: () => ['code'] },
  spoiler: { toDOM: () => ['span', { 'data-spoiler': 'true' }] },
  // No `href`: in the editor, a link is text to be edited and must not be opened.
  link: { attrs: { url: {} }, inclusive: false, toDOM: ({ attrs }) => ['a', { 'data-tooltip': attrs.url }] },
};
// Telegram drops all other formats of code. So whichever is chosen last replaces the other.
for (const name of Object.keys(formats) as Format[])
  formats[name].excludes = name === 'code' ? Object.keys(formats).join(' ') : `${name} code`;

const kept: MarkSpec = {
  attrs: { entity: {} },
  inclusive: false,
  excludes: '',
  toDOM: ({ attrs }) => ['span', { 'data-entity': attrs.entity._ }],
};

/** A message is one run of inline content: line feeds are characters, and there are no paragraphs. */
export const schema = new Schema({
  nodes: {
    doc: { content: 'inline*', whitespace: 'pre' },
    text: { group: 'inline' },
    // One position in the document, but as long as its emoji in the text.
    customEmoji: {
      group: 'inline',
      inline: true,
      atom: true,
      selectable: false,
      attrs: { customEmojiId: {}, emoji: {}, previewUrl: { default: null } },
      leafText: ({ attrs }) => attrs.emoji,
      toDOM: ({ attrs }) => [
        'img',
        {
          'data-custom-emoji-id': attrs.customEmojiId,
          alt: attrs.emoji,
          src: attrs.previewUrl,
          class: 'composer-custom-emoji',
          contenteditable: 'false',
          draggable: 'false',
        },
      ],
    },
  },
  marks: { ...formats, kept },
});

export function entityTypeForMark({ type, attrs }: Mark): Td.TextEntityType {
  if (type === schema.marks.link) return { _: 'textEntityTypeTextUrl', url: attrs.url };
  if (type === schema.marks.kept) return attrs.entity;
  return { _: TOGGLED_ENTITIES[type.name as ToggledFormat] };
}

/** Returns null for entities that Telegram detects itself, such as hashtags and plain URLs. */
export function markForEntityType(entity: Td.TextEntityType): Mark | null {
  if (entity._ === 'textEntityTypeTextUrl') return schema.marks.link.create({ url: entity.url });
  if (KEPT_ENTITIES.has(entity._)) return schema.marks.kept.create({ entity });
  const format = Object.entries(TOGGLED_ENTITIES).find(([, name]) => name === entity._)?.[0];
  return format ? schema.mark(format) : null;
}
