import { useEffect } from 'react';
import { Warning } from '../../../foundation/icons';
import { Button, Text } from '../../../foundation/ui';
import styles from './panels.module.css';

/** Telegram is signed in, but the account could not be confirmed. Retries when the network returns. */
export function AccountRecoveryScreen({ onRetry }: { onRetry(): void }) {
  useEffect(() => {
    window.addEventListener('online', onRetry);
    return () => window.removeEventListener('online', onRetry);
  }, [onRetry]);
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
