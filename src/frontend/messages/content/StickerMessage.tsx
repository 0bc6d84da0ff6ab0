import type * as Td from 'tdlib-types';
import { logFailureAs } from '../../foundation/observability';
import { StickerPicture, stickerFormatKind } from '../../telegram/media';
import { useAppearanceStore } from '../../telegram/preferences';
import { type BubbleInputs, MessageTimestamp } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';

export function StickerMessage(props: ContentProps<'messageSticker'>) {
  const { sticker } = props.content;
  return <StickerBox {...props} sticker={sticker} emoji={sticker.emoji} />;
}

export function AnimatedEmojiMessage(props: ContentProps<'messageAnimatedEmoji'>) {
  return <StickerBox {...props} sticker={props.content.animated_emoji.sticker} emoji={props.content.emoji} />;
}

function StickerBox({
  sticker,
  emoji,
  quote,
  ...stamp
}: BubbleInputs & { sticker: Td.sticker | undefined; emoji: string }) {
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  const kind = sticker && stickerFormatKind(sticker.format);
  const glyph = (
    <span className={styles.fallbackEmoji} role="img" aria-label={sticker ? 'sticker' : 'emoji'}>
      {emoji || '◻'}
    </span>
  );
  return (
    <>
      {quote}
      <div className={styles.stickerMessage}>
        <div className={styles.sticker} data-sticker-format={kind}>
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
