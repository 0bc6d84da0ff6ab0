import type { AccountStoreGuard } from '../../core/account';
import { type ChannelRegistry, WatchRegistry } from '../../core/ipc';
import type { DataStorageSettingsService } from '../../core/settings';
import type { ShellContents } from '../../platform/shell';
import { codedError } from '../../shared/coded-error';
import { type Clock, Epoch, SingleFlight } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import { type AutoDownloadSettings, autoDownloadDefaultOf } from '../../shared/preferences';
import type { DownloadIntent, FileSnapshot } from '../../shared/telegram-files';
import type { Loose, Td } from '../mirror';
import { accountChanged, PageService, requestsOfAccount } from '../page-service';
import type { TelegramObject } from '../port';
import type { SendRequest } from '../requests';

/** Snapshots held; those of watched files stay beyond it. */
const KEPT_SNAPSHOTS = 2_000;
/** Of 1 to 32: what the user looks at comes before what Telegram fetches by itself. */
const DOWNLOAD_PRIORITY = 2;
/** The page shows a watched file as loading, so one that was refused or broke off is asked for again after these pauses. */
const RETRY_PAUSES_MS = [1_000, 3_000, 10_000, 30_000, 120_000];

/** The setting that limits what is downloaded unasked, in bytes. Everything else counts as a document. */
const sizeLimits = new Map<
  DownloadIntent,
  'max_photo_file_size' | 'max_video_file_size' | 'max_other_file_size'
>([
  ['photo', 'max_photo_file_size'],
  ['video', 'max_video_file_size'],
  ['animation', 'max_video_file_size'],
]);

const stillThumbnails = new Set(['thumbnailFormatWebp', 'thumbnailFormatJpeg', 'thumbnailFormatPng']);

/** A window's interest in a file. */
interface FileWatch {
  fileId: number;
  intent: DownloadIntent;
  emit(snapshot: FileSnapshot): void;
  failures: number;
  cancelRetry?(): void;
}

export interface TelegramFileManagerOptions {
  send: SendRequest;
  clock: Clock;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  /** Lets the page load the files that a Telegram object names. */
  allowEmbeddedLocalFiles: (value: unknown) => void;
  dataStorage: Pick<DataStorageSettingsService, 'getPreferences' | 'onDataStorageSettingsChanged'>;
}

/** Tracks the download of each of Telegram's files, and informs the windows that watch it. */
export class TelegramFileManager extends PageService {
  private readonly send: SendRequest;
  /** Never reset, so that a later snapshot always replaces an earlier one. */
  private revision = 0;
  private readonly epoch = new Epoch();
  /** Oldest change first. */
  private readonly snapshots = new Map<number, FileSnapshot>();
  private readonly watches = new WatchRegistry<FileWatch>((watch) => this.forgetWatch(watch));
  /** The same watches by their file: an update of one file must not cost a walk over all watches. */
  private readonly watchesOf = new Map<number, Set<FileWatch>>();
  private readonly reads = new SingleFlight<number, Td.file | null>();
  private readonly downloads = new SingleFlight<string, Td.file>();
  private preset: Promise<AutoDownloadSettings | null> | null = null;

  constructor(private readonly options: TelegramFileManagerOptions) {
    super();
    this.send = requestsOfAccount(options.send, options.account, options.allowEmbeddedLocalFiles);
  }

  /** Forgets every file and watch; requests under way change nothing any more. */
  reset(): void {
    this.epoch.raise();
    this.watches.clear();
    this.snapshots.clear();
    this.preset = null;
    this.reads.forget();
    this.downloads.forget();
  }

  protected handleChannels(registry: ChannelRegistry) {
    const { account, dataStorage } = this.options;
    return [
      dataStorage.onDataStorageSettingsChanged(() => this.refreshPolicy()),
      registry.registerIpcHandler('media:watch', ({ sender }, { subscriptionId, fileId, intent }) => {
        account.assertActive();
        this.watch(sender, subscriptionId, fileId, intent);
      }),
      registry.registerIpcHandler('media:unwatch', ({ sender }, subscriptionId) =>
        this.unwatch(sender, subscriptionId),
      ),
      registry.registerIpcHandler('media:download', async (_event, fileId) => {
        const { local } = await this.download(fileId);
        return local?.path ?? null;
      }),
    ];
  }

  /** Takes an update of Telegram; to be called while the account is active. Only the progress of files counts. */
  update(update: TelegramObject): void {
    const file = update._ === 'updateFile' && (update.file as Td.file | undefined);
    if (!file) return;
    const wasDownloading = this.snapshots.get(file.id)?.downloading;
    this.publishFile(file);
    if (!wasDownloading || file.local?.is_downloading_active || isComplete(file)) return;
    for (const watch of this.watchesOf.get(file.id) ?? []) this.loadLater(watch);
  }

  /** Keeps a window informed of a file, and downloads it where the intent and the user's settings allow. */
  watch(contents: ShellContents, subscriptionId: string, fileId: number, intent: DownloadIntent): void {
    if (!Number.isSafeInteger(fileId) || fileId <= 0) throw codedError('INVALID_FILE_ID');
    const watch: FileWatch = {
      fileId,
      intent,
      failures: 0,
      emit(snapshot) {
        if (!contents.isDestroyed()) contents.send('media:snapshot', { subscriptionId, snapshot });
      },
    };
    this.watches.watch(contents, subscriptionId, watch);
    const others = this.watchesOf.get(fileId);
    if (others) others.add(watch);
    else this.watchesOf.set(fileId, new Set([watch]));
    void this.load(watch);
  }

  unwatch(contents: ShellContents, subscriptionId: string): void {
    this.watches.unwatch(contents, subscriptionId);
  }

  /**
   * Downloads the file, or joins its download. In the background it resolves to the file's state at the
   * start.
   */
  download(fileId: number, synchronous = false): Promise<Td.file> {
    return this.downloads.run(`${fileId}:${synchronous}`, async () => {
      const isCurrent = this.epoch.begin();
      this.publish(fileId, { downloading: true, error: null });
      const askedAt = this.revision;
      try {
        const file = await this.send('downloadFile', {
          file_id: fileId,
          priority: DOWNLOAD_PRIORITY,
          offset: 0,
          limit: 0,
          synchronous,
        });
        if (!isCurrent()) throw accountChanged();
        this.publishUnlessOutdated(file, askedAt);
        return file;
      } catch (error) {
        if (isCurrent()) this.publish(fileId, { downloading: false, error: errorMessage(error) });
        throw error;
      }
    });
  }

  /** The local path of a still picture of the sticker, or null when it has none. */
  async previewSticker(sticker: Td.sticker | null): Promise<string | null> {
    const file = sticker && stillPictureOf(sticker);
    if (!file) return null;
    const { local } = isComplete(file) ? file : await this.download(file.id, true);
    return local.path || null;
  }

  /** Applies changed download settings to everything that is watched. */
  refreshPolicy(): void {
    for (const [, watch] of [...this.watches.entries()]) void this.load(watch);
  }

  /** Whether the file may be downloaded unasked; null while the settings that decide it cannot be read. */
  async allowed(
    intent: DownloadIntent,
    file: Pick<Td.file, 'size' | 'expected_size'>,
  ): Promise<boolean | null> {
    if (intent === 'manual' || intent === 'auto') return intent === 'auto';
    const settings =
      this.options.dataStorage.getPreferences().cachedAutoDownloadSettings ?? (await this.readPreset());
    if (!settings) return null;
    const limit = settings[sizeLimits.get(intent) ?? 'max_other_file_size'];
    return settings.is_auto_download_enabled && limit > 0 && (file.size || file.expected_size || 0) <= limit;
  }

  /** The default that the settings screen shows; null when Telegram does not return it. */
  private readPreset(): Promise<AutoDownloadSettings | null> {
    this.preset ??= this.send('getAutoDownloadSettingsPresets', {})
      .then(autoDownloadDefaultOf)
      .catch(() => {
        this.preset = null; // the next file asks again
        return null;
      });
    return this.preset;
  }

  private async load(watch: FileWatch): Promise<void> {
    if (!(await this.tryToLoad(watch))) this.loadLater(watch);
  }

  private loadLater(watch: FileWatch): void {
    watch.cancelRetry?.();
    const pauseMs = RETRY_PAUSES_MS[watch.failures++];
    if (pauseMs === undefined || !this.isWatching(watch)) return;
    watch.cancelRetry = this.options.clock.after(pauseMs, () => void this.load(watch));
  }

  /** False when Telegram has refused something; the snapshot holds the reason if that was the file. */
  private async tryToLoad(watch: FileWatch): Promise<boolean> {
    const snapshot = this.snapshots.get(watch.fileId);
    if (snapshot) watch.emit(snapshot);
    const file = await this.read(watch.fileId);
    if (!file) return false;
    if (isComplete(file)) return true;
    const mayLoad = await this.allowed(watch.intent, file);
    if (mayLoad === null) return false;
    if (!mayLoad || !this.isWatching(watch)) return true;
    return this.download(watch.fileId).then(
      () => true,
      () => false,
    );
  }

  private isWatching(watch: FileWatch): boolean {
    return this.watchesOf.get(watch.fileId)?.has(watch) ?? false;
  }

  /** Asks Telegram for the file's state, once for all callers; a failure is stored in the snapshot. */
  private read(fileId: number): Promise<Td.file | null> {
    return this.reads.run(fileId, async () => {
      const isCurrent = this.epoch.begin();
      const askedAt = this.revision;
      try {
        const file = await this.send('getFile', { file_id: fileId });
        if (!isCurrent()) return null;
        this.publishUnlessOutdated(file, askedAt);
        return file;
      } catch (error) {
        if (isCurrent()) this.publish(fileId, { downloading: false, error: errorMessage(error) });
        return null;
      }
    });
  }

  /**
   * Updates can overtake a response, and after the one that completes a file none follows to correct the
   * state.
   */
  private publishUnlessOutdated(file: Td.file, askedAt: number): void {
    const known = this.snapshots.get(file.id);
    if (!(known?.complete && known.revision > askedAt)) this.publishFile(file);
  }

  private publishFile({ id, size = 0, local }: Loose<Td.file> = {}): void {
    if (id === undefined || !local) return;
    const complete = local.is_downloading_completed;
    const loaded = size > 0 ? Math.min(100, Math.round((local.downloaded_size / size) * 100)) : 0;
    this.publish(id, {
      localPath: local.path || null,
      complete,
      downloading: local.is_downloading_active,
      progress: complete ? 100 : loaded,
      error: null,
    });
  }

  private publish(fileId: number, change: Partial<FileSnapshot>): void {
    const known = this.snapshots.get(fileId) ?? unknownFile;
    const snapshot = { ...known, ...change, fileId, revision: ++this.revision };
    this.snapshots.delete(fileId);
    this.snapshots.set(fileId, snapshot);
    for (const watch of this.watchesOf.get(fileId) ?? []) watch.emit(snapshot);
    this.forgetOldest();
  }

  private forgetOldest(): void {
    let unseen = this.snapshots.size;
    for (const [fileId, snapshot] of this.snapshots) {
      if (this.snapshots.size <= KEPT_SNAPSHOTS || unseen-- === 0) return;
      this.snapshots.delete(fileId);
      // a watched one stays, but out of the way of the next search
      if (this.watchesOf.has(fileId)) this.snapshots.set(fileId, snapshot);
    }
  }

  private forgetWatch(watch: FileWatch): void {
    watch.cancelRetry?.();
    const others = this.watchesOf.get(watch.fileId);
    others?.delete(watch);
    if (others?.size === 0) this.watchesOf.delete(watch.fileId);
  }
}

const unknownFile: Omit<FileSnapshot, 'fileId' | 'revision'> = {
  localPath: null,
  complete: false,
  downloading: false,
  progress: 0,
  error: null,
};

const isComplete = ({ local }: Loose<Td.file>) => Boolean(local?.is_downloading_completed && local.path);

/** A page shows stickers that move only as they are: those have no still picture but a thumbnail of a usable format. */
function stillPictureOf({ thumbnail, format, sticker }: Td.sticker): Td.file | null {
  if (thumbnail && stillThumbnails.has(thumbnail.format._)) return thumbnail.file;
  return format._ === 'stickerFormatWebp' ? sticker : null;
}
