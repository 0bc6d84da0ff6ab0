import type * as Td from 'tdlib-types';
import { RoleTag } from '../../foundation/ui';
import { PremiumBadge } from '../../telegram/preferences';
import { useSenderAdmin } from './administrators';
import styles from './MessageBubble.module.css';
import { useSenderColor, useSenderName } from './senders';

interface MessageSenderHeaderProps {
  message: Td.message;
  user: Td.user | null;
  onReply?: (message: Td.message) => void;
}

/** The first line of another user's bubble. */
export function MessageSenderHeader({ message, user, onReply }: MessageSenderHeaderProps) {
  const sender = message.sender_id;
  const name = useSenderName(message, user);
  const color = useSenderColor(user, sender);
  const { admin, isLate } = useSenderAdmin(message);
  return (
    <div className={styles.header}>
      <bdi className={styles.oneLine} style={{ color }}>
        {name || '\u00a0'}
      </bdi>
      {user && <PremiumBadge user={user} size={16} />}
      <span className={styles.headerRight}>
        {admin?.custom_title && (
          <span className={isLate ? styles.lateTitle : undefined}>
            <RoleTag variant={admin.is_owner ? 'owner' : 'admin'} label={admin.custom_title} />
          </span>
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
