import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type Db, eraseDeletedRows, removeQuarantinedDatabases } from '../../services/sqlite';
import { accountFolders } from '../account';
import type { FileAccessGuard } from '../files';
import {
  clearDeletionCleanupMarker,
  clearResetPending,
  isDeletionCleanupPending,
  markDeletionCleanupNativeComplete,
  markRendererResetPending,
  purgeLocalAccountTables,
  readResetPending,
} from './reset-markers';

const remove = (path: string) => rm(path, { recursive: true, force: true });

/** The account's files in the profile folder, outside the database. */
export class AccountFiles {
  private readonly folders: ReturnType<typeof accountFolders>;

  constructor(
    private readonly profileFolder: string,
    private readonly guard: Pick<FileAccessGuard, 'forgetUserFiles'>,
    private readonly invalidateTelegramKey: () => Promise<void>,
  ) {
    this.folders = accountFolders(profileFolder);
  }

  async clearImageCaches(): Promise<void> {
    await remove(this.folders.faviconCache);
    const avatars = this.folders.avatarCache;
    const names = await readdir(avatars).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return [];
      throw error;
    });
    for (const name of names) await remove(join(avatars, name));
  }

  clearPastedMedia(): Promise<void> {
    return remove(this.folders.pastedMedia);
  }

  removeQuarantinedDatabases(): void {
    removeQuarantinedDatabases(this.profileFolder);
  }

  /** The next account's page may not read what this user has picked. */
  forgetUserFiles(): void {
    this.guard.forgetUserFiles();
  }

  /** Removes Telegram's database and downloads, so that the next start makes a new key. */
  async removeTelegramData(): Promise<void> {
    await remove(this.folders.telegramDatabase);
    await remove(this.folders.telegramFiles);
    await this.invalidateTelegramKey();
  }
}

/** Empties the account's tables and caches; Telegram's own data stays. */
export async function purgeLocalAccount(db: Db, files: AccountFiles): Promise<void> {
  purgeLocalAccountTables(db);
  eraseDeletedRows(db);
  files.removeQuarantinedDatabases();
  files.forgetUserFiles();
  await files.clearImageCaches();
  await files.clearPastedMedia();
}

/** Finishes, at start-up, a reset or a deletion that was interrupted; true when there was one. */
export async function pendingResetRecovery(db: Db, files: AccountFiles): Promise<boolean> {
  const deletionPending = isDeletionCleanupPending(db);
  if (!deletionPending && !readResetPending(db)) return false;
  await purgeLocalAccount(db, files);
  await files.removeTelegramData();
  markRendererResetPending(db);
  if (deletionPending) {
    markDeletionCleanupNativeComplete(db);
    clearDeletionCleanupMarker(db);
  }
  clearResetPending(db);
  return true;
}
