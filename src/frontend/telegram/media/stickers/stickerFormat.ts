import type * as Td from 'tdlib-types';

export type StickerFormatKind = 'tgs' | 'webm' | 'webp';

export function stickerFormatKind(format: Td.StickerFormat | null | undefined): StickerFormatKind {
  if (format?._ === 'stickerFormatTgs') return 'tgs';
  return format?._ === 'stickerFormatWebm' ? 'webm' : 'webp';
}
