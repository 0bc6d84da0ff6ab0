/*
 * Reduces one message or a whole album to a single status, with failure outranking pending, and
 * pending outranking `isRead`.
 */
import type * as Td from 'tdlib-types';

export type DeliveryStatus = 'failed' | 'pending' | 'read' | 'sent';
type Sent = { sending_state?: Pick<Td.MessageSendingState, '_'> | null } | null | undefined;

/** For an album, the status of its least advanced message. */
export function messageDeliveryStatus(message: Sent | readonly Sent[], isRead: boolean): DeliveryStatus {
  // Wrapping and flattening accepts both forms; an empty album has no states, so `isRead` decides.
  const states = [message].flat().map((part) => (part as Sent)?.sending_state?._);
  if (states.includes('messageSendingStateFailed')) return 'failed';
  if (states.includes('messageSendingStatePending')) return 'pending';
  return isRead ? 'read' : 'sent';
}
