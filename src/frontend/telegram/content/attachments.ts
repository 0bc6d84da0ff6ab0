/*
 * Turns files picked in the composer into TDLib input content, and decides how they are grouped,
 * named and permitted. One table holds, per kind of file, the send right it needs, its words for
 * messages and the function that builds its content; the other functions look up their answers
 * there. Voice notes carry a file type too but follow rules of their own, so the code tests for a
 * voice before it uses the table.
 */
import type * as Td from 'tdlib-types';
import type { AttachmentKind } from '../../../shared/attachment-kinds';
import { fileKindFromPath, fileNameOf } from '../../../shared/attachment-kinds';
import type { ComposerAttachment } from '../../foundation/stores';
import { parseComposerMarkdown } from './markdown';
import type { SendRight, SendRights } from './sendRights';

export type { ComposerAttachment };

/** The attachments that are sent in one request. */
type AttachmentBatch =
  { kind: 'single'; file: ComposerAttachment } | { kind: 'album'; files: ComposerAttachment[] };

/**
 * What differs between kinds of attachment. The Record type of the table makes a new kind a
 * compile error until it has a rule.
 */
interface KindRule {
  right: SendRight;
  label: string;
  plural: string;
  inputContent(file: Td.inputFileLocal$Input, caption: Td.formattedText): Td.InputMessageContent$Input;
}

/** Sets fields to null, which TDLib accepts as "none" although its types do not allow it. */
function withNulls(content: Td.InputMessageContent$Input, ...fields: string[]): Td.InputMessageContent$Input {
  // The content is spread last, so a field it really has replaces the null of the same name.
  return { ...Object.fromEntries(fields.map((field) => [field, null])), ...content };
}

/** Telegram determines values of 0 by itself, except for videos. */
const UNMEASURED_PICTURE = {
  added_sticker_file_ids: [],
  width: 0,
  height: 0,
  show_caption_above_media: false,
  has_spoiler: false,
} as const;

const KINDS: Record<AttachmentKind, KindRule> = {
  photo: {
    right: 'canSendPhotos',
    label: 'Photo',
    plural: 'photos',
    inputContent: (photo, caption) =>
      withNulls(
        { _: 'inputMessagePhoto', photo, caption, ...UNMEASURED_PICTURE },
        'thumbnail',
        'self_destruct_type',
      ),
  },
  video: {
    right: 'canSendVideos',
    label: 'Video',
    plural: 'videos',
    inputContent: (video, caption) =>
      withNulls(
        {
          _: 'inputMessageVideo',
          video,
          caption,
          ...UNMEASURED_PICTURE,
          start_timestamp: 0,
          duration: 0,
          supports_streaming: false,
        },
        'thumbnail',
        'cover',
        'self_destruct_type',
      ),
  },
  animation: {
    right: 'canSendOther',
    label: 'GIF',
    plural: 'GIFs',
    inputContent: (animation, caption) =>
      withNulls(
        { _: 'inputMessageAnimation', animation, caption, ...UNMEASURED_PICTURE, duration: 0 },
        'thumbnail',
      ),
  },
  audio: {
    right: 'canSendAudios',
    label: 'Audio',
    plural: 'audio files',
    inputContent: (audio, caption) =>
      withNulls(
        { _: 'inputMessageAudio', audio, caption, duration: 0, title: '', performer: '' },
        'album_cover_thumbnail',
      ),
  },
  document: {
    right: 'canSendDocuments',
    label: 'File',
    plural: 'files',
    inputContent: (document, caption) =>
      withNulls(
        { _: 'inputMessageDocument', document, caption, disable_content_type_detection: false },
        'thumbnail',
      ),
  },
};
const ALL_KINDS = Object.keys(KINDS) as AttachmentKind[];

/** The kinds that may share an album, in sending order. Animations and voice notes are sent alone. */
const ALBUM_GROUPS: readonly (readonly AttachmentKind[])[] = [['photo', 'video'], ['audio'], ['document']];
const ALBUM_MAX_FILES = 10;

export function attachmentFromPath(path: string): ComposerAttachment {
  return { path, fileName: fileNameOf(path), fileType: fileKindFromPath(path), caption: '' };
}

/**
 * The entities of a formatted caption point at positions in its text, so they fit only while that
 * text equals the plain caption. After an edit the plain caption is parsed for markers instead:
 * "hi" changed to "**ho**" gives a bold "ho".
 */
function attachmentCaption({ caption, formattedCaption }: ComposerAttachment): Td.formattedText {
  return formattedCaption?.text === caption ? formattedCaption : parseComposerMarkdown(caption);
}

export function attachmentInputContent(attachment: ComposerAttachment): Td.InputMessageContent$Input {
  const file = { _: 'inputFileLocal', path: attachment.path } as const;
  const { voice, video } = attachment;
  // Must come before the table lookup: a voice note also has a file type, such as audio, and would
  // otherwise be sent as a music file.
  if (voice) {
    const note = { voice_note: file, ...voice, caption: attachmentCaption(attachment) };
    return withNulls({ _: 'inputMessageVoiceNote', ...note }, 'self_destruct_type');
  }
  // Measured video data is spread last to replace the zeros that the table fills in. For other
  // files it is undefined, and spreading that adds nothing.
  return { ...KINDS[attachment.fileType].inputContent(file, attachmentCaption(attachment)), ...video };
}

const sharesNoAlbum = ({ fileType, voice }: ComposerAttachment) => fileType === 'animation' || Boolean(voice);

/**
 * Batches follow the order of the album groups, not the order in which the files were picked;
 * within a group the given order stays. Eleven photos become an album of ten and a single photo,
 * because a remainder of one is not wrapped in an album.
 */
export function groupComposerAttachmentsIntoAlbums(
  attachments: readonly ComposerAttachment[],
): AttachmentBatch[] {
  const batches: AttachmentBatch[] = [];
  for (const kinds of ALBUM_GROUPS) {
    // The filter makes a new array, so the splice below empties that copy and leaves the caller's
    // list as it was.
    const group = attachments.filter((file) => kinds.includes(file.fileType) && !sharesNoAlbum(file));
    while (group.length > 0) {
      const files = group.splice(0, ALBUM_MAX_FILES);
      batches.push(files.length === 1 ? { kind: 'single', file: files[0]! } : { kind: 'album', files });
    }
  }
  // Files that share no album were left out of the groups above and follow here, after the albums,
  // one batch per file.
  for (const file of attachments) {
    if (sharesNoAlbum(file)) batches.push({ kind: 'single', file });
  }
  return batches;
}

type LabelledFile = Pick<ComposerAttachment, 'fileType' | 'voice'>;

const VOICE_NOTE = { label: 'Voice message', plural: 'voice messages' };

/** "Photo", "3 photos", or "3 attachments" where the kinds differ. */
export function attachmentsLabel(attachments: readonly LabelledFile[]): string {
  // Kinds are compared below as objects, not by their words. A voice note and an audio file have
  // different objects although both may have the type audio, so together they read "2
  // attachments".
  const [kind, ...others] = attachments.map(({ fileType, voice }) => (voice ? VOICE_NOTE : KINDS[fileType]));
  if (!kind) return '';
  if (others.length === 0) return kind.label;
  return `${attachments.length} ${others.every((other) => other === kind) ? kind.plural : 'attachments'}`;
}

function canSendAttachmentKind(rights: SendRights, kind: AttachmentKind): boolean {
  return rights[KINDS[kind].right];
}

/**
 * True as soon as one kind in the table is permitted. The right for voice notes is not part of
 * this answer.
 */
export function canSendAnyMedia(rights: SendRights): boolean {
  return ALL_KINDS.some((kind) => canSendAttachmentKind(rights, kind));
}

export function splitAttachmentsBySendRights(attachments: readonly ComposerAttachment[], rights: SendRights) {
  // Telegram itself checks voice notes, which have a separate permission.
  const isAllowed = ({ fileType, voice }: ComposerAttachment) =>
    Boolean(voice) || canSendAttachmentKind(rights, fileType);
  // Both lists use the same test, so a file lands in exactly one of them and keeps its relative
  // order.
  return { allowed: attachments.filter(isAllowed), blocked: attachments.filter((file) => !isAllowed(file)) };
}

export function blockedKindsMessage(kinds: readonly AttachmentKind[]): string {
  // The Set drops repeated kinds but keeps the order of their first appearance: animation, audio,
  // animation gives "GIFs and audio files". With no kinds there is no last word and the message is
  // empty.
  const words = [...new Set(kinds)].map((kind) => KINDS[kind].plural);
  const last = words.pop();
  if (!last) return '';
  const list = words.length > 0 ? `${words.join(', ')} and ${last}` : last;
  return `Sending ${list} isn't allowed in this group.`;
}
