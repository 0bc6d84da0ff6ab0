/*
 * Builds the parts of secure storage for one profile folder and passes on the folder's public
 * names. One `SecretFiles` serves both the token store and the database key, and the key also
 * receives the token store. Recovery knows neither; it gets only a function that invalidates the
 * key.
 */
import type { DesktopShell } from '../../platform/shell';
import { AuthTokenStore } from './auth-token-store';
import { SecureSessionRecovery } from './recovery-dialog';
import { SecretFiles } from './secret-files';
import { TelegramDatabaseKey } from './telegram-key';

export { registerSecureAuthIpc } from './channels';
export { SecureStorageError } from './errors';
export { isDatabaseKeyError } from './telegram-key';
export type { SecureSessionRecovery, TelegramDatabaseKey };

/** The program's few secrets and what to do when they cannot be opened. */
export interface SecureStorage {
  files: SecretFiles;
  authTokenStore: AuthTokenStore;
  telegramKey: TelegramDatabaseKey;
  recovery: SecureSessionRecovery;
}

export function createSecureStorage(shell: DesktopShell, profileFolder: string): SecureStorage {
  const files = new SecretFiles(profileFolder, shell.credentials);
  const authTokenStore = new AuthTokenStore(files);
  const telegramKey = new TelegramDatabaseKey(files, authTokenStore);
  // The arrow function keeps `telegramKey` as `this` when recovery calls it later.
  const recovery = new SecureSessionRecovery(shell.app, shell.dialogs, () =>
    telegramKey.invalidateTelegramDatabaseKey(),
  );
  return { files, authTokenStore, telegramKey, recovery };
}
