/*
 * Keeps each secret sealed in its own file. Writing seals the text through the credential store
 * first and then replaces the file atomically; reading fetches the bytes first and asks the store
 * only when there are some. Disk and store failures while reading or writing surface as
 * SecureStorageError, whose code (`io`, `unavailable` or `unreadable`) lets callers choose their
 * answer.
 */
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { syncFolder, writeFileAtomic } from '../../platform/files';
import type { ShellCredentials } from '../../platform/shell';
import { SecureStorageError } from './errors';

const FOLDER_MODE = 0o700;
const FILE_MODE = 0o600;

export type SecretReadResult = { status: 'missing' } | { status: 'found'; value: string };

/** The small files of the folder `secure` in the profile, one a secret, sealed with the system's credential store. */
export class SecretFiles {
  constructor(
    private readonly profileFolder: string,
    private readonly credentials: ShellCredentials,
  ) {}

  secretFilePath(name: string): string {
    // The name becomes part of a path, so `../escape` and an empty name throw, while
    // `tdlib-db-key` gives `secure/tdlib-db-key.bin`.
    if (!/^[a-z0-9-]+$/.test(name)) throw new Error('Invalid secret name');
    return join(this.profileFolder, 'secure', `${name}.bin`);
  }

  async isSecureStorageAvailable(): Promise<boolean> {
    // A query that rejects counts as a store that is unavailable.
    return this.credentials.isAvailable().catch(() => false);
  }

  async assertSecureStorageAvailable(): Promise<void> {
    if (await this.isSecureStorageAvailable()) return;
    throw new SecureStorageError(
      'unavailable',
      'Secure storage is unavailable. Unlock your system credential store and retry.',
    );
  }

  /** The file's bytes as stored, or null when there is no file. */
  async readSecretFile(name: string): Promise<Uint8Array | null> {
    try {
      return await readFile(this.secretFilePath(name));
    } catch (cause) {
      // Only an absent file gives null; denied access, for instance, must not pass for a missing
      // secret.
      if ((cause as NodeJS.ErrnoException).code === 'ENOENT') return null;
      const message = 'Could not read secure storage. Check file permissions and retry.';
      throw new SecureStorageError('io', message, { cause });
    }
  }

  /** Writes bytes as they are; a crash leaves either the earlier file or the new one. */
  async writeSecureFileAtomic(path: string, bytes: Uint8Array): Promise<void> {
    try {
      const folder = dirname(path);
      // The mode applies to folders made here; one that exists keeps its own.
      await mkdir(folder, { recursive: true, mode: FOLDER_MODE });
      await syncFolder(dirname(folder));
      await writeFileAtomic(path, bytes, { mode: FILE_MODE });
    } catch (cause) {
      const message = 'Could not persist secure storage. Check disk space and permissions.';
      throw new SecureStorageError('io', message, { cause });
    }
  }

  async readSecret(name: string): Promise<SecretReadResult> {
    const sealed = await this.readSecretFile(name);
    // Needs no unlocked store. An empty file is not missing: its zero-length array is truthy and
    // goes on to decryption.
    if (!sealed) return { status: 'missing' };
    await this.assertSecureStorageAvailable();
    try {
      return { status: 'found', value: await this.credentials.decrypt(sealed) };
    } catch (cause) {
      const message =
        'Saved credentials could not be decrypted. Unlock your system credential store and retry.';
      throw new SecureStorageError('unreadable', message, { cause });
    }
  }

  async writeSecret(name: string, text: string): Promise<void> {
    await this.assertSecureStorageAvailable();
    let sealed: Uint8Array;
    try {
      // Sealed before the disk is touched, so a refused encryption leaves the earlier file alone.
      sealed = await this.credentials.encrypt(text);
    } catch (cause) {
      const message = 'Secure encryption failed. Unlock your system credential store and retry.';
      throw new SecureStorageError('unavailable', message, { cause });
    }
    await this.writeSecureFileAtomic(this.secretFilePath(name), sealed);
  }

  async removeSecret(name: string): Promise<void> {
    // `force` lets the removal of an absent file succeed.
    await rm(this.secretFilePath(name), { force: true });
  }
}
