/*
 * Builds the line with the sender's name, premium badge, title and Reply button. Name and colour
 * are worked out from the message together with the user, because user is null for a chat and may
 * not have loaded yet; the badge needs a user and is left out until then.
 */
import type * as Td from 'tdlib-types';
import { classNames, FittedName, RoleTag } from '../../foundation/ui';
import { PremiumBadge } from '../../telegram/preferences';
import { useSenderAdmin } from './administrators';
import styles from './MessageBubble.module.css';
import { useSenderColor, useSenderName } from './senders';

interface MessageSenderHeaderProps {
  message: Td.message;
  user: Td.user | null;
  onReply?: (message: Td.message) => void;
}

/** The first line in another user's bubble. */
export function MessageSenderHeader({ message, user, onReply }: MessageSenderHeaderProps) {
  // May be empty; the non-breaking space shown instead gives the line some text to hold its
  // height.
  const name = useSenderName(message, user);
  const color = useSenderColor(user, message.sender_id);
  // The element for the title is rendered even without an admin title, and isLate only adds a
  // class to it.
  const { admin, isLate } = useSenderAdmin(message);
  return (
    <div className={styles.header}>
      {/* The row has already told a screen reader whose message it is. */}
      <span className={styles.sender} style={{ color }} aria-hidden="true">
        <FittedName name={name || '\u00a0'} />
      </span>
      {user && <PremiumBadge user={user} size={16} />}
      <span className={classNames(styles.title, isLate && styles.lateTitle)}>
        {admin?.custom_title && (
          <RoleTag variant={admin.is_owner ? 'owner' : 'admin'} label={admin.custom_title} />
        )}
      </span>
      {onReply && (
        <button type="button" className={styles.replyButton} onClick={() => onReply(message)}>
          Reply
        </button>
      )}
    </div>
  );
}
