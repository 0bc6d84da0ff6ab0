/** The delivery of a message: its status, its upload progress, and the retry of a failed send. */

export { type DeliveryStatus, messageDeliveryStatus } from './deliveryStatus';
export { canRetryFailedSend, failedSendingState } from './failedSends';
export { MessageStatusIcon } from './MessageStatusIcon';
export { UploadProgressBar } from './UploadProgressBar';
export { type ResendState, useResendMessage } from './useResendMessage';
