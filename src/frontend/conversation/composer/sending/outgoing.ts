import type * as Td from 'tdlib-types';
import {
  attachmentInputContent,
  type ComposerAttachment,
  groupComposerAttachmentsIntoAlbums,
  plainFormattedText,
} from '../../../telegram/content';
import { TELEGRAM_NULL } from '../../../telegram/data';
import { isBlank } from '../drafts';
import { textContent } from './sendRequests';

/** One request of a send: a message, or an album of several contents. */
interface Outgoing {
  contents: Td.InputMessageContent$Input[];
  /** The attachments that it contains. */
  files: ComposerAttachment[];
  /** The typed text, if the request contains it as text or caption. */
  text: Td.formattedText | null;
}

/** The requests for a text and its attachments, in order. If the text fits, it is the first caption. */
export function planSend(
  typed: Td.formattedText,
  attachments: readonly ComposerAttachment[],
  captionLimit: number,
) {
  const text = isBlank(typed) ? null : typed;
  const caption = text && attachments.length > 0 && text.text.length <= captionLimit ? text : null;

  const plan = groupComposerAttachmentsIntoAlbums(attachments).map((batch, batchIndex): Outgoing => {
    const files = batch.kind === 'album' ? batch.files : [batch.file];
    const carried = batchIndex === 0 ? caption : null;
    const contents = files.map((file, index) =>
      attachmentInputContent(
        carried && index === 0 ? { ...file, caption: carried.text, formattedCaption: carried } : file,
      ),
    );
    return { contents, files, text: carried };
  });
  if (text && !caption) plan.unshift({ contents: [textContent(text)], files: [], text });
  return plan;
}

export function stickerContent({ sticker, width, height, emoji }: Td.sticker): Td.InputMessageContent$Input {
  const file = { _: 'inputFileId', id: sticker.id } as const;
  return { _: 'inputMessageSticker', sticker: file, thumbnail: TELEGRAM_NULL, width, height, emoji };
}

export function animationContent({
  animation,
  duration,
  width,
  height,
}: Td.animation): Td.InputMessageContent$Input {
  return {
    _: 'inputMessageAnimation',
    animation: { _: 'inputFileId', id: animation.id },
    thumbnail: TELEGRAM_NULL,
    added_sticker_file_ids: [],
    duration,
    width,
    height,
    caption: plainFormattedText(''),
    show_caption_above_media: false,
    has_spoiler: false,
  };
}
