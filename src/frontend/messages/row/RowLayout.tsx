import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { classNames } from '../../foundation/ui';
import { formatMessageTime } from '../../telegram/media';
import { PremiumBadge, useAppearanceStore } from '../../telegram/preferences';
import { MessageStatusIcon } from '../../telegram/sending';
import { type BubbleInputs, type RowChat, SentAt, useSenderColor, useSenderName } from '../bubble';
import styles from './Row.module.css';
import { RowBoundary } from './RowBoundary';

export interface RowLayoutInputs extends Omit<BubbleInputs, 'onReply'> {
  chat: RowChat;
  isFirstInGroup?: boolean;
  onAvatarClick?: (user: Td.user) => void;
}

interface RowLayoutProps extends RowLayoutInputs {
  /** Hides the list layout's column with status and time. */
  hideMeta?: boolean;
  children: ReactNode;
}

/** Lays out a message as the user prefers: in bubbles on two sides, or as a plain list. */
export function RowLayout({ children, ...props }: RowLayoutProps) {
  const Row = useAppearanceStore((state) => state.bubbleMode) ? BubbleModeRow : ListModeRow;
  return (
    <Row {...props}>
      {/* What cannot be drawn still has its sender and time. */}
      <RowBoundary message={props.message}>{children}</RowBoundary>
    </Row>
  );
}

function BubbleModeRow(props: RowLayoutProps) {
  return (
    <div className={classNames(styles.bubbleRow, props.isMyMessage && styles.own)}>
      {!props.isMyMessage && <SenderAvatar {...props} size={35} />}
      <div className={styles.bubbleColumn}>{props.children}</div>
    </div>
  );
}

function ListModeRow(props: RowLayoutProps) {
  const { message, album = [message], user, isMyMessage, isRead, isFirstInGroup = true } = props;
  const name = useSenderName(message, user);
  const color = useSenderColor(user, message.sender_id);
  return (
    <div className={classNames(styles.listRow, isFirstInGroup && styles.firstInGroup)}>
      <div>{isFirstInGroup && <SenderAvatar {...props} size={36} />}</div>
      <div className={styles.listBody}>
        {isFirstInGroup && (
          <div className={styles.name}>
            <bdi style={{ color }}>{isMyMessage ? 'You' : name || 'Someone'}</bdi>
            {user && <PremiumBadge user={user} size={14} />}
          </div>
        )}
        {props.children}
      </div>
      {!props.hideMeta && (
        <div className={styles.meta}>
          <SentAt date={message.date}>{formatMessageTime(message.date)}</SentAt>
          {isMyMessage && (
            <MessageStatusIcon messages={album} isRead={isRead} readColor="var(--color-name-blue)" />
          )}
        </div>
      )}
    </div>
  );
}

function SenderAvatar({ message, user, onAvatarClick, size }: RowLayoutInputs & { size: number }) {
  const sender = message.sender_id;
  const who =
    sender._ === 'messageSenderUser' ? { user, user_id: sender.user_id } : { chat_id: sender.chat_id };
  return (
    <button
      type="button"
      className={styles.avatar}
      aria-label={user ? `Open the profile of ${fullName(user)}` : 'Sender'}
      disabled={!user || !onAvatarClick}
      onClick={() => user && onAvatarClick?.(user)}
    >
      <AvatarTelegram {...who} size={size} />
    </button>
  );
}
