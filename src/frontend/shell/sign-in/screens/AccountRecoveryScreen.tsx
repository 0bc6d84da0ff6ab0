import { useEffect } from 'react';
import { Warning } from '../../../foundation/icons';
import { Button, Text } from '../../../foundation/ui';
import styles from './panels.module.css';

const RETRY_MS = 30_000;

interface AccountRecoveryScreenProps {
  onRetry(): void;
  /** Called from time to time: a network may not lead to the servers yet, as in a hotel before its log-in page. */
  onIdleRetry(): void;
}

/** Telegram is signed in, but the account could not be confirmed. */
export function AccountRecoveryScreen({ onRetry, onIdleRetry }: AccountRecoveryScreenProps) {
  useEffect(() => {
    window.addEventListener('online', onRetry);
    const timer = setInterval(onIdleRetry, RETRY_MS);
    return () => {
      window.removeEventListener('online', onRetry);
      clearInterval(timer);
    };
  }, [onRetry, onIdleRetry]);
  return (
    <div className={styles.panel}>
      <span className={styles.warningGlyph}>
        <Warning size={28} />
      </span>
      <Text variant="body-large">Zulvo could not verify your account. Your login has been preserved.</Text>
      <Button fullWidth className={styles.action} onClick={onRetry}>
        Retry
      </Button>
    </div>
  );
}
