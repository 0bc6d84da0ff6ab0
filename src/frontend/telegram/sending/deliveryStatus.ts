import type * as Td from 'tdlib-types';

export type DeliveryStatus = 'failed' | 'pending' | 'read' | 'sent';

export function messageDeliveryStatus(
  message: { sending_state?: Pick<Td.MessageSendingState, '_'> | null } | null | undefined,
  isRead: boolean,
): DeliveryStatus {
  if (message?.sending_state?._ === 'messageSendingStateFailed') return 'failed';
  if (message?.sending_state?._ === 'messageSendingStatePending') return 'pending';
  return isRead ? 'read' : 'sent';
}
