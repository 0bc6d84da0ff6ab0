/*
 * Makes up the contents of chat messages. A table holds one maker for each kind of content, and
 * the makers take their varying values from the random source in the data they receive.
 * tellContent chooses a kind by weight for the sort of chat and runs its maker; makeContent runs a
 * kind named by the caller with a fresh random source. The larger contents have exported builders
 * that also accept fixed values. Draws happen in the order of evaluation, so adding, removing or
 * moving one changes what is drawn later from the same source.
 */
import { createRandom, type Random } from '../../world/random';
import type { Td } from '../td';
import type { Files } from './files';
import {
  animationObject,
  audioObject,
  documentObject,
  photoObject,
  videoNoteObject,
  videoObject,
  voiceNoteObject,
} from './media-objects';
import type { People } from './people';
import { bands, captions, fileNames, phrases, placeNames, pollQuestions, songTitles } from './phrases';
import type { Stickers } from './stickers';
import { plain } from './text';

/** The data from which the content of a generated message is made. */
export interface Told {
  random: Random;
  files: Files;
  stickers: Stickers;
  people: People;
  /** Ids of the people who write in the chat. */
  writers: number[];
  date: number;
}

type Maker = (told: Told) => Td.MessageContent;

const caption = ({ random }: Told) => plain(random.pick(captions));
/**
 * Files knows a generated file by its look and variant, so two messages that draw the same number
 * for the same look can share one file.
 */
const variantOf = ({ random }: Told) => random.between(1, 400);
/**
 * Latitude is drawn before longitude, and each spans a tenth of a degree: fractions of 0.5 and 0.2
 * give 53.55 and 9.92.
 */
const locationOf = ({ random }: Told): Td.location => ({
  _: 'location',
  latitude: 53.5 + random.fraction() / 10,
  longitude: 9.9 + random.fraction() / 10,
  horizontal_accuracy: 0,
});

/**
 * `satisfies` checks each entry against Maker but keeps the literal keys, from which ContentKind
 * is derived. A new entry can be requested by name at once, but tellContent chooses it only after
 * it gets a weight, and the compiler does not ask for one because the weights are partial.
 */
const makers = {
  text: ({ random }) => ({ _: 'messageText', text: plain(random.pick(phrases)) }),
  link: ({ random }) => linkContent(`https://handbook.sandbox.invalid/chapter-${random.between(1, 20)}`),
  photo: (told) => photoContent(told.files, variantOf(told), caption(told)),
  video: (told) => ({
    _: 'messageVideo',
    video: videoObject(told.files, variantOf(told)),
    alternative_videos: [],
    storyboards: [],
    start_timestamp: 0,
    caption: caption(told),
    show_caption_above_media: false,
    has_spoiler: false,
    is_secret: false,
  }),
  animation: (told) => ({
    _: 'messageAnimation',
    animation: animationObject(told.files, variantOf(told)),
    caption: plain(''),
    show_caption_above_media: false,
    has_spoiler: false,
    is_secret: false,
  }),
  audio: (told) => ({
    _: 'messageAudio',
    audio: audioObject(told.files, variantOf(told), told.random.pick(songTitles), told.random.pick(bands)),
    caption: plain(''),
  }),
  voiceNote: (told) => ({
    _: 'messageVoiceNote',
    voice_note: voiceNoteObject(told.files, variantOf(told)),
    caption: plain(''),
    is_listened: told.random.chance(0.7),
  }),
  videoNote: (told) => ({
    _: 'messageVideoNote',
    video_note: videoNoteObject(told.files, variantOf(told)),
    is_viewed: told.random.chance(0.7),
    is_secret: false,
  }),
  document: (told) => ({
    _: 'messageDocument',
    document: documentObject(told.files, variantOf(told), told.random.pick(fileNames)),
    caption: caption(told),
  }),
  sticker: ({ stickers, random }) => ({
    _: 'messageSticker',
    sticker: stickers.pick(random.between(0, 1000)),
    is_premium: false,
  }),
  animatedEmoji: ({ stickers, random }) => {
    const emoji = random.pick(['😂', '👍', '🎉', '❤']);
    return animatedEmojiContent(stickers, emoji);
  },
  location: (told) => ({
    _: 'messageLocation',
    location: locationOf(told),
    live_period: 0,
    expires_in: 0,
    heading: 0,
    proximity_alert_radius: 0,
  }),
  venue: (told) => ({
    _: 'messageVenue',
    venue: {
      _: 'venue',
      location: locationOf(told),
      title: told.random.pick(placeNames),
      address: '1 Sandbox Street',
      provider: 'foursquare',
      id: '',
      type: '',
    },
  }),
  // The name and the user id come from the same writer, so the card matches a person of the chat.
  // The list of writers must not be empty here, nor for `joined`.
  contact: ({ random, writers, people }) => {
    const { id, first_name, last_name } = people.get(random.pick(writers));
    return {
      _: 'messageContact',
      contact: { _: 'contact', phone_number: '12015550142', first_name, last_name, vcard: '', user_id: id },
    };
  },
  poll: ({ random }) => pollContent(random, random.pick(pollQuestions)),
  call: ({ random }) => ({
    _: 'messageCall',
    unique_id: '0',
    is_video: random.chance(0.3),
    discard_reason: random.chance(0.7) ? { _: 'callDiscardReasonHungUp' } : { _: 'callDiscardReasonMissed' },
    duration: random.between(0, 900),
  }),
  joined: ({ random, writers }) => ({ _: 'messageChatAddMembers', member_user_ids: [random.pick(writers)] }),
  joinedByLink: () => ({ _: 'messageChatJoinByLink' }),
} satisfies Record<string, Maker>;

export type ContentKind = keyof typeof makers;

/**
 * The cast gives the call the single result type Td.MessageContent instead of a union of what the
 * separate makers return.
 */
export const contentOf = (kind: ContentKind, told: Told) => (makers[kind] as Maker)(told);

/** Generates a new content of that kind. */
export function makeContent(
  kind: ContentKind,
  parts: Pick<Told, 'files' | 'stickers' | 'people'>,
  writers: number[],
): Td.MessageContent {
  // Raised before use, so the first content gets 1 and no two calls share a number. The result
  // therefore depends on how many contents were made before it in this process, whichever account
  // asked.
  madeCount += 1;
  return contentOf(kind, { ...parts, random: createRandom(madeCount), writers, date: 0 });
}

let madeCount = 0;

/** How often each kind of content occurs, by kind of chat. */
const weights: Record<'private' | 'group' | 'channel', Partial<Record<ContentKind, number>>> = {
  private: {
    text: 60,
    link: 3,
    photo: 9,
    video: 2,
    animation: 2,
    audio: 1,
    voiceNote: 4,
    videoNote: 1,
    document: 3,
    sticker: 5,
    animatedEmoji: 2,
    location: 1,
    contact: 1,
    call: 3,
  },
  group: {
    text: 62,
    link: 4,
    photo: 9,
    video: 2,
    animation: 3,
    audio: 1,
    voiceNote: 3,
    videoNote: 1,
    document: 3,
    sticker: 4,
    animatedEmoji: 1,
    venue: 1,
    poll: 1,
    joined: 2,
    joinedByLink: 1,
  },
  channel: { text: 50, link: 12, photo: 22, video: 6, document: 5, poll: 2 },
};

/**
 * Weights are relative and need not add up to 100; those of a channel add up to 97. A fraction of
 * 0.6 there gives 58.2: text takes off 50 and leaves 8.2, link takes off 12 and leaves -3.8, so a
 * link is made.
 */
export function tellContent(chatKind: keyof typeof weights, told: Told): Td.MessageContent {
  const choices = Object.entries(weights[chatKind]) as [ContentKind, number][];
  let choice = told.random.fraction() * choices.reduce((sum, [, weight]) => sum + weight, 0);
  for (const [kind, weight] of choices) {
    choice -= weight;
    if (choice < 0) return contentOf(kind, told);
  }
  // Reached only if no weight brought the choice below zero, as when rounding gives the full sum.
  // Text then serves as the fallback.
  return makers.text(told);
}

/**
 * The given preview fields are spread last and so replace the defaults. The displayed address is
 * computed from the `url` argument, so a caller who overrides `url` in the preview must override
 * `display_url` too.
 */
export function linkContent(url: string, preview: Partial<Td.linkPreview> = {}): Td.messageText {
  return {
    _: 'messageText',
    text: plain(`Have you read this? ${url}`),
    link_preview: {
      _: 'linkPreview',
      url,
      display_url: url.replace('https://', ''),
      site_name: 'Handbook',
      title: 'How we work together',
      description: plain('Everything that newcomers ask, answered in one place.'),
      author: '',
      type: { _: 'linkPreviewTypeArticle' },
      has_large_media: false,
      show_large_media: false,
      show_media_above_description: false,
      skip_confirmation: true,
      show_above_text: false,
      instant_view_version: 0,
      ...preview,
    },
  };
}

export function photoContent(files: Files, variant: number, text: Td.formattedText): Td.messagePhoto {
  return {
    _: 'messagePhoto',
    photo: photoObject(files, variant),
    caption: text,
    show_caption_above_media: false,
    has_spoiler: false,
    is_secret: false,
  };
}

/**
 * Only a sticker in the TGS format is taken, the first one found; without one the sticker is
 * undefined and the emoji itself remains.
 */
export function animatedEmojiContent(stickers: Stickers, emoji: string): Td.messageAnimatedEmoji {
  return {
    _: 'messageAnimatedEmoji',
    animated_emoji: {
      _: 'animatedEmoji',
      sticker: stickers.search(emoji, false).find(({ format }) => format._ === 'stickerFormatTgs'),
      sticker_width: 512,
      sticker_height: 512,
      fitzpatrick_type: 0,
    },
    emoji,
  };
}

export function pollContent(random: Random, [question, options]: [string, string[]]): Td.messagePoll {
  const isAnonymous = random.chance(0.7);
  // Drawn before the poll is built, because the options and the total must come from the same
  // numbers.
  const votes = options.map(() => random.between(0, 12));
  return {
    _: 'messagePoll',
    poll: countVotes({
      _: 'poll',
      id: String(random.between(1, 2 ** 31)),
      question: plain(question),
      options: options.map((text, place) => ({
        _: 'pollOption',
        text: plain(text),
        voter_count: votes[place]!,
        vote_percentage: 0,
        is_chosen: false,
        is_being_chosen: false,
      })),
      total_voter_count: votes.reduce((sum, count) => sum + count, 0),
      recent_voter_ids: [],
      is_anonymous: isAnonymous,
      type: { _: 'pollTypeRegular', allow_multiple_answers: random.chance(0.3) },
      open_period: 0,
      close_date: 0,
      is_closed: random.chance(0.2),
    }),
  };
}

/** The poll with its percentages computed. */
export function countVotes(poll: Td.poll): Td.poll {
  // Works on a copy, so the given poll keeps its old percentages. The total is trusted as given,
  // not summed again. Votes of 3, 4 and 5 out of 12 become 25, 33 and 42; as each share is rounded
  // by itself, 1, 1 and 1 give 33 each, which adds up to 99. A total of zero would divide to NaN,
  // hence the separate case.
  const { total_voter_count } = poll;
  return {
    ...poll,
    options: poll.options.map((option) => ({
      ...option,
      vote_percentage:
        total_voter_count === 0 ? 0 : Math.round((100 * option.voter_count) / total_voter_count),
    })),
  };
}
