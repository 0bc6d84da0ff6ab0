import type * as Td from 'tdlib-types';
import { ProgressBar, Text } from '../../foundation/ui';
import styles from './UploadProgressBar.module.css';
import { useUploadProgress } from './useUploadProgress';

/** Shows while the file of a pending message is on its way. */
export function UploadProgressBar({ message }: { message: Pick<Td.message, 'content' | 'sending_state'> }) {
  const { isUploading, progress } = useUploadProgress(message);
  if (message.sending_state?._ !== 'messageSendingStatePending' || !isUploading) return null;
  return (
    <div className={styles.upload}>
      <ProgressBar value={progress} label="Message upload progress" />
      <Text variant="caption" color="secondary">{`${progress}% uploaded`}</Text>
    </div>
  );
}
