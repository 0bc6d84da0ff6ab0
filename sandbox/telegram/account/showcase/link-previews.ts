/*
 * Makes one message for each kind of link preview, and a few more that show an article in other
 * layouts. A table maps the kind to a function that builds its particular fields from the props of
 * the message. `previewLine` derives the title and the address from the name of the kind, and
 * joins them with those fields when the message is read. The exported list walks the keys of the
 * table, so the order of the entries there is the order of the messages in the chat.
 */
import type { Td } from '../../td';
import { linkContent } from '../contents';
import {
  animationObject,
  audioObject,
  chatPhotoObject,
  documentObject,
  photoObject,
  videoNoteObject,
  videoObject,
  voiceNoteObject,
} from '../media-objects';
import type { Line, Props } from '../scripted-past';
import { plain } from '../text';
import { auctionedGift, upgradedGift } from './gifts';

type Kind = Td.LinkPreviewType['_'];
/**
 * The fields that one kind has besides its `_`, which `previewLine` adds itself.
 */
type Fields<Name extends Kind> = Omit<Extract<Td.LinkPreviewType, { _: Name }>, '_'>;

const AUCTION_SECONDS = 24 * 60 * 60;

/**
 * The picture is drawn from the random source of the message, so it is tied to the place of the
 * line in the script.
 */
const photo = ({ files, random }: Props) => photoObject(files, random.between(1, 400));
const portrait = ({ files, random, date }: Props) => ({
  photo: chatPhotoObject(files, random.between(1, 400), date),
});
/**
 * Used for the three embedded players alike, so the address, length and size are the same and only
 * the thumbnail can differ.
 */
const player = (props: Props) => ({
  url: 'https://player.sandbox.invalid/1',
  thumbnail: photo(props),
  duration: 95,
  width: 640,
  height: 360,
});
const story = ({ writers }: Props) => ({ story_poster_chat_id: writers[0]!, story_id: 1 });
/**
 * For kinds that are built here without fields of their own.
 */
const nothing = () => ({});

/**
 * The mapped type demands an entry for every kind in the Telegram types, so a kind that is added
 * there stops the compilation until it has one here. It also checks the fields of each entry
 * against its kind.
 */
const kinds: { [Name in Kind]: (props: Props) => Fields<Name> } = {
  linkPreviewTypeArticle: (props) => ({ photo: photo(props) }),
  linkPreviewTypePhoto: (props) => ({ photo: photo(props) }),
  linkPreviewTypeApp: (props) => ({ photo: photo(props) }),
  linkPreviewTypeWebApp: (props) => ({ photo: photo(props) }),
  linkPreviewTypeVideo: ({ files }) => ({ video: videoObject(files, 1), start_timestamp: 0 }),
  linkPreviewTypeAnimation: ({ files }) => ({ animation: animationObject(files, 1) }),
  linkPreviewTypeEmbeddedAnimationPlayer: player,
  linkPreviewTypeEmbeddedAudioPlayer: player,
  linkPreviewTypeEmbeddedVideoPlayer: player,
  linkPreviewTypeAlbum: (props) => ({
    media: [
      { _: 'linkPreviewAlbumMediaPhoto', photo: photo(props) },
      { _: 'linkPreviewAlbumMediaVideo', video: videoObject(props.files, 2) },
    ],
    caption: '',
  }),
  linkPreviewTypeChat: (props) => ({
    ...portrait(props),
    type: { _: 'inviteLinkChatTypeSupergroup' },
    creates_join_request: false,
  }),
  linkPreviewTypeUser: (props) => ({ ...portrait(props), is_bot: false }),
  linkPreviewTypeChannelBoost: portrait,
  linkPreviewTypeSupergroupBoost: portrait,
  linkPreviewTypeDirectMessagesChat: portrait,
  linkPreviewTypeVideoChat: (props) => ({
    ...portrait(props),
    is_live_stream: false,
    joins_as_speaker: false,
  }),
  linkPreviewTypeAudio: ({ files }) => ({ audio: audioObject(files, 1, 'Harbour Lights', 'The Lanterns') }),
  linkPreviewTypeVoiceNote: ({ files }) => ({ voice_note: voiceNoteObject(files, 1) }),
  linkPreviewTypeVideoNote: ({ files }) => ({ video_note: videoNoteObject(files, 1) }),
  linkPreviewTypeDocument: ({ files }) => ({ document: documentObject(files, 2, 'Minutes') }),
  linkPreviewTypeSticker: ({ stickers }) => ({ sticker: stickers.pick(0) }),
  linkPreviewTypeStickerSet: ({ stickers }) => ({ stickers: [stickers.pick(1), stickers.pick(2)] }),
  linkPreviewTypeGiftCollection: ({ stickers }) => ({ icons: [stickers.pick(3)] }),
  // The auction starts at the time of the message and ends a day later, so whether it still runs
  // depends on how old the message is.
  linkPreviewTypeGiftAuction: ({ stickers, date }) => ({
    gift: auctionedGift(stickers.pick(4), date),
    auction_end_date: date + AUCTION_SECONDS,
  }),
  // Pick 4 is also the sticker of the auctioned gift, so both previews show the same object.
  linkPreviewTypeUpgradedGift: ({ stickers }) => ({ gift: upgradedGift(stickers.pick(4), stickers.pick(5)) }),
  linkPreviewTypeExternalAudio: () => ({
    url: 'https://media.sandbox.invalid/talk.mp3',
    mime_type: 'audio/mpeg',
    duration: 95,
  }),
  linkPreviewTypeExternalVideo: () => ({
    url: 'https://media.sandbox.invalid/talk.mp4',
    mime_type: 'video/mp4',
    duration: 95,
    width: 640,
    height: 360,
  }),
  linkPreviewTypeStory: story,
  linkPreviewTypeLiveStory: story,
  linkPreviewTypeStoryAlbum: (props) => ({ photo_icon: photo(props) }),
  linkPreviewTypeTheme: () => ({ documents: [] }),
  linkPreviewTypeBackground: nothing,
  linkPreviewTypeGroupCall: nothing,
  linkPreviewTypeInvoice: nothing,
  linkPreviewTypeMessage: nothing,
  linkPreviewTypePremiumGiftCode: nothing,
  linkPreviewTypeShareableChatFolder: nothing,
  linkPreviewTypeUnsupported: nothing,
};

const large = { has_large_media: true, show_large_media: true };
/**
 * Matched at the end of the name, so `Video` covers the external video too, but not the video note
 * or the video chat. `TypeAlbum` includes the end of the prefix to take in the plain album and
 * leave out the story album.
 */
const shownLarge = /(Photo|Video|Animation|Player|TypeAlbum)$/;

function previewLine(kind: keyof typeof kinds, layout: Partial<Td.linkPreview>, text?: string): Line {
  // The lookbehind spares the first letter: `linkPreviewTypeEmbeddedVideoPlayer` becomes "Embedded
  // video player", and its address ends in `embedded-video-player`.
  const name = kind
    .replace('linkPreviewType', '')
    .replace(/(?<=.)[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
  const url = `https://handbook.sandbox.invalid/${name.toLowerCase().replaceAll(' ', '-')}`;
  return (props) => {
    // The cast is needed because TypeScript can't tell that the fields returned for `kind` belong
    // to that same member of the union; the table above has already checked it.
    const type = { _: kind, ...kinds[kind](props) } as Td.LinkPreviewType;
    // The layout comes after the title and type, so it could replace them. The text is normally
    // the address itself; with a `text` of its own, the message no longer shows where the preview
    // leads.
    return { content: { ...linkContent(url, { title: name, type, ...layout }), text: plain(text ?? url) } };
  };
}

/** A preview of every kind, and an article in every layout. */
export const linkPreviewLines: Line[] = [
  ...(Object.keys(kinds) as (keyof typeof kinds)[]).map((kind) =>
    previewLine(kind, shownLarge.test(kind) ? large : {}),
  ),
  previewLine('linkPreviewTypeArticle', { ...large, show_media_above_description: true }),
  previewLine('linkPreviewTypeArticle', { ...large, show_above_text: true }),
  previewLine(
    'linkPreviewTypeArticle',
    { skip_confirmation: false },
    'This text does not show where its preview leads.',
  ),
];
