import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../foundation/ui';
import { FormattedText, formattedTextOrCaption, formattedTextStyles } from '../../telegram/content';
import { useAppearanceStore } from '../../telegram/preferences';
import { albumCaptionMessage, type BubbleInputs, ListTimestamp } from '../bubble';
import { ReplyPreview } from '../reply';
import styles from './content.module.css';
import type { ContentInputs } from './contentProps';

/** Whether the time in the list layout is part of the content: after the last word, or on a bare photo. */
export function endsWithTime({ message, album }: Pick<BubbleInputs, 'message' | 'album'>): boolean {
  const { content } = message;
  if (album) return albumCaptionMessage(album) !== undefined;
  if (content._ === 'messageText') return !content.link_preview || content.link_preview.show_above_text;
  return content._ === 'messagePhoto' || Boolean(formattedTextOrCaption(message)?.text);
}

interface BodyTextProps extends ContentInputs {
  text: Td.formattedText | undefined;
  /** Appended to the last line of the text. */
  children?: ReactNode;
}

/** A text or a caption; renders nothing if it is empty. */
export function BodyText({ text, children, onMentionClick, ...stamp }: BodyTextProps) {
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  if (!text?.text) return null;
  return (
    <div dir="auto" className={classNames(formattedTextStyles.textContent, styles.text)}>
      {/* An element of its own, so that the text can be found without the time. */}
      <span>
        <FormattedText text={text} onMentionClick={onMentionClick} />
      </span>
      {children}
      {!bubbleMode && endsWithTime(stamp) && (
        <>
          {/* Unlike a margin, spaces leave no gap where the time begins a line. */}
          <span className={styles.beforeTime}>{'  '}</span>
          <ListTimestamp {...stamp} />
        </>
      )}
    </div>
  );
}

/** The message that this one replies to; undefined if there is none. */
export function quoteIn({ message, replyMessage, isReplyMissing, onJumpToMessage }: ContentInputs) {
  return message.reply_to ? (
    <ReplyPreview replyMessage={replyMessage} isMissing={isReplyMissing} onJumpToMessage={onJumpToMessage} />
  ) : undefined;
}
