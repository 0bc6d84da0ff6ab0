import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../foundation/ui';
import { FormattedText, formattedTextStyles } from '../../telegram/content';
import { ReplyPreview } from '../reply';
import styles from './content.module.css';
import type { ContentInputs } from './contentProps';

interface BodyTextProps extends Pick<ContentInputs, 'onMentionClick'> {
  text: Td.formattedText | undefined;
  /** Follows on the text's last line. */
  children?: ReactNode;
}

/** A text or a caption; nothing when it is empty. */
export function BodyText({ text, onMentionClick, children }: BodyTextProps) {
  if (!text?.text) return null;
  return (
    <div className={classNames(formattedTextStyles.textContent, styles.text)}>
      <FormattedText text={text} onMentionClick={onMentionClick} />
      {children}
    </div>
  );
}

/** The message that this one replies to, if it does. */
export function Quote({ message, replyMessage, isReplyMissing, onJumpToMessage }: ContentInputs) {
  return message.reply_to ? (
    <ReplyPreview replyMessage={replyMessage} isMissing={isReplyMissing} onJumpToMessage={onJumpToMessage} />
  ) : null;
}
