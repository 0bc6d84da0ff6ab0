/*
 * Builds two catalogue pages, one of message text with audio players and one of animated stickers.
 * `pieces` is joined into one string and the entities are worked out from that same string, so
 * words and formatting stay together. The stickers are one small Lottie animation, written out as
 * data and played many times over. Both components read module constants, so each render shows the
 * same content.
 */
import type * as Td from 'tdlib-types';
import { FormattedText, formattedTextStyles } from '../../../src/frontend/telegram/content';
import { AudioPlayer, LottiePlayer, type TgsAnimation } from '../../../src/frontend/telegram/media';
import type { CatalogueEntry } from '../entry';
import styles from './messages.module.css';

const pieces: [words: string, type?: Td.TextEntityType][] = [
  ['Harbour meetup', { _: 'textEntityTypeBold' }],
  [' is '],
  ['on Friday', { _: 'textEntityTypeStrikethrough' }],
  [' '],
  ['on Saturday', { _: 'textEntityTypeItalic' }],
  ['. Ask @marta_okafor or read '],
  ['the plan', { _: 'textEntityTypeTextUrl', url: 'https://harbour.example/plan' }],
  ['.\nThe door code is '],
  ['4711#', { _: 'textEntityTypeCode' }],
  [', and the guest is '],
  ['our old captain', { _: 'textEntityTypeSpoiler' }],
  ['. '],
  ['#meetup', { _: 'textEntityTypeHashtag' }],
  ['\nنراكم يوم السبت!'],
];

const text = pieces.map(([words]) => words).join('');
/**
 * The offset is the first place where the words occur in the whole text, so formatted words must
 * not turn up earlier in it. "on Friday" follows "Harbour meetup" (14) and " is " (4), which gives
 * offset 18 and length 9. Both count UTF-16 units, as TDLib does.
 */
const entities = pieces.flatMap(([words, type]): Td.textEntity[] =>
  type ? [{ _: 'textEntity', offset: text.indexOf(words), length: words.length, type }] : [],
);

function MessageParts() {
  return (
    <div className={styles.column}>
      <p className={formattedTextStyles.textContent}>
        <FormattedText text={{ text, entities }} />
      </p>
      <AudioPlayer title="Harbour Lights" performer="The Dockside Trio" duration={214} />
      <AudioPlayer
        duration={12}
        waveformData={btoa('Any bytes make a waveform, and these make a lively one.')}
        timeSuffix="48 KB"
      />
    </div>
  );
}

const STICKER_COUNT = 30;

const still = (k: number | number[]) => ({ a: 0, k });
const evenly = { i: { x: [1], y: [1] }, o: { x: [0], y: [0] } };
/**
 * 180 frames at 60 a second last 3 seconds. The composition, its layer and the last keyframe share
 * this end, where 360 degrees looks like 0, so a repeat has no jump.
 */
const frames = { ip: 0, op: 180 };
/**
 * The square is 300 wide with a diagonal of about 424, so its corners stay inside the 512 canvas
 * as it turns about the centre.
 */
const turningSquare: TgsAnimation = {
  ...frames,
  v: '5.5.2',
  w: 512,
  h: 512,
  fr: 60,
  layers: [
    {
      ...frames,
      ty: 4,
      st: 0,
      ks: {
        p: still([256, 256, 0]),
        r: {
          a: 1,
          k: [
            { ...evenly, t: 0, s: [0] },
            { t: frames.op, s: [360] },
          ],
        },
      },
      shapes: [
        { ty: 'rc', s: still([300, 300]), p: still([0, 0]), r: still(60) },
        { ty: 'fl', c: still([0.36, 0.59, 1, 1]), o: still(100) },
      ],
    },
  ],
};

function Stickers() {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard
    <section className={styles.shelf} aria-label="Stickers" tabIndex={0}>
      {[...Array(STICKER_COUNT).keys()].map((place) => (
        <LottiePlayer key={place} animationData={turningSquare} />
      ))}
    </section>
  );
}

export const messages: readonly CatalogueEntry[] = [
  { id: 'message-parts', title: 'Formatted text and audio', Content: MessageParts },
  { id: 'stickers', title: 'Animated stickers', Content: Stickers },
];
