/*
 * Maps a TDLib sticker format to how it is drawn; missing or unrecognised formats become `webp`.
 */
import type * as Td from 'tdlib-types';

type StickerFormatKind = 'tgs' | 'webm' | 'webp';

export function stickerFormatKind(format: Td.StickerFormat | null | undefined): StickerFormatKind {
  if (format?._ === 'stickerFormatTgs') return 'tgs';
  return format?._ === 'stickerFormatWebm' ? 'webm' : 'webp';
}
