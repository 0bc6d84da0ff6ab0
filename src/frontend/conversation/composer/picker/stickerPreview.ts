import type * as Td from 'tdlib-types';
import { mediaFileRef, stickerFormatKind, useCompleteFileUrl } from '../../../telegram/media';
import type { CustomEmojiChoice } from '../editor';

export interface StickerPreviewSource {
  /** Null until the file has been downloaded. */
  url: string | null;
  mode: 'img' | 'webm' | 'tgs';
}

const IMAGE_THUMBNAILS: ReadonlySet<string> = new Set([
  'thumbnailFormatWebp',
  'thumbnailFormatJpeg',
  'thumbnailFormatPng',
]);

/** The URL of a completely downloaded file; calling this starts the download. */
export const useFileUrl = (file: Td.file | undefined) => useCompleteFileUrl(mediaFileRef(file));

/** The thumbnail's file, when it is a still picture. */
export function imageThumbnail({ thumbnail }: Td.sticker | Td.animation): Td.file | undefined {
  return thumbnail && IMAGE_THUMBNAILS.has(thumbnail.format._) ? thumbnail.file : undefined;
}

/**
 * A still thumbnail if there is one, otherwise the sticker itself. Nothing is downloaded until `isWanted`.
 */
export function useStickerPreviewSource(
  sticker: Td.sticker | undefined,
  isWanted = true,
): StickerPreviewSource {
  const thumbnail = sticker && imageThumbnail(sticker);
  const kind = stickerFormatKind(sticker?.format);
  const url = useFileUrl(isWanted ? (thumbnail ?? sticker?.sticker) : undefined);
  return { url, mode: thumbnail || kind === 'webp' ? 'img' : kind };
}

/** Returns null for an ordinary sticker. */
export function customEmojiFromSticker(
  sticker: Td.sticker,
  preview?: StickerPreviewSource,
): CustomEmojiChoice | null {
  if (sticker.full_type._ !== 'stickerFullTypeCustomEmoji') return null;
  return {
    customEmojiId: sticker.full_type.custom_emoji_id,
    emoji: sticker.emoji || '❔',
    previewUrl: preview?.mode === 'img' ? preview.url : null,
  };
}
