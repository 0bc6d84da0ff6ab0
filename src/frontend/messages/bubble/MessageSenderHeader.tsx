import type * as Td from 'tdlib-types';
import { RoleTag } from '../../foundation/ui';
import { PremiumBadge } from '../../telegram/preferences';
import { useSenderAdmin } from './administrators';
import styles from './MessageBubble.module.css';
import { useSenderColor, useSenderName } from './senders';

interface MessageSenderHeaderProps {
  message: Td.message;
  user: Td.user | null;
}

/** The sender's name and title, above the first of their consecutive bubbles. */
export function MessageSenderHeader({ message, user }: MessageSenderHeaderProps) {
  const name = useSenderName(message, user);
  const color = useSenderColor(user, message.sender_id);
  const admin = useSenderAdmin(message);
  return (
    <div className={styles.header}>
      <bdi className={styles.oneLine} style={{ color }}>
        {name || '\u00a0'}
      </bdi>
      {user && <PremiumBadge user={user} size={16} />}
      {admin?.custom_title && (
        <RoleTag variant={admin.is_owner ? 'owner' : 'admin'} label={admin.custom_title} />
      )}
    </div>
  );
}
