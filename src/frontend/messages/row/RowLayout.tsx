import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { classNames, SpokenText } from '../../foundation/ui';
import { PremiumBadge, useAppearanceStore } from '../../telegram/preferences';
import { type BubbleInputs, ListTimestamp, type RowChat, useSenderColor, useSenderName } from '../bubble';
import styles from './Row.module.css';
import { RowBoundary } from './RowBoundary';

export interface RowLayoutInputs extends Omit<BubbleInputs, 'onReply'> {
  chat: RowChat;
  /** The first of consecutive messages by one sender; true by default. */
  isFirstInGroup?: boolean;
  onAvatarClick?: (user: Td.user) => void;
}

interface RowLayoutProps extends RowLayoutInputs {
  children: ReactNode;
  /** The content shows the time in the list layout, too. */
  hasOwnTime?: boolean;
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
  return (
    <div className={classNames(styles.bubbleRow, props.isMyMessage && styles.own)}>
      <div className={styles.body}>
        <SpokenSender {...props} />
        {props.children}
      </div>
      {!props.isMyMessage && <SenderAvatar {...props} size={35} />}
    </div>
  );
}

function ListModeRow(props: RowLayoutProps) {
  const { message, user, isMyMessage, isFirstInGroup = true } = props;
  const name = useSenderName(message, user);
  const color = useSenderColor(user, message.sender_id);
  return (
    <div className={classNames(styles.listRow, isFirstInGroup && styles.firstInGroup)}>
      <div className={classNames(styles.body, props.hasOwnTime && styles.widened)}>
        {isFirstInGroup ? (
          <div className={styles.name}>
            <bdi style={{ color }}>{isMyMessage ? 'You' : name || 'Someone'}</bdi>
            {user && <PremiumBadge user={user} size={14} />}
          </div>
        ) : (
          <SpokenSender {...props} />
        )}
        {props.children}
      </div>
      {/* Keeps the last word and the time apart in the row's text. */}{' '}
      {!props.hasOwnTime && <ListTimestamp {...props} />}
      {isFirstInGroup && <SenderAvatar {...props} size={36} />}
    </div>
  );
}

/** Names the sender to a screen reader. */
function SpokenSender({ message, user, isMyMessage }: RowLayoutInputs) {
  const name = useSenderName(message, user);
  return <SpokenText>{isMyMessage ? 'You' : name || 'Someone'}</SpokenText>;
}

/** Follows the message, so that a screen reader does not begin each with its sender's profile. */
function SenderAvatar({ message, user, onAvatarClick, size }: RowLayoutInputs & { size: number }) {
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
      <AvatarTelegram {...who} size={size} />
    </button>
  );
}
