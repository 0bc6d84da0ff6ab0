/*
 * Reads what the interface needs out of a message: its file, thumbnail, name, size, duration,
 * caption and link. Most getters go through mediaOf, which maps each kind of content to one common
 * shape, so a new kind is mainly added there. Documents, stickers and photo thumbnails need paths
 * of their own where that shape does not cover them. The predicates at the end decide how a
 * message opens, and the merge keeps lists unique and sorted. Absent messages and fields are
 * accepted throughout the getters and yield undefined, 0 or a default name.
 */
import type * as Td from 'tdlib-types';
import { plainFileName } from '../../../shared/attachment-kinds';
import { messageKey } from '../data';

/**
 * Asks for nothing but the content, so that partial messages and absent ones can be passed without
 * a check.
 */
type Message = { content?: Td.MessageContent | null } | null | undefined;

export interface MediaFileRef {
  fileId: number;
  /** Set only once the download has completed. */
  localPath?: string;
}

interface MediaThumbnailRef extends MediaFileRef {
  /** The thumbnail is a short clip. */
  isVideo: boolean;
}

export interface LinkPreviewInfo {
  url: string;
  title?: string;
  description?: string;
  siteName?: string;
  photo?: MediaFileRef;
}

/** The minimum length of a photo's longer side, in pixels, to look sharp as a tile. */
const THUMBNAIL_MIN_SIDE_PX = 320;
const BADGE_MAX_LETTERS = 4;

/**
 * Entries must be in lower case, because isDocumentOf converts a document's type before looking it
 * up.
 */
const IMAGE_MIME_TYPES = new Set([
  'image/jpeg',
  'image/jpg',
  'image/png',
  'image/gif',
  'image/webp',
  'image/avif',
  'image/bmp',
]);
const VIDEO_MIME_TYPES = new Set(['video/mp4', 'video/webm', 'video/ogg']);
const AUDIO_MIME_TYPES = new Set([
  'audio/mpeg',
  'audio/mp3',
  'audio/mp4',
  'audio/x-m4a',
  'audio/m4a',
  'audio/aac',
  'audio/ogg',
  'audio/opus',
  'audio/wav',
  'audio/x-wav',
  'audio/wave',
  'audio/webm',
  'audio/flac',
  'audio/x-flac',
]);

/** The common shape of all content that has a file. */
interface Media {
  file?: Td.file;
  name?: string;
  size?: number;
  /** Seconds. */
  duration?: number;
  /** The file name, whose extension is shown as a badge. */
  fileName?: string;
  /** The thumbnail that a tile shows for a video or animation. */
  thumbnail?: Td.thumbnail;
  minithumbnail?: Td.minithumbnail;
}

/**
 * A performer without a title is not shown; the file name is used instead, and 'Audio' if that is
 * empty too.
 */
function audioName({ title, performer, file_name }: Partial<Td.audio> = {}): string {
  if (!title) return plainFileName(file_name) || 'Audio';
  return performer ? `${performer} — ${title}` : title;
}

const sized = (file: Td.file | undefined) => ({ file, size: file?.size });
const pictured = (media: Pick<Media, 'thumbnail' | 'minithumbnail'> | undefined) => ({
  thumbnail: media?.thumbnail,
  minithumbnail: media?.minithumbnail,
});

/**
 * The one place that knows where each kind keeps its file. Fields left out here have a meaning for
 * the getters: no name becomes 'File', and no size or duration becomes 0.
 */
function mediaOf(message: Message): Media {
  const content = message?.content;
  switch (content?._) {
    // Takes the last size without sorting, so it relies on the list ending with the largest. The
    // size in bytes is left out, so rows show none for photos.
    case 'messagePhoto':
      return { file: content.photo?.sizes?.at(-1)?.photo, minithumbnail: content.photo?.minithumbnail };
    case 'messageVideo': {
      const { video } = content;
      return {
        ...sized(video?.video),
        ...pictured(video),
        name: plainFileName(video?.file_name) || 'Video',
        fileName: video?.file_name,
        duration: video?.duration,
      };
    }
    // Has neither fileName nor duration, so an animation gets no extension badge and reports a
    // duration of 0.
    case 'messageAnimation': {
      const { animation } = content;
      return {
        ...sized(animation?.animation),
        ...pictured(animation),
        name: plainFileName(animation?.file_name) || 'GIF',
      };
    }
    // Leaves out the document's thumbnail, so messageThumbnail gives undefined for documents.
    // Callers that want it use documentThumbnail.
    case 'messageDocument': {
      const { document } = content;
      return {
        ...sized(document?.document),
        name: plainFileName(document?.file_name) || 'Document',
        fileName: document?.file_name,
      };
    }
    case 'messageAudio': {
      const { audio } = content;
      return {
        ...sized(audio?.audio),
        name: audioName(audio),
        fileName: audio?.file_name,
        duration: audio?.duration,
      };
    }
    case 'messageVoiceNote':
      return {
        ...sized(content.voice_note?.voice),
        name: 'Voice Message',
        duration: content.voice_note?.duration,
      };
    case 'messageVideoNote': {
      const { video_note: note } = content;
      return { ...sized(note?.video), ...pictured(note), name: 'Video Message', duration: note?.duration };
    }
    // Text, stickers and absent content end up here and have no file in this shape.
    default:
      return {};
  }
}

export function mediaFileRef(file: Td.file | null | undefined): MediaFileRef | undefined {
  if (!file) return undefined;
  // TDLib can give a path while a download is still running. Passing it on would let callers show
  // or open half a file.
  return { fileId: file.id, localPath: file.local?.is_downloading_completed ? file.local.path : undefined };
}

export function messageMediaFile(message: Message): MediaFileRef | undefined {
  return mediaFileRef(mediaOf(message).file);
}

/** Whether the message's file can be copied as a picture. */
export function isPicture(message: Message): boolean {
  const content = message?.content;
  // Accepts more than isViewableDocument does: image/svg+xml passes here but is not in the
  // viewer's set.
  if (content?._ === 'messageDocument') return Boolean(content.document?.mime_type?.startsWith('image/'));
  if (content?._ === 'messageSticker') return content.sticker?.format?._ === 'stickerFormatWebp';
  return content?._ === 'messagePhoto';
}

/** The file that can be copied or saved, including that of a sticker. */
export function mainFileIdOfMessage(message: Message): number | undefined {
  const content = message?.content;
  // Stickers are not part of mediaOf, so messageMediaFile gives undefined for them while this
  // finds their file.
  return content?._ === 'messageSticker' ? content.sticker?.sticker?.id : mediaOf(message).file?.id;
}

/** The smallest size that looks sharp as a tile, else the largest. */
function pickThumbnailSize<Size extends { width: number; height: number }>(
  sizes: readonly Size[] = [],
): Size | undefined {
  // Sorts a copy, which leaves the message's own list in its order. With longer sides of 90, 320
  // and 800, the 320 is found; with 90 and 200, none reaches the minimum and the 200 is taken.
  const byArea = sizes.toSorted((first, second) => first.width * first.height - second.width * second.height);
  return (
    byArea.find(({ width, height }) => Math.max(width, height) >= THUMBNAIL_MIN_SIDE_PX) ?? byArea.at(-1)
  );
}

export function messageThumbnail(message: Message): MediaThumbnailRef | undefined {
  const content = message?.content;
  const { thumbnail } = mediaOf(message);
  const file = mediaFileRef(
    content?._ === 'messagePhoto' ? pickThumbnailSize(content.photo?.sizes)?.photo : thumbnail?.file,
  );
  // For a photo isVideo is always false, as mediaOf gives photos no thumbnail and so no format.
  return file && { ...file, isVideo: thumbnail?.format?._ === 'thumbnailFormatMpeg4' };
}

export function minithumbnailDataUrl(message: Message): string | undefined {
  const data = mediaOf(message).minithumbnail?.data;
  return data ? `data:image/jpeg;base64,${data}` : undefined;
}

const documentOf = (message: Message) =>
  message?.content?._ === 'messageDocument' ? message.content.document : undefined;

export function documentThumbnail(message: Message): MediaFileRef | undefined {
  return mediaFileRef(documentOf(message)?.thumbnail?.file);
}

export function mediaDisplayName(message: Message): string {
  return mediaOf(message).name ?? 'File';
}

export function fileExtensionBadge(message: Message): string | undefined {
  // Needs a character before the last dot and at least one after it: 'a.tar.gz' gives 'gz', while
  // '.env' and 'a.b.' give nothing.
  const extension = /.\.([^.]+)$/s.exec(plainFileName(mediaOf(message).fileName))?.[1];
  // A longer ending is dropped whole and not cut, so 'a.sketch' has no badge.
  return extension && extension.length <= BADGE_MAX_LETTERS ? extension.toUpperCase() : undefined;
}

/** Bytes; 0 for a photo and if unknown. */
export function mediaFileSize(message: Message): number {
  return mediaOf(message).size ?? 0;
}

/** Seconds; 0 for content without a duration. */
export function mediaDuration(message: Message): number {
  return mediaOf(message).duration ?? 0;
}

/** The text of a text message, or the caption of other content. */
export function formattedTextOfMessage(message: Message): Td.formattedText | undefined {
  const content = message?.content;
  if (content?._ === 'messageText') return content.text;
  // Only some kinds of content have a caption, and the check also narrows the type to those.
  return content && 'caption' in content ? content.caption : undefined;
}

function firstAddress(formatted: Td.formattedText | undefined): string | undefined {
  // Returns the first link of either sort, in the order of the entities, and passes over mentions,
  // bold text and the like.
  for (const { offset, length, type } of formatted?.entities ?? []) {
    // TDLib counts offsets in UTF-16 units, as slice does, so emoji before the link need no
    // correction.
    if (type._ === 'textEntityTypeUrl') return formatted?.text.slice(offset, offset + length);
    // The visible text differs from the target here, so the address comes from the entity.
    if (type._ === 'textEntityTypeTextUrl') return type.url;
  }
  return undefined;
}

/** The message's first link, with the data of Telegram's preview. */
export function messageLinkPreview(message: Message): LinkPreviewInfo | undefined {
  const preview = message?.content?._ === 'messageText' ? message.content.link_preview : undefined;
  // The address in the text or caption wins over the preview's. Empty values are passed over too,
  // and without any address there is no result.
  const url = firstAddress(formattedTextOfMessage(message)) || preview?.display_url || preview?.url;
  if (!url) return undefined;
  const type = preview?.type;
  // Checked by type because only these two are read for a photo; other previews go without one.
  const hasPhoto = type?._ === 'linkPreviewTypePhoto' || type?._ === 'linkPreviewTypeArticle';
  return {
    url,
    title: preview?.title || undefined,
    description: preview?.description?.text || undefined,
    siteName: preview?.site_name || undefined,
    photo: hasPhoto ? mediaFileRef(type.photo?.sizes?.[0]?.photo) : undefined,
  };
}

const isOfType = (message: Message, ...types: Td.MessageContent['_'][]) =>
  types.some((type) => message?.content?._ === type);
/**
 * Types are compared without regard to case, so 'IMAGE/PNG' counts as a picture.
 */
const isDocumentOf = (message: Message, types: ReadonlySet<string>) =>
  types.has(documentOf(message)?.mime_type?.toLowerCase() ?? '');

const isVisualMedia = (message: Message) =>
  isOfType(message, 'messagePhoto', 'messageVideo', 'messageAnimation');
export const isVideoDocument = (message: Message) => isDocumentOf(message, VIDEO_MIME_TYPES);
const isAudioDocument = (message: Message) => isDocumentOf(message, AUDIO_MIME_TYPES);
export const isViewableDocument = (message: Message) =>
  isDocumentOf(message, IMAGE_MIME_TYPES) || isVideoDocument(message);
/**
 * Audio is left out, as it plays in place. A PDF matches none of the three tests either.
 */
export const opensInMediaViewer = (message: Message) =>
  isVisualMedia(message) || isOfType(message, 'messageVideoNote') || isViewableDocument(message);
export const isPlayableAudio = (message: Message) =>
  isOfType(message, 'messageVoiceNote', 'messageAudio') || isAudioDocument(message);

/** Merges two lists; for messages in both, the second list's copy is kept. */
export function mergeMessagesNewestFirst(
  first: readonly Td.message[],
  second: readonly Td.message[],
): Td.message[] {
  // Later entries overwrite earlier ones with the same key, which is why the second list's copy
  // wins. Duplicates within one list collapse the same way.
  const byKey = new Map([...first, ...second].map((message) => [messageKey(message), message]));
  // The id only breaks ties between messages of the same second, which keeps their order stable
  // from one merge to the next.
  return [...byKey.values()].sort((one, other) => other.date - one.date || other.id - one.id);
}
