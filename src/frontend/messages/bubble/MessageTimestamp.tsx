import { classNames, SpokenText } from '../../foundation/ui';
import { formattedTextStyles } from '../../telegram/content';
import { ListDate, MessageTime, useDayLabel } from '../../telegram/media';
import { MessageStatusIcon } from '../../telegram/sending';
import type { BubbleInputs } from './MessageBubble';
import styles from './MessageBubble.module.css';
import { SentAt } from './SentAt';

type MessageTimestampProps = Pick<BubbleInputs, 'message' | 'album' | 'isRead' | 'isMyMessage'>;

/** When a message was sent and, for the user's own, its delivery status. */
export function MessageTimestamp({ message, album = [message], isRead, isMyMessage }: MessageTimestampProps) {
  return (
    <span className={styles.timestamp}>
      <SentAt date={message.date}>
        <ListDate date={message.date} />
      </SentAt>
      {isMyMessage && <MessageStatusIcon messages={album} isRead={isRead} />}
    </span>
  );
}

/** The same in the list layout, in a column of its own. The days are told between the messages. */
export function ListTimestamp({ message, album = [message], isRead, isMyMessage }: MessageTimestampProps) {
  return (
    <span className={classNames(styles.timestamp, styles.listTimestamp)}>
      {isMyMessage && (
        <MessageStatusIcon messages={album} isRead={isRead} readColor="var(--color-name-blue)" />
      )}
      <SpokenDay date={message.date} />
      <SentAt date={message.date}>
        <MessageTime date={message.date} />
      </SentAt>
    </span>
  );
}

/** Who goes from message to message by keys does not pass the headings of the days. */
function SpokenDay({ date }: { date: number }) {
  const day = useDayLabel(date);
  return day !== 'Today' && <SpokenText>{day}, </SpokenText>;
}

const PLACE_CLASSES = {
  inline: formattedTextStyles.inlineTimestamp,
  overlay: styles.overlay,
  tag: styles.tag,
};

interface TimeLineProps extends MessageTimestampProps {
  /**
   * At the end of the last text line, or on a dark label over a picture or under a video; else in a footer.
   */
  place?: keyof typeof PLACE_CLASSES;
}

/** The time, with the icons of edited and pinned messages. */
export function TimeLine({ place, ...stamp }: TimeLineProps) {
  return (
    <span className={classNames(styles.timeLine, place && PLACE_CLASSES[place])}>
      {stamp.message.edit_date > 0 && <span className={formattedTextStyles.edited}>edited</span>}
      {stamp.message.is_pinned && (
        <span role="img" aria-label="Pinned">
          📌
        </span>
      )}
      <MessageTimestamp {...stamp} />
    </span>
  );
}
