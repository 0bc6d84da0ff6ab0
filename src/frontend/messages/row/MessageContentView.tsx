/*
 * Decides how a message is drawn. The sender's name goes into `serviceText`; if that returns a
 * text, the text is the whole output, otherwise the content and any inline keyboard go into
 * `RowLayout`.
 */
import { useSenderName } from '../bubble';
import { type ContentInputs, MessageContent } from '../content';
import { InlineKeyboardMarkup, type InlineKeyboardState } from './InlineKeyboardMarkup';
import styles from './Row.module.css';
import { RowLayout, type RowLayoutInputs } from './RowLayout';
import { serviceText } from './serviceTexts';

interface MessageContentViewProps extends ContentInputs, RowLayoutInputs {
  /**
   * Without it no buttons are drawn, even if the message has a keyboard.
   */
  inlineKeyboardState?: InlineKeyboardState;
}

/** Renders a message as a centred service line, or as content and keyboard in the chosen layout. */
export function MessageContentView({ inlineKeyboardState, ...props }: MessageContentViewProps) {
  const { message, user, chat } = props;
  // `||` also replaces an empty name. The hook has to run before the early return below, so that
  // every render calls it.
  const sender = useSenderName(message, user) || 'Someone';
  const service = serviceText({ message, user, chat, sender });
  if (service !== undefined) return <p className={styles.service}>{service}</p>;

  const { content, reply_markup: markup } = message;
  return (
    <RowLayout {...props} hasOwnTime={content._ === 'messagePhoto' && !content.caption?.text}>
      <MessageContent {...props} />
      {inlineKeyboardState && markup?._ === 'replyMarkupInlineKeyboard' && (
        <InlineKeyboardMarkup messageId={message.id} rows={markup.rows} state={inlineKeyboardState} />
      )}
    </RowLayout>
  );
}
