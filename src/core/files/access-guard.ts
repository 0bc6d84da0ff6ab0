import { existsSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { lstat, readdir, realpath, rm, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, normalize, relative, sep } from 'node:path';
import { writeFileAtomicSync } from '../../platform/files';
import { logFailure } from '../../shared/log-record';
import { isRecord } from '../../shared/records';
import { DAY_MS } from '../../shared/time-units';
import { accountFolders } from '../account';

const MAX_GRANTED_FILES = 500;
const PASTED_MEDIA_LIFETIME_MS = 30 * DAY_MS;

/** Where Telegram's library keeps pictures beside its database. */
const telegramPictureFolders = ['profile_photos', 'stickers', 'thumbnails', 'animations'];

/**
 * The list of files and folders that the page may load, open and send. A path must be allowed here before the
 * page gets it.
 */
export class FileAccessGuard {
  readonly pastedMediaDir: string;
  readonly faviconCacheDir: string;
  readonly avatarCacheDir: string;
  readonly telegramFilesDir: string;

  private readonly telegramPictureDirs: readonly string[];
  private readonly grantedFilesPath: string;
  private readonly allowedFiles = new Set<string>();
  private readonly allowedFolders = new Set<string>();
  /** The files that the user has picked or dropped, oldest first; they stay allowed in later runs. */
  private readonly grantedFiles = new Set<string>();
  private readonly saveTargets = new Set<string>();

  constructor(profileFolder: string) {
    const folders = accountFolders(profileFolder);
    this.pastedMediaDir = folders.pastedMedia;
    this.faviconCacheDir = folders.faviconCache;
    this.avatarCacheDir = folders.avatarCache;
    this.telegramFilesDir = folders.telegramFiles;
    this.telegramPictureDirs = telegramPictureFolders.map((name) => join(folders.telegramDatabase, name));
    this.grantedFilesPath = join(profileFolder, 'user-granted-files.json');
  }

  /** Allows the media folders and what the user has granted in earlier runs. */
  initFileAccessRoots(): void {
    this.allowFolder(this.telegramFilesDir);
    for (const folder of this.telegramPictureDirs) this.allowFolder(folder);
    this.allowFolder(this.avatarCacheDir);
    this.allowFolder(this.pastedMediaDir);
    for (const path of this.readGrantedFiles()) {
      this.grantedFiles.add(path);
      this.allowedFiles.add(path);
    }
  }

  /** Removes what was pasted more than 30 days ago. */
  async prunePastedMedia(now = Date.now()): Promise<void> {
    const names = await readdir(this.pastedMediaDir).catch(() => []); // nothing was ever pasted
    await Promise.allSettled(
      names.map(async (name) => {
        const path = join(this.pastedMediaDir, name);
        const { mtimeMs } = await lstat(path);
        if (now - mtimeMs > PASTED_MEDIA_LIFETIME_MS) await rm(path, { recursive: true, force: true });
      }),
    );
  }

  /** Lets the page read one file until the program ends. */
  allowFile(path: string): void {
    const normalized = normalizeAbsolutePath(path);
    if (normalized) this.allowedFiles.add(normalized);
  }

  /** Allows every file that a Telegram object names as stored on this machine. */
  allowEmbeddedLocalFiles(value: unknown): void {
    const seen = new Set<object>();
    const walk = (part: unknown) => {
      if (typeof part !== 'object' || part === null || seen.has(part)) return;
      seen.add(part);
      if (isRecord(part) && part._ === 'localFile' && typeof part.path === 'string')
        this.allowFile(part.path);
      for (const member of Object.values(part)) walk(member);
    };
    walk(value);
  }

  /** Allows a file that the user has picked or dropped, in later runs too. */
  grantUserFile(path: string): void {
    const normalized = normalizeAbsolutePath(path);
    if (!normalized) return;
    this.allowedFiles.add(normalized);
    this.grantedFiles.delete(normalized);
    this.grantedFiles.add(normalized);
    for (const oldest of this.grantedFiles) {
      if (this.grantedFiles.size <= MAX_GRANTED_FILES) break;
      this.grantedFiles.delete(oldest);
    }
    try {
      writeFileAtomicSync(this.grantedFilesPath, JSON.stringify([...this.grantedFiles]), { mode: 0o600 });
    } catch (error) {
      console.warn('[local-file] failed to persist granted files', error);
      logFailure('files.grants_not_saved', error);
    }
  }

  /** Takes back what the user has granted, in all runs. */
  forgetUserFiles(): void {
    for (const path of this.grantedFiles) this.allowedFiles.delete(path);
    this.grantedFiles.clear();
    rmSync(this.grantedFilesPath, { force: true });
  }

  /** Notes a path that the user has chosen to save to. */
  grantSaveTarget(path: string): void {
    const normalized = normalizeAbsolutePath(path);
    if (normalized) this.saveTargets.add(normalized);
  }

  /** True once for each path that the user has chosen to save to. */
  consumeSaveTarget(path: unknown): boolean {
    const normalized = normalizeAbsolutePath(path);
    return normalized !== null && this.saveTargets.delete(normalized);
  }

  /** Whether the page may read the file, whatever links lead to it. */
  async isPathAllowedForPage(path: unknown): Promise<boolean> {
    const normalized = normalizeAbsolutePath(path);
    if (!normalized || this.isForeignNetworkPath(path)) return false;
    try {
      if (!(await stat(normalized)).isFile()) return false;
      const real = await realpath(normalized);
      // Callers use the path as it was spelled, and the system follows a link before it climbs out of it with "..".
      if (path !== normalized && (await realpath(path as string).catch(() => real)) !== real) return false;
      return this.allowedFiles.has(normalized) || this.allowedFiles.has(real) || this.isInAllowedFolder(real);
    } catch {
      return false; // missing or out of reach
    }
  }

  /**
   * True for a network or device path that nobody has allowed. Merely looking at such a path tells its server
   * who the user is, and paths may come from other people's data: the disk must not be asked about it.
   */
  isForeignNetworkPath(path: unknown): boolean {
    const normalized = normalizeAbsolutePath(path);
    if (!normalized || !/^[\\/]{2}/.test(path as string)) return false;
    return !this.allowedFiles.has(normalized) && !this.isInAllowedFolder(normalized);
  }

  private isInAllowedFolder(path: string): boolean {
    for (const folder of this.allowedFolders) if (isInsideFolder(path, folder)) return true;
    return false;
  }

  private allowFolder(folder: string): void {
    for (const path of [folder, resolveLinks(folder)]) this.allowedFolders.add(normalize(path + sep));
  }

  private readGrantedFiles(): string[] {
    try {
      const stored: unknown = JSON.parse(readFileSync(this.grantedFilesPath, 'utf8'));
      if (!Array.isArray(stored)) return [];
      return stored
        .slice(-MAX_GRANTED_FILES)
        .map(normalizeAbsolutePath)
        .filter((path) => path !== null && existsSync(path)) as string[];
    } catch {
      return []; // never written, or damaged: the user can pick the files again
    }
  }
}

/** The path in the system's normal form; null for anything but an absolute path. */
export function normalizeAbsolutePath(path: unknown): string | null {
  return typeof path === 'string' && isAbsolute(path) ? normalize(path) : null;
}

/** True for a path below the folder, not for the folder itself. */
export function isInsideFolder(path: string, folder: string): boolean {
  const inside = relative(folder, path);
  return inside !== '' && !inside.startsWith('..') && !isAbsolute(inside);
}

/** The folder's real path; for a folder that does not exist yet, links in its parent folders are resolved. */
function resolveLinks(folder: string): string {
  try {
    return realpathSync(folder);
  } catch {
    const parent = dirname(folder);
    return parent === folder ? folder : join(resolveLinks(parent), basename(folder));
  }
}
