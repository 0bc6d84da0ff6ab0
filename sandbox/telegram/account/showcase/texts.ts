/*
 * Makes messages whose formatting covers the text entities, from nested pieces instead of offsets
 * counted by hand. `marked` wraps pieces in an entity, and `rich` walks the tree once, joining the
 * text and noting where each entity begins and ends. Two lines at the end carry no entities: one
 * mixes right-to-left and left-to-right writing, the other has a word too long for a line.
 */
import type { Td } from '../../td';
import type { Line, Props } from '../scripted-past';
import { textContent, toFormatted } from '../text';

/**
 * The names of entity types that have no field but `_`, so that `marked` takes them as a short
 * string. `Bold` qualifies; `PreCode`, which needs a language, does not and has to be given as an
 * object.
 */
type Kind = Td.TextEntityType extends infer Type
  ? Type extends { _: `textEntityType${infer Name}` }
    ? keyof Type extends '_'
      ? Name
      : never
    : never
  : never;
/** Plain text, or a formatted piece that contains others. */
type Piece = string | { type: Td.TextEntityType; pieces: Piece[] };

const marked = (type: Kind | Td.TextEntityType, ...pieces: Piece[]): Piece => ({
  type: typeof type === 'string' ? ({ _: `textEntityType${type}` } as Td.TextEntityType) : type,
  pieces,
});

/** Links, names, tags and commands need no entity: Telegram detects them. */
function rich(...pieces: Piece[]): Pick<Td.message, 'content'> {
  let text = '';
  const entities: Td.textEntity[] = [];
  const add = (piece: Piece) => {
    if (typeof piece === 'string') {
      text += piece;
      return;
    }
    // Offsets count UTF-16 units, as Telegram's do and as `length` gives them. The family emoji
    // alone takes 8, so the nested bold piece is 13 + 7 + 10 = 30 units long.
    const entity: Td.textEntity = { _: 'textEntity', offset: text.length, length: 0, type: piece.type };
    // Added before its children are walked, so an outer entity comes before the inner ones and the
    // list stays sorted by offset.
    entities.push(entity);
    piece.pieces.forEach(add);
    // The length is known only now, when the children have added their text.
    entity.length = text.length - entity.offset;
  };
  pieces.forEach(add);
  return { content: { _: 'messageText', text: toFormatted({ _: 'formattedText', text, entities }) } };
}

/**
 * The emoji itself stays in the text, under the entity. It has to be one that a custom emoji set
 * contains, otherwise the search is empty and reading `id` throws.
 */
const customEmoji = ({ stickers }: Props, emoji: string) =>
  marked({ _: 'textEntityTypeCustomEmoji', custom_emoji_id: stickers.search(emoji, true)[0]!.id }, emoji);

/** Every entity that a text can have. */
export const textLines: Line[] = [
  () =>
    rich(
      marked('Bold', 'Bold'),
      ', ',
      marked('Italic', 'italic'),
      ', ',
      marked('Underline', 'underlined'),
      ', ',
      marked('Strikethrough', 'struck out'),
      ', and ',
      marked('Bold', 'all 👩‍👩‍👧 ', marked('Italic', 'inside ', marked('Underline', 'each other'))),
      '. The gardener ',
      marked('Spoiler', 'did it'),
      '.',
    ),
  () =>
    rich(
      'Run ',
      marked('Code', 'make tea'),
      ' first:\n',
      marked('Pre', 'water   1 l\nleaves  12 g'),
      '\n',
      marked(
        { _: 'textEntityTypePreCode', language: 'python' },
        'for cup in cups:\n    pour(cup, milk=False)',
      ),
    ),
  () =>
    rich(
      marked('BlockQuote', 'Leave the room as you would like to find it.'),
      '\nAnd the long version:\n',
      marked(
        'ExpandableBlockQuote',
        'Chairs go along the wall.\nCups go into the machine.\nWindows are shut.\nLights are off.\nThe key goes into the letter box.',
      ),
    ),
  ({ people, writers }) =>
    rich(
      'Ask @meetup_planner_bot with /plan, or ',
      marked({ _: 'textEntityTypeMentionName', user_id: writers[1]! }, people.get(writers[1]!).first_name),
      ' at ',
      marked('PhoneNumber', '+1 201 555 0142'),
      ' or help@sandbox.invalid. See https://handbook.sandbox.invalid/start and ',
      marked({ _: 'textEntityTypeTextUrl', url: 'https://calendar.sandbox.invalid/' }, 'our calendar'),
      '. #meetup',
    ),
  (props) =>
    rich(
      'Fees in ',
      marked('Cashtag', '$EUR'),
      ' go to ',
      marked('BankCardNumber', '4111 1111 1111 1111'),
      ' by ',
      marked({ _: 'textEntityTypeDateTime', unix_time: props.date + 7 * 86_400 }, 'next week'),
      ', as I say at ',
      marked({ _: 'textEntityTypeMediaTimestamp', media_timestamp: 4 }, '0:04'),
      ' ',
      customEmoji(props, '🎉'),
      customEmoji(props, '👍'),
    ),
  () => ({ content: textContent('مرحباً بالجميع! نلتقي يوم الجمعة الساعة 7 في Harbour Café.') }),
  () => ({ content: textContent(`One word without an end: ${'Donaudampfschifffahrt'.repeat(8)}`) }),
];
