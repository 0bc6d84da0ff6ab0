import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { parseRecord } from '../../shared/records';
import type { AuthTokenStore } from './auth-token-store';
import { SecureStorageError } from './errors';
import type { SecretFiles } from './secret-files';

const FORMAT_FILE = 'session-format';
const KEY_FILE = 'tdlib-db-key';
const KEY_BYTES = 32;

export type SessionFormatState = 'legacy' | 'initializing' | 'ready';

/** The encryption key of Telegram's local database: made once, sealed, and handed to the Telegram client. */
export class TelegramDatabaseKey {
  private prepared: string | null = null;

  constructor(
    private readonly files: SecretFiles,
    private readonly tokens: AuthTokenStore,
  ) {}

  /**
   * Opens the stored key or makes a new one. A new key means a new Telegram session, so the page's tokens, the
   * account's caches (`resetAccountCache`) and Telegram's database folder go first. Until the last step is done,
   * the next start begins again from the top.
   */
  async initTelegramDatabaseKey(databaseFolder: string, resetAccountCache: () => unknown): Promise<void> {
    this.prepared = null;
    await this.files.assertSecureStorageAvailable();
    const format = await this.readSessionFormat();
    this.prepared =
      format === 'ready' ? await this.readKey() : await this.makeKey(databaseFolder, resetAccountCache);
  }

  getTelegramDatabaseKey(): string {
    if (this.prepared) return this.prepared;
    throw new SecureStorageError('unavailable', 'Telegram encryption is not initialized.');
  }

  /** Makes the next start begin with a new key and a new Telegram database. */
  async invalidateTelegramDatabaseKey(): Promise<void> {
    await this.writeSessionFormat('initializing');
    this.prepared = null;
  }

  async readSessionFormat(): Promise<SessionFormatState> {
    const stored = await this.files.readSecretFile(FORMAT_FILE);
    if (!stored) return 'legacy';
    const format = parseRecord(Buffer.from(stored).toString('utf8'));
    if (format?.version === 1 && (format.state === 'initializing' || format.state === 'ready'))
      return format.state;
    throw new SecureStorageError(
      'unreadable',
      'The saved session format is invalid or belongs to a newer app.',
    );
  }

  async writeSessionFormat(state: 'initializing' | 'ready'): Promise<void> {
    const content = Buffer.from(JSON.stringify({ version: 1, state }));
    await this.files.writeSecureFileAtomic(this.files.secretFilePath(FORMAT_FILE), content);
  }

  private async makeKey(databaseFolder: string, resetAccountCache: () => unknown): Promise<string> {
    await this.writeSessionFormat('initializing');
    await this.tokens.clear();
    try {
      await resetAccountCache();
    } catch (cause) {
      const message = 'Could not clear account caches. Check disk space and permissions, then retry.';
      throw new SecureStorageError('io', message, { cause });
    }
    const key = randomBytes(KEY_BYTES).toString('base64');
    await this.files.writeSecret(KEY_FILE, JSON.stringify({ key, state: 'active' }));
    try {
      await rm(databaseFolder, { recursive: true, force: true });
    } catch (cause) {
      const message = 'Could not reset the Telegram database. Close other Zulvo processes and retry.';
      throw new SecureStorageError('io', message, { cause });
    }
    await this.writeSessionFormat('ready');
    return key;
  }

  private async readKey(): Promise<string> {
    const secret = await this.files.readSecret(KEY_FILE);
    if (secret.status === 'missing') {
      const message = 'The Telegram session key is missing. Retry or explicitly reset the session.';
      throw new SecureStorageError('unreadable', message);
    }
    const record = parseRecord(secret.value);
    if (
      record?.state === 'active' &&
      typeof record.key === 'string' &&
      /^[A-Za-z0-9+/]{43}=$/.test(record.key)
    ) {
      return record.key;
    }
    throw new SecureStorageError('unreadable', 'The Telegram session key is invalid.');
  }
}

/** True for Telegram's error about a wrong database key. */
export function isDatabaseKeyError(error: unknown): boolean {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  return (
    code === 401 && typeof message === 'string' && message.toLowerCase().includes('database encryption key')
  );
}
