import { randomUUID } from 'node:crypto';
import { lstat, readdir, realpath, rm, rmdir, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import type { AccountContext } from '../../core/account';
import type { FileAccessGuard } from '../../core/files';
import type { ChannelRegistry } from '../../core/ipc';
import { sha256 } from '../../platform/sha256';
import { type Clock, SerialLane, SingleFlight } from '../../shared/concurrency';
import { type FaviconDomains, faviconHostFromUrl, faviconLimits } from '../../shared/favicons';
import { withDeadline } from '../timers';
import { fetchFavicon } from './favicon-download';
import { storeWhileWanted } from './store-file';

const FETCH_TIMEOUT_MS = 5_000;
const FAILURE_PAUSE_MS = 60_000;
const MAX_REMEMBERED_FAILURES = 1_000;

export interface FaviconCacheOptions {
  account: AccountContext;
  files: Pick<FileAccessGuard, 'faviconCacheDir' | 'allowFile'>;
  clock: Clock;
  domains: FaviconDomains;
  /** Gets one icon; by default from the icon service. */
  fetchIcon?: (host: string, signal: AbortSignal) => Promise<Uint8Array>;
}

interface StoredIcon {
  path: string;
  fetchedAtMs: number;
}

/** The icons of the sites that quick links lead to, one file a host, fetched once a week at most. */
export class FaviconCache {
  private readonly pending = new SingleFlight<string, string | null>();
  /** Until when a host that failed is skipped, the oldest failure first. */
  private readonly failures = new Map<string, number>();
  private readonly maintenance = new SerialLane();
  private readonly removeStopper: () => void;

  constructor(private readonly options: FaviconCacheOptions) {
    this.removeStopper = options.account.taskDrain.registerStopper('favicon-cache', () =>
      this.failures.clear(),
    );
  }

  dispose(): void {
    this.removeStopper();
  }

  /** The path of the icon of a web address's site; null when there is none. Never fails. */
  async resolve(url: unknown): Promise<string | null> {
    const { account } = this.options;
    const host = faviconHostFromUrl(url);
    const signal = account.taskDrain.getSignal();
    if (!host || !signal || signal.aborted || !account.accountLifecycle.isAccountActive()) return null;
    return this.pending.run(
      host,
      () => account.taskDrain.track(this.load(host, signal).catch(() => null)), // the page shows its own sign instead
    );
  }

  private async load(host: string, signal: AbortSignal): Promise<string | null> {
    const { clock, files } = this.options;
    const isAlive = () => !signal.aborted && this.options.account.accountLifecycle.isAccountActive();
    const folder = files.faviconCacheDir;
    const name = `${sha256(host)}.png`;
    const stored = await findIcon(folder, name);
    const show = async (icon: StoredIcon | null) => {
      if (!icon || !isAlive()) return null;
      // The time of use decides which icons are deleted first when the folder is full.
      await utimes(icon.path, clock.now() / 1_000, icon.fetchedAtMs / 1_000).catch(() => {});
      if (!isAlive()) return null;
      files.allowFile(icon.path);
      return icon.path;
    };
    const now = clock.now();
    const isFresh = stored !== null && now - stored.fetchedAtMs < faviconLimits.freshMs;
    if (isFresh || (this.failures.get(host) ?? 0) > now) return show(stored);

    try {
      const png = await this.fetch(host, signal);
      if (!isAlive()) return null;
      const path = join(folder, name);
      const staged = join(folder, `${randomUUID()}.tmp`);
      if (!(await storeWhileWanted({ path, staged }, png, clock.now(), isAlive))) return null;
      this.failures.delete(host);
      await this.maintenance.run(() => this.evict(folder)).catch(() => {}); // the next download trims again
      if (!isAlive()) return null;
      files.allowFile(path);
      return path;
    } catch {
      if (isAlive()) this.rememberFailure(host);
      return show(stored); // an old icon is better than none
    } finally {
      if (!isAlive()) await rmdir(folder).catch(() => {}); // removed only when it is empty
    }
  }

  private fetch(host: string, signal: AbortSignal): Promise<Uint8Array> {
    const { clock, domains, fetchIcon } = this.options;
    const fetchIt = fetchIcon ?? ((name, abort) => fetchFavicon(name, domains, abort));
    return withDeadline(clock, FETCH_TIMEOUT_MS, (abort) => fetchIt(host, abort), signal);
  }

  private rememberFailure(host: string): void {
    const now = this.options.clock.now();
    for (const [failed, untilMs] of this.failures) if (untilMs <= now) this.failures.delete(failed);
    const [oldest] = this.failures.keys();
    if (oldest !== undefined && this.failures.size >= MAX_REMEMBERED_FAILURES) this.failures.delete(oldest);
    this.failures.delete(host);
    this.failures.set(host, now + FAILURE_PAUSE_MS);
  }

  /** Trims the folder to its size, the icons that were not asked for the longest first. */
  private async evict(folder: string): Promise<void> {
    const names = (await readdir(folder)).filter((name) => /^[0-9a-f]{64}\.png$/.test(name));
    const icons = [];
    for (const name of names) {
      const path = join(folder, name);
      const file = await lstat(path);
      if (file.isFile()) icons.push({ path, size: file.size, usedAtMs: file.atimeMs });
    }
    icons.sort((a, b) => a.usedAtMs - b.usedAtMs);
    let total = icons.reduce((sum, { size }) => sum + size, 0);
    for (const { path, size } of icons) {
      if (total <= faviconLimits.folderBytes) break;
      await rm(path, { force: true });
      total -= size;
    }
  }
}

/** A complete icon that lies in the folder itself; links are not followed. */
async function findIcon(folder: string, name: string): Promise<StoredIcon | null> {
  const path = join(folder, name);
  try {
    const file = await lstat(path);
    const isIcon = file.isFile() && file.size > 0 && file.size <= faviconLimits.iconBytes;
    const isInPlace = (await realpath(path)) === join(await realpath(folder), name);
    return isIcon && isInPlace ? { path, fetchedAtMs: file.mtimeMs } : null;
  } catch {
    return null; // not there yet
  }
}

/** Serves the page's requests for icons; the returned function ends that. */
export function registerQuickLinkIconIpc(
  registry: ChannelRegistry,
  options: FaviconCacheOptions,
): () => void {
  const cache = new FaviconCache(options);
  const removeHandler = registry.registerIpcHandler('quickLinks:resolveIcon', (_event, request) =>
    cache.resolve(request?.url),
  );
  return () => {
    removeHandler();
    cache.dispose();
  };
}
