/*
 * Draws stickers and animated emoji outside the usual bubble. Both renderers reduce their content
 * to a sticker, an emoji and a spoken name, and StickerBox does the rest. The emoji as plain text
 * stands in when there is no sticker, and serves as the fallback for its picture. A time is added
 * only in bubble mode.
 */
import type * as Td from 'tdlib-types';
import { logFailureAs } from '../../foundation/observability';
import { StickerPicture, stickerFormatKind } from '../../telegram/media';
import { useAppearanceStore } from '../../telegram/preferences';
import { type BubbleInputs, MessageTimestamp } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';

export function StickerMessage(props: ContentProps<'messageSticker'>) {
  const { sticker } = props.content;
  // Without an emoji the name becomes ' Sticker'; StickerBox trims the space.
  return <StickerBox {...props} sticker={sticker} emoji={sticker.emoji} name={`${sticker.emoji} Sticker`} />;
}

export function AnimatedEmojiMessage(props: ContentProps<'messageAnimatedEmoji'>) {
  const { animated_emoji: animated, emoji } = props.content;
  // The sticker can be absent here, and the emoji is then the whole message.
  return <StickerBox {...props} sticker={animated.sticker} emoji={emoji} name={emoji || 'Sticker'} />;
}

interface StickerBoxProps extends BubbleInputs {
  sticker: Td.sticker | undefined;
  emoji: string;
  /** For screen readers: an animation has no text of its own. */
  name: string;
}

/**
 * The quote is taken out because it is drawn here, above the sticker; what remains in stamp goes
 * to the timestamp.
 */
function StickerBox({ sticker, emoji, name, quote, ...stamp }: StickerBoxProps) {
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  const kind = sticker && stickerFormatKind(sticker.format);
  // Used in two places: as the fallback of StickerPicture and as the content itself without a
  // sticker. An empty emoji gives a square, so there is still something to see.
  const glyph = (
    <span className={styles.fallbackEmoji} role="img" aria-label={sticker ? 'sticker' : 'emoji'}>
      {emoji || '◻'}
    </span>
  );
  return (
    <>
      {quote}
      <div className={styles.stickerMessage}>
        <div className={styles.sticker} data-sticker-format={kind} role="img" aria-label={name.trim()}>
          {sticker ? (
            <StickerPicture
              sticker={sticker}
              fallback={glyph}
              placeholder={null}
              alt={emoji || 'sticker'}
              onError={kind === 'tgs' ? logFailureAs('Failed to load TGS sticker animation') : undefined}
            />
          ) : (
            glyph
          )}
        </div>
        {bubbleMode && <MessageTimestamp {...stamp} />}
      </div>
    </>
  );
}
