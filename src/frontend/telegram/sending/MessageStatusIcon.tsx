import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { MessageBubbleDeliveredIcons, MessageClockIcon } from '../../foundation/icons';
import { classNames } from '../../foundation/ui';
import { messageDeliveryStatus } from './deliveryStatus';
import { FailedSendButton } from './FailedSendButton';
import { trackSendOutcomes } from './failedSends';
import styles from './MessageStatusIcon.module.css';

interface MessageStatusIconProps {
  isRead: boolean;
  /** One message, or those of an album. */
  messages: readonly Td.message[];
  color?: string;
  /** The colour of the ticks once the message is read; `color` by default. */
  readColor?: string;
}

/** The delivery status of an outgoing message; for an album, that of its slowest part. */
export function MessageStatusIcon({
  isRead,
  messages,
  color = 'var(--color-text-secondary)',
  readColor = color,
}: MessageStatusIconProps) {
  const status = messageDeliveryStatus(messages, isRead);
  // Only changes are animated, not every row that scrolls into view.
  const [firstStatus] = useState(status);
  // The retry delay counts from the failure, so the listener must be installed before it.
  useEffect(() => trackSendOutcomes(), []);

  return (
    <span key={status} className={classNames(styles.slot, status !== firstStatus && styles.changed)}>
      {status === 'failed' && <FailedSendButton messages={messages} />}
      {status === 'pending' && <MessageClockIcon color={color} role="img" aria-label="Sending" />}
      {status === 'sent' && <MessageBubbleDeliveredIcons color={color} role="img" aria-label="Sent" />}
      {status === 'read' && (
        <MessageBubbleDeliveredIcons color={readColor} read role="img" aria-label="Read" />
      )}
    </span>
  );
}
