import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { classNames, SpokenText } from '../../foundation/ui';
import { PremiumBadge, useAppearanceStore } from '../../telegram/preferences';
import {
  type BubbleInputs,
  ListTimestamp,
  MessageSenderHeader,
  MessageTail,
  type RowChat,
  useSenderColor,
  useSenderName,
} from '../bubble';
import { endsWithTime } from '../content';
import styles from './Row.module.css';
import { RowBoundary } from './RowBoundary';

export interface RowLayoutInputs extends Omit<BubbleInputs, 'onReply'> {
  chat: RowChat;
  /** The sender, once loaded; null if the sender is a chat. */
  user: Td.user | null;
  /** The first of consecutive messages by one sender; true by default. */
  isFirstInGroup?: boolean;
  onAvatarClick?: (user: Td.user) => void;
}

interface RowLayoutProps extends RowLayoutInputs {
  children: ReactNode;
  /** A bot's buttons, below everything else. */
  keyboard?: ReactNode;
}

/** Lays out a message as the user prefers: in bubbles on two sides, or as a plain list. */
export function RowLayout({ children, ...props }: RowLayoutProps) {
  const Row = useAppearanceStore((state) => state.bubbleMode) ? BubbleModeRow : ListModeRow;
  return (
    <Row {...props}>
      {/* What cannot be drawn still has its sender. */}
      <RowBoundary message={props.message}>{children}</RowBoundary>
    </Row>
  );
}

function BubbleModeRow(props: RowLayoutProps) {
  const { message, user, isMyMessage, isFirstInGroup = true } = props;
  const showsSender = isFirstInGroup && !isMyMessage;
  return (
    <div
      className={classNames(
        styles.bubbleRow,
        isMyMessage && styles.own,
        isFirstInGroup && styles.firstInGroup,
      )}
    >
      <div className={styles.body}>
        {showsSender ? <MessageSenderHeader message={message} user={user} /> : <SpokenSender {...props} />}
        {props.children}
        {props.keyboard}
      </div>
      {showsSender && <SenderAvatar {...props} />}
    </div>
  );
}

/** Stickers show no reactions. */
const isSticker = ({ content }: Td.message) =>
  content._ === 'messageSticker' || content._ === 'messageAnimatedEmoji';

function ListModeRow(props: RowLayoutProps) {
  const { message, album, user, isMyMessage, isFirstInGroup = true } = props;
  const name = useSenderName(message, user);
  const color = useSenderColor(user, message.sender_id);
  return (
    <div className={classNames(styles.listRow, isFirstInGroup && styles.firstInGroup)}>
      <div className={styles.body}>
        {isFirstInGroup ? (
          <div className={styles.name}>
            <bdi style={{ color }}>{isMyMessage ? 'You' : name || 'Someone'}</bdi>
            {user && <PremiumBadge user={user} size={14} />}
          </div>
        ) : (
          <SpokenSender {...props} />
        )}
        <div className={styles.line}>
          <div className={styles.content}>{props.children}</div>
          {!endsWithTime(props) && <ListTimestamp {...props} />}
        </div>
        {!isSticker(message) && <MessageTail message={message} album={album} />}
        {props.keyboard}
      </div>
      {isFirstInGroup && <SenderAvatar {...props} />}
    </div>
  );
}

/** Says whose message it is where the sender is not shown again. */
function SpokenSender({ message, user, isMyMessage }: RowLayoutInputs) {
  const name = useSenderName(message, user);
  return <SpokenText>{isMyMessage ? 'You' : name || 'Someone'}</SpokenText>;
}

/** Follows the message, so that a screen reader does not begin each with its sender's profile. */
function SenderAvatar({ message, user, onAvatarClick }: RowLayoutInputs) {
  const sender = message.sender_id;
  const who =
    sender._ === 'messageSenderUser' ? { user, user_id: sender.user_id } : { chat_id: sender.chat_id };
  const canOpen = user !== null && onAvatarClick !== undefined;
  return (
    <button
      type="button"
      className={styles.avatar}
      aria-label={canOpen ? `Open the profile of ${fullName(user)}` : undefined}
      aria-hidden={!canOpen}
      disabled={!canOpen}
      onClick={() => canOpen && onAvatarClick(user)}
    >
      <AvatarTelegram {...who} size={36} />
    </button>
  );
}
