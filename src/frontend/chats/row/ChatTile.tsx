/*
 * Lays out the avatar, name, marks and preview of a chat, without handling any input. The
 * comfortable density has two lines, with the preview and the unread mark on the second. The
 * compact one has a single line without preview text, so a pencil stands for a draft, and the
 * unread mark and the delivery status share one place. Online state and typing are asked for only
 * in the comfortable density.
 */
import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram, fetchSenderUser, getCachedSenderUser } from '../../foundation/avatars';
import {
  Bot,
  Channel,
  Edit,
  GroupChat,
  MessageBubbleDeliveredIcons,
  MessageClockIcon,
  MessageFailedIcon,
  NotificationOff,
  Pin,
} from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { FittedName } from '../../foundation/ui';
import { useOnlineStatus, useTypingIndicator } from '../../telegram/data';
import { ListDate } from '../../telegram/media';
import { PremiumBadge } from '../../telegram/preferences';
import { type DeliveryStatus, messageDeliveryStatus } from '../../telegram/sending';
import styles from './ChatTile.module.css';
import { chatKindOf, isMuted, isUnread, type ListDensity } from './chatTraits';

interface ChatTileProps {
  chat: Td.chat;
  /** The preview text: the draft or the last message. */
  lastMessage?: string;
  /** Replaces the preview. */
  subtitle?: string;
  isDraft?: boolean;
  isPinned?: boolean;
  density?: ListDensity;
}

const SIZES_PX = {
  comfortable: { avatar: 48, kind: 20, muted: 14, pin: 16, status: 14 },
  compact: { avatar: 26, kind: 16, muted: 12, pin: 14, status: 12 },
};

/**
 * `null` means that no icon is drawn, as for a private chat with a person.
 */
const KIND_ICONS = { group: GroupChat, channel: Channel, private: null };

function ChatDeliveryStatusIcon({ status, size }: { status: DeliveryStatus; size: number }) {
  if (status === 'pending') return <MessageClockIcon size={size} role="img" aria-label="Sending" />;
  if (status === 'failed') return <MessageFailedIcon size={size} role="img" aria-label="Failed to send" />;
  const isRead = status === 'read';
  return (
    <MessageBubbleDeliveredIcons size={size} read={isRead} className={isRead ? styles.read : undefined} />
  );
}

/** The other user of a private chat, once known. */
function usePartner({ type }: Td.chat): Td.user | undefined {
  // 0 stands for "no partner", as in groups and channels, and becomes a `null` key in the next
  // line.
  const userId = type._ === 'chatTypePrivate' ? type.user_id : 0;
  const { value } = useFollow(userId || null, { read: () => fetchSenderUser(userId) });
  // Until the followed value is there, a user that is already cached is used, so the badge and the
  // bot icon need not wait for the fetch.
  return value ?? getCachedSenderUser(userId);
}

/** The content of a chat's row. */
export const ChatTile = memo(function ChatTile({
  chat,
  lastMessage,
  subtitle,
  isDraft = false,
  isPinned = false,
  density = 'comfortable',
}: ChatTileProps) {
  const { unread_count: unreadCount, is_marked_as_unread: isMarkedAsUnread } = chat;
  const partner = usePartner(chat);
  const isCompact = density === 'compact';
  // Hooks must run at every render, so a compact row passes `null` instead of skipping the call.
  const { isOnline } = useOnlineStatus(isCompact ? null : chat);
  const typing = useTypingIndicator(isCompact ? null : chat.id);

  const sizes = SIZES_PX[density];
  const kind = chatKindOf(chat);
  // A bot is a private chat by kind, so it is recognised by its user and gets its icon only once
  // the partner is known.
  const KindIcon = partner?.type._ === 'userTypeBot' ? Bot : KIND_ICONS[kind];
  const last = chat.last_message;

  // Describes the last message, so it is left out while a draft takes that message's place in the
  // preview, and in channels. Messages count as read up to the chat's outbox marker: with the
  // marker at 12, message 10 passes `true` and message 13 passes `false`.
  const status = last?.is_outgoing && kind !== 'channel' && !isDraft && (
    <ChatDeliveryStatusIcon
      status={messageDeliveryStatus(last, last.id <= chat.last_read_outbox_message_id)}
      size={sizes.status}
    />
  );
  // Still the date of the last message when a draft is shown; a chat without messages has no time.
  const time = last && (
    <span className={styles.time}>
      <ListDate date={last.date} />
    </span>
  );
  // A count takes precedence over the dot. With neither, the value is `false`, which lets
  // `unreadMark || status` fall through to the delivery status in a compact row.
  const unreadMark =
    unreadCount > 0 ? (
      <span className={styles.badge} role="img" aria-label={`${unreadCount} unread`}>
        {unreadCount}
      </span>
    ) : (
      isMarkedAsUnread && <span className={styles.dot} role="img" aria-label="Marked as unread" />
    );

  return (
    <span
      className={styles.tile}
      data-density={density}
      data-muted={isMuted(chat) || undefined}
      data-unread={(isUnread(chat) && !isMuted(chat)) || undefined}
    >
      <span className={styles.avatar} aria-hidden="true">
        <AvatarTelegram chat={chat} size={sizes.avatar} />
        {isOnline && <span className={styles.online} />}
      </span>
      <span className={styles.lines}>
        <span className={styles.line}>
          {KindIcon && <KindIcon size={sizes.kind} className={styles.kind} />}
          <FittedName className={styles.title} name={chat.title} />
          {!isCompact && <PremiumBadge user={partner} size={16} />}
          {isMuted(chat) && <NotificationOff size={sizes.muted} role="img" aria-label="Muted" />}
          {isPinned && <Pin size={sizes.pin} role="img" aria-label="Pinned" />}
          {isCompact && isDraft && <Edit size={14} className={styles.draft} role="img" aria-label="Draft" />}
          <span className={styles.end}>
            {!isCompact && status}
            {time}
            {isCompact && (unreadMark || status)}
          </span>
        </span>
        {!isCompact && (
          <span className={styles.line}>
            <span className={typing ? styles.typing : styles.preview}>
              {!typing && !subtitle && isDraft && <span className={styles.draft}>Draft: </span>}
              {/* "… is typing..." is an English sentence, whatever the name that it begins with. */}
              <bdi dir={typing ? 'ltr' : undefined}>{typing || subtitle || lastMessage}</bdi>
            </span>
            {unreadMark}
          </span>
        )}
      </span>
    </span>
  );
});
ChatTile.displayName = 'ChatTile';
