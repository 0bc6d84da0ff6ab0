import { type ReactNode, useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { StickerPicture } from './StickerPicture';
import styles from './stickers.module.css';

export interface CustomEmojiProps {
  customEmojiId: string;
  /** Width and height in pixels. */
  size: number;
  /** What stands in for it, usually the ordinary emoji. */
  fallback?: ReactNode;
}

/** A glyph is wider than its font size. */
const FALLBACK_FONT_SCALE = 0.8;

function useCustomEmojiSticker(id: string): Td.sticker | undefined {
  const [found, setFound] = useState<{ id: string; sticker: Td.sticker }>();
  useEffect(() => {
    let isCurrent = true;
    window.zulvo.chats.lookup.getCustomEmoji(id).then(
      (sticker) => isCurrent && setFound({ id, sticker }),
      () => {}, // the ordinary emoji stays
    );
    return () => {
      isCurrent = false;
    };
  }, [id]);
  return found?.id === id ? found.sticker : undefined;
}

export function CustomEmoji({ customEmojiId, size, fallback }: CustomEmojiProps) {
  const sticker = useCustomEmojiSticker(customEmojiId);
  return (
    <span
      className={styles.customEmoji}
      style={{ width: size, height: size, fontSize: size * FALLBACK_FONT_SCALE }}
    >
      {sticker ? <StickerPicture sticker={sticker} fallback={fallback} /> : fallback}
    </span>
  );
}
