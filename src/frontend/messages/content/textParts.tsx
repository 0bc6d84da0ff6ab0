import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../foundation/ui';
import { FormattedText, formattedTextStyles } from '../../telegram/content';
import { ReplyPreview } from '../reply';
import styles from './content.module.css';
import type { ContentInputs } from './contentProps';

interface BodyTextProps extends Pick<ContentInputs, 'onMentionClick'> {
  text: Td.formattedText | undefined;
  /** Appended to the last line of the text. */
  children?: ReactNode;
}

/** A text or a caption; renders nothing if it is empty. */
export function BodyText({ text, children, onMentionClick }: BodyTextProps) {
  if (!text?.text) return null;
  return (
    <div dir="auto" className={classNames(formattedTextStyles.textContent, styles.text)}>
      {/* An element of its own, so that the text can be found without the time. */}
      <span>
        <FormattedText text={text} onMentionClick={onMentionClick} />
      </span>
      {children}
    </div>
  );
}

/** The message that this one replies to; undefined if there is none. */
export function quoteIn({ message, replyMessage, isReplyMissing, onJumpToMessage }: ContentInputs) {
  return message.reply_to ? (
    <ReplyPreview replyMessage={replyMessage} isMissing={isReplyMissing} onJumpToMessage={onJumpToMessage} />
  ) : undefined;
}
