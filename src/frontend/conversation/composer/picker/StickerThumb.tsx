import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { StickerPicture, useLazyVisible } from '../../../telegram/media';
import styles from './picker.module.css';
import { imageThumbnail, type StickerPreviewSource, useStickerPreviewSource } from './stickerPreview';

export type SelectSticker = (sticker: Td.sticker, preview: StickerPreviewSource) => void;

interface StickerThumbProps {
  sticker: Td.sticker;
  onSelect: SelectSticker;
  /** Width and height in pixels. */
  size?: number;
  label?: string;
  /** Fills the width of its cell instead of using `size`. */
  fill?: boolean;
  /** Whether it is the selected one of several. */
  isPressed?: boolean;
}

/** To be used in a `ButtonGrid`, or in a list whose keys are handled elsewhere. */
export const StickerThumb = memo(function StickerThumb(props: StickerThumbProps) {
  const { sticker, onSelect, size = 64, label, fill = false, isPressed } = props;
  const [ref, isVisible] = useLazyVisible<HTMLButtonElement>();
  const preview = useStickerPreviewSource(sticker, isVisible);
  const thumbnail = imageThumbnail(sticker);
  const shown = thumbnail ? ({ sticker: thumbnail, format: { _: 'stickerFormatWebp' } } as const) : sticker;
  const fallback = sticker.emoji || '◻';
  return (
    <button
      ref={ref}
      type="button"
      tabIndex={-1}
      className={styles.sticker}
      style={{ width: fill ? '100%' : size }}
      aria-label={label ?? (sticker.emoji || 'Sticker')}
      aria-pressed={isPressed}
      title={sticker.emoji}
      onClick={() => onSelect(sticker, preview)}
    >
      {isVisible ? <StickerPicture sticker={shown} fallback={fallback} /> : fallback}
    </button>
  );
});
