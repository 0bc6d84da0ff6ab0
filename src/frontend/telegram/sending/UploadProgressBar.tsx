import type * as Td from 'tdlib-types';
import { ProgressBar, Text } from '../../foundation/ui';
import styles from './UploadProgressBar.module.css';
import { useUploadProgress } from './useUploadProgress';

interface UploadProgressBarProps {
  /** One message, or those of an album. */
  messages: readonly Pick<Td.message, 'content' | 'sending_state'>[];
}

/** Shown while the files of pending messages are being uploaded. */
export function UploadProgressBar({ messages }: UploadProgressBarProps) {
  const { isUploading, progress } = useUploadProgress(messages);
  const isPending = messages.some((message) => message.sending_state?._ === 'messageSendingStatePending');
  if (!isPending || !isUploading) return null;
  return (
    <div className={styles.upload}>
      <ProgressBar value={progress} label="Message upload progress" />
      <Text variant="caption" color="secondary">{`${progress}% uploaded`}</Text>
    </div>
  );
}
