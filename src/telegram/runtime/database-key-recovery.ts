import { type SecureSessionRecovery, SecureStorageError } from '../../core/secure-storage';
import { errorName } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';

/**
 * Helps the user when Telegram refuses the key of its database: closes the client, then offers to reset the
 * session. Happens at most once in a process.
 */
export function createDatabaseKeyRecovery(
  recovery: Pick<SecureSessionRecovery, 'showSecureSessionRecoveryDialog'>,
  shutdown: () => Promise<void>,
): () => Promise<void> {
  let started: Promise<void> | null = null;

  async function recover(): Promise<void> {
    try {
      await shutdown();
      await recovery.showSecureSessionRecoveryDialog(
        new SecureStorageError('unreadable', 'Wrong database encryption key'),
      );
    } catch (error) {
      logEvent('warn', 'tdlib.db_key.recovery_failed', { errorName: errorName(error) });
      const message = 'Could not close Telegram safely. Quit and retry.';
      // When this dialog fails as well, there is no other way to reach the user.
      await recovery
        .showSecureSessionRecoveryDialog(new SecureStorageError('unavailable', message), shutdown)
        .catch(() => {});
    }
  }

  return () => {
    started ??= recover();
    return started;
  };
}
