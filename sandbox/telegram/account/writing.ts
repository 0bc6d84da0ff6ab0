/*
 * Turns the content a program asks to send into the content that the stored message has.
 * `writeContent` picks a function from `writers` by the input's `_` and refuses kinds that have
 * none. The writers resolve files through the account, fill omitted fields with defaults, and pass
 * texts and captions through `toFormatted`, so limits apply to the trimmed text. Bad input is
 * refused by throwing `invalid`, before any content is returned.
 */
import { basename, extname } from 'node:path';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Account } from '.';
import { animatedEmojiContent, countVotes } from './contents';
import { toFormatted } from './text';

/**
 * Both limits are compared with a string's `length`, so they count UTF-16 units: an emoji outside
 * the basic plane takes two.
 */
const MAX_TEXT_LENGTH = 4096;
const MAX_CAPTION_LENGTH = 1024;

/**
 * Narrows the union of inputs to the member with the given `_`, so that each writer sees the
 * fields of its own kind.
 */
type Input<Kind extends Td.InputMessageContent$Input['_']> = Extract<
  Td.InputMessageContent$Input,
  { _: Kind }
>;
/**
 * The keys are optional: a kind may be left out, and `writeContent` then refuses it at run time.
 * To support a new kind, add a writer under its `_`.
 */
type Writers = {
  [Kind in Td.InputMessageContent$Input['_']]?: (input: Input<Kind>, account: Account) => Td.MessageContent;
};

/** The content of a message that the program sends. */
export function writeContent(
  input: Td.InputMessageContent$Input | undefined,
  account: Account,
): Td.MessageContent {
  if (!input) throw invalid("Can't send message without content");
  // The cast is needed because the compiler can't tell that the writer found under `input._`
  // accepts this very input; the mapped type `Writers` ensures that it does.
  const write = writers[input._] as
    | ((input: Td.InputMessageContent$Input, account: Account) => Td.MessageContent)
    | undefined;
  if (!write) throw invalid('Message content is not supported by the sandbox');
  return write(input, account);
}

/**
 * A missing caption becomes an empty formatted text rather than `undefined`, so contents with a
 * caption field always have an object there.
 */
export function toCaption(input: Td.formattedText$Input | undefined): Td.formattedText {
  const caption = toFormatted(input);
  if (caption.text.length > MAX_CAPTION_LENGTH) throw invalid('MEDIA_CAPTION_TOO_LONG');
  return caption;
}

/**
 * A file without a local path gets a name from its id, such as `file_7`. Such a name has no
 * extension, so `mimeTypeOf` falls back to the generic type for it.
 */
const nameOf = (file: Td.file) => basename(file.local.path || `file_${file.id}`);

const mimeTypes: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.ogg': 'audio/ogg',
  '.oga': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain',
};

/**
 * Goes by the file's name alone, never its bytes: `Photo.JPG` gives `.jpg` and so `image/jpeg`.
 */
const mimeTypeOf = (file: Td.file) =>
  mimeTypes[extname(nameOf(file)).toLowerCase()] ?? 'application/octet-stream';

/**
 * The format is declared as JPEG whatever the file is. Width and height are the caller's, or 0 if
 * omitted.
 */
function thumbnailOf(
  input: Td.inputThumbnail$Input | null | undefined,
  { files }: Account,
): Td.thumbnail | undefined {
  if (!input?.thumbnail) return undefined;
  const { width = 0, height = 0 } = input;
  return {
    _: 'thumbnail',
    format: { _: 'thumbnailFormatJpeg' },
    width,
    height,
    file: files.resolve(input.thumbnail),
  };
}

/** The fields that videos and animations have in common. */
const movingPicture = (
  input: Pick<Input<'inputMessageVideo'>, 'duration' | 'width' | 'height' | 'thumbnail'>,
  file: Td.file,
  account: Account,
) => ({
  duration: input.duration ?? 0,
  width: input.width ?? 0,
  height: input.height ?? 0,
  file_name: nameOf(file),
  mime_type: mimeTypeOf(file),
  has_stickers: false,
  thumbnail: thumbnailOf(input.thumbnail, account),
});

/**
 * Defaults for visual media. Writers spread them before their own values, because the later key
 * wins; spreading them last would discard what the input asked for.
 */
const shown = { show_caption_above_media: false, has_spoiler: false, is_secret: false };

const writers: Writers = {
  inputMessageText({ text, link_preview_options }, { stickers }) {
    // Trimming comes before both checks, so a text of nothing but whitespace is refused as empty,
    // and surrounding spaces don't count towards the limit.
    const formatted = toFormatted(text);
    if (formatted.text === '') throw invalid('Message text is empty');
    if (formatted.text.length > MAX_TEXT_LENGTH) throw invalid('MESSAGE_TOO_LONG');
    const emoji = animatedEmojiContent(stickers, formatted.text);
    // Matches exactly one pictograph with an optional variation selector: `👍` passes, `👍👍` and `👍
    // ok` don't. Emoji joined from several code points, such as families and flags, stay plain
    // text as well.
    const isLoneEmoji = /^\p{Extended_Pictographic}\uFE0F?$/u.test(formatted.text);
    // Without a sticker for the emoji the message stays an ordinary text. Otherwise the emoji
    // content replaces the text content, and link preview options are dropped.
    if (isLoneEmoji && emoji.animated_emoji.sticker) return emoji;
    return {
      _: 'messageText',
      text: formatted,
      link_preview_options: (link_preview_options as Td.linkPreviewOptions | null) ?? undefined,
    };
  },
  // The photo gets a single size with the dimensions the caller gave; they aren't measured from
  // the file, so they are 0 when omitted.
  inputMessagePhoto(
    { photo, width = 0, height = 0, caption, show_caption_above_media, has_spoiler },
    { files },
  ) {
    const file = files.resolve(photo);
    return {
      _: 'messagePhoto',
      photo: {
        _: 'photo',
        has_stickers: false,
        sizes: [{ _: 'photoSize', type: 'i', photo: file, width, height, progressive_sizes: [] }],
      },
      caption: toCaption(caption),
      ...shown,
      show_caption_above_media: show_caption_above_media ?? false,
      has_spoiler: has_spoiler ?? false,
    };
  },
  // The same resolved file serves as the video and as the source of its name and MIME type, which
  // `movingPicture` derives from it.
  inputMessageVideo(input, account) {
    const file = account.files.resolve(input.video);
    return {
      _: 'messageVideo',
      video: {
        _: 'video',
        ...movingPicture(input, file, account),
        supports_streaming: input.supports_streaming ?? false,
        video: file,
      },
      alternative_videos: [],
      storyboards: [],
      start_timestamp: 0,
      caption: toCaption(input.caption),
      ...shown,
      has_spoiler: input.has_spoiler ?? false,
    };
  },
  inputMessageAnimation(input, account) {
    const file = account.files.resolve(input.animation);
    return {
      _: 'messageAnimation',
      animation: {
        _: 'animation',
        ...movingPicture(input, file, account),
        animation: file,
      },
      caption: toCaption(input.caption),
      ...shown,
    };
  },
  // Title and performer come from the input alone and are empty if omitted; nothing is read from
  // the file's tags.
  inputMessageAudio(input, account) {
    const file = account.files.resolve(input.audio);
    return {
      _: 'messageAudio',
      audio: {
        _: 'audio',
        duration: input.duration ?? 0,
        title: input.title ?? '',
        performer: input.performer ?? '',
        file_name: nameOf(file),
        mime_type: mimeTypeOf(file),
        album_cover_thumbnail: thumbnailOf(input.album_cover_thumbnail, account),
        external_album_covers: [],
        audio: file,
      },
      caption: toCaption(input.caption),
    };
  },
  inputMessageDocument(input, account) {
    const file = account.files.resolve(input.document);
    return {
      _: 'messageDocument',
      document: {
        _: 'document',
        file_name: nameOf(file),
        mime_type: mimeTypeOf(file),
        thumbnail: thumbnailOf(input.thumbnail, account),
        document: file,
      },
      caption: toCaption(input.caption),
    };
  },
  // The waveform is passed on as given; the MIME type depends on the extension, so a voice file
  // ending in `.oga` is `audio/ogg`.
  inputMessageVoiceNote({ voice_note, duration = 0, waveform = '', caption }, { files }) {
    const voice = files.resolve(voice_note);
    return {
      _: 'messageVoiceNote',
      voice_note: { _: 'voiceNote', duration, waveform, mime_type: mimeTypeOf(voice), voice },
      caption: toCaption(caption),
      is_listened: false,
    };
  },
  // Video notes have no caption. `length` is both width and height, as the picture is square.
  inputMessageVideoNote({ video_note, duration = 0, length = 384 }, { files }) {
    const video = files.resolve(video_note);
    return {
      _: 'messageVideoNote',
      video_note: { _: 'videoNote', duration, waveform: '', length, video },
      is_viewed: false,
      is_secret: false,
    };
  },
  inputMessageSticker({ sticker, width = 512, height = 512, emoji = '' }, { files, stickers }) {
    const file = files.resolve(sticker);
    // A file that belongs to a sticker found by either search is sent as that sticker, with its
    // own size, emoji and set; the caller's values are then ignored. Any other file becomes a
    // regular WebP sticker outside any set, described by the caller's values.
    const known = [...stickers.search('', false), ...stickers.search('', true)].find(
      (it) => it.sticker.id === file.id,
    );
    return {
      _: 'messageSticker',
      sticker: known ?? {
        _: 'sticker',
        id: '0',
        set_id: '0',
        width,
        height,
        emoji,
        format: { _: 'stickerFormatWebp' },
        full_type: { _: 'stickerFullTypeRegular' },
        sticker: file,
      },
      is_premium: false,
    };
  },
  // A static location has a live period of 0. For a live one the whole period is still ahead when
  // it is sent, so `expires_in` starts out equal to it.
  inputMessageLocation({ location, live_period = 0, heading = 0, proximity_alert_radius = 0 }) {
    if (!location) throw invalid('Location must be non-empty');
    return {
      _: 'messageLocation',
      location: toLocation(location),
      live_period,
      expires_in: live_period,
      heading,
      proximity_alert_radius,
    };
  },
  inputMessageVenue({ venue }) {
    // The location is the one part a venue can't do without; the other fields become empty
    // strings.
    if (!venue?.location) throw invalid('Venue must be non-empty');
    const { title = '', address = '', provider = '', id = '', type = '' } = venue;
    const location = toLocation(venue.location);
    return { _: 'messageVenue', venue: { _: 'venue', location, title, address, provider, id, type } };
  },
  inputMessageContact({ contact }) {
    // An empty first name is refused like a missing one. `user_id` is 0 for a contact that isn't
    // linked to a user.
    if (!contact?.first_name) throw invalid('Contact first name must be non-empty');
    const { phone_number = '', first_name, last_name = '', vcard = '', user_id = 0 } = contact;
    return {
      _: 'messageContact',
      contact: { _: 'contact', phone_number, first_name, last_name, vcard, user_id },
    };
  },
  // The value follows from the clock, not from chance: at time 1000 it is 1 + 1000 % 6 = 5, and
  // throws at the same time are equal. It stays within 1 to 6 for any emoji.
  inputMessageDice({ emoji = '🎲' }, { now }) {
    return {
      _: 'messageDice',
      emoji,
      value: 1 + (now() % 6),
      success_animation_frame_number: 0,
    };
  },
  // The cast widens the library's own type to `PollInput`, so that `writePoll` can read the fields
  // of both shapes.
  inputMessagePoll: (input, account) => writePoll(input as PollInput, account),
};

function toLocation({
  latitude = 0,
  longitude = 0,
  horizontal_accuracy = 0,
}: Td.location$Input): Td.location {
  return { _: 'location', latitude, longitude, horizontal_accuracy };
}

/**
 * An option is either a formatted text itself, whose `text` is a string, or an object whose `text`
 * is a formatted text. `writePoll` tells them apart by that type.
 */
type TextOrOption = Td.formattedText$Input | { text?: Td.formattedText$Input };

/** Polls as both shapes of the library describe them: the older one has one correct option and plain texts. */
type PollInput = Omit<Input<'inputMessagePoll'>, 'options' | 'type'> & {
  options?: readonly TextOrOption[];
  /**
   * Used only if the poll's type doesn't have `allow_multiple_answers`.
   */
  allows_multiple_answers?: boolean;
  type?: {
    _: string;
    allow_multiple_answers?: boolean;
    correct_option_id?: number;
    /**
     * The resulting poll holds one correct option, so the first of these is used, and only when
     * `correct_option_id` is absent.
     */
    correct_option_ids?: number[];
    explanation?: Td.formattedText$Input;
  };
};

/**
 * Both limits are inclusive. The refusals in `writePoll` spell the numbers out, so change them
 * together.
 */
const MIN_OPTIONS = 2;
const MAX_OPTIONS = 12;

function writePoll(input: PollInput, { people, now }: Account): Td.messagePoll {
  const { question, options = [], type, is_anonymous = false, open_period = 0, close_date = 0 } = input;
  const text = toFormatted(question);
  if (text.text === '') throw invalid('Poll question must be non-empty');
  if (options.length < MIN_OPTIONS) throw invalid('Poll must have at least 2 option');
  if (options.length > MAX_OPTIONS) throw invalid('Poll can have at most 12 options');
  // Comparing the ending accepts `pollTypeQuiz` as well as `inputPollTypeQuiz`. A poll without a
  // type is a regular one.
  const isQuiz = type?._.endsWith('Quiz') ?? false;
  // The id joins the user's id with the last three digits of the time: user 42 at 1234567 gives
  // "42567". The poll starts without votes and passes through `countVotes`, whose result is what
  // the message holds. A quiz that names no correct option gets the first one.
  return {
    _: 'messagePoll',
    poll: countVotes({
      _: 'poll',
      id: String(people.viewerId * 1000 + (now() % 1000)),
      question: text,
      options: options.map((option) => ({
        _: 'pollOption',
        text: toFormatted(typeof option.text === 'object' ? option.text : (option as Td.formattedText$Input)),
        voter_count: 0,
        vote_percentage: 0,
        is_chosen: false,
        is_being_chosen: false,
      })),
      total_voter_count: 0,
      recent_voter_ids: [],
      is_anonymous,
      type: isQuiz
        ? {
            _: 'pollTypeQuiz',
            correct_option_id: type?.correct_option_id ?? type?.correct_option_ids?.[0] ?? 0,
            explanation: toFormatted(type?.explanation),
          }
        : {
            _: 'pollTypeRegular',
            allow_multiple_answers: type?.allow_multiple_answers ?? input.allows_multiple_answers ?? false,
          },
      open_period,
      close_date,
      is_closed: false,
    }),
  };
}
