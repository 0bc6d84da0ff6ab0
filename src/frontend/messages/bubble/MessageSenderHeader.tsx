import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { RoleTag } from '../../foundation/ui';
import { lookupAdministrators } from '../../telegram/data';
import { PremiumBadge } from '../../telegram/preferences';
import styles from './MessageBubble.module.css';
import { useSenderColor, useSenderName } from './senders';

interface MessageSenderHeaderProps {
  message: Td.message;
  user: Td.user | null;
  onReply?: (message: Td.message) => void;
}

/** The sender's entry among the chat's administrators. */
function useSenderAdminBadge({ chat_id: chatId, sender_id: sender }: Td.message) {
  // Only groups and channels have administrators, and their ids are negative.
  const userId = sender._ === 'messageSenderUser' && chatId < 0 ? sender.user_id : null;
  return useFollow(userId && `${chatId}:${userId}`, {
    read: () =>
      lookupAdministrators({ id: chatId }).then(
        ({ administrators }) => administrators.find((admin) => admin.user_id === userId),
        () => undefined, // the list may be hidden from the user
      ),
  }).value;
}

/** The first line of somebody else's bubble. */
export function MessageSenderHeader({ message, user, onReply }: MessageSenderHeaderProps) {
  const sender = message.sender_id;
  const name = useSenderName(message, user);
  const color = useSenderColor(user, sender);
  const admin = useSenderAdminBadge(message);
  return (
    <div className={styles.header}>
      <bdi className={styles.oneLine} style={{ color }}>
        {name || '\u00a0'}
      </bdi>
      {user && <PremiumBadge user={user} size={16} />}
      <span className={styles.headerRight}>
        {admin?.custom_title && (
          <RoleTag variant={admin.is_owner ? 'owner' : 'admin'} label={admin.custom_title} />
        )}
        {onReply && (
          <button type="button" className={styles.replyButton} onClick={() => onReply(message)}>
            Reply
          </button>
        )}
      </span>
    </div>
  );
}
