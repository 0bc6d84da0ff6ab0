import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { StickerPicture } from './StickerPicture';
import styles from './stickers.module.css';

interface CustomEmojiProps {
  customEmojiId: string;
  /** Width and height in pixels. */
  size: number;
  /** The ordinary emoji in a text. It is shown until the sticker is loaded, and always copied and read aloud. */
  emoji?: string;
  /** Shown until the sticker is loaded, where there is no such emoji. */
  fallback?: ReactNode;
}

/** A glyph is wider than its font size. */
const FALLBACK_FONT_SCALE = 0.8;

/** Undefined while it loads, and if it can't be loaded: the ordinary emoji stays. */
function useCustomEmojiSticker(id: string): Td.sticker | undefined {
  return useFollow(id, { read: () => window.zulvo.chats.lookup.getCustomEmoji(id) }).value;
}

export function CustomEmoji({ customEmojiId, size, emoji, fallback }: CustomEmojiProps) {
  const sticker = useCustomEmojiSticker(customEmojiId);
  return (
    <span
      className={styles.customEmoji}
      style={{ width: size, height: size, fontSize: size * FALLBACK_FONT_SCALE, lineHeight: `${size}px` }}
    >
      {emoji && <span className={styles.emojiText}>{emoji}</span>}
      {sticker ? <StickerPicture sticker={sticker} fallback={fallback} /> : fallback}
    </span>
  );
}
