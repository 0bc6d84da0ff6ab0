/*
 * Carries out the page's requests to export, save, copy or measure a file. The first three get the
 * file through a completed download, and check before they write that the session in which they
 * were asked still runs. They take that check before their first wait, because it compares with
 * the session at the time it was made. A reset raises the epoch, and with it the checks handed out
 * earlier fail.
 */
import { basename } from 'node:path';
import type { AccountStoreGuard } from '../../core/account';
import { type FileAccessGuard, markDownloadedFile } from '../../core/files';
import type { ChannelRegistry } from '../../core/ipc';
import { copyFileAtomic } from '../../platform/files';
import type { DesktopShell } from '../../platform/shell';
import { encodeAsPng } from '../../services/images';
import type { AttachmentKind } from '../../shared/attachment-kinds';
import { codedError } from '../../shared/coded-error';
import { Epoch } from '../../shared/concurrency';
import type { MediaMeasures } from '../../shared/telegram-files';
import { accountChanged, PageService } from '../page-service';
import type { TelegramFileManager } from './file-manager';
import { measureMedia } from './measure';

export interface FileActionsOptions {
  files: Pick<TelegramFileManager, 'download'>;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  guard: FileAccessGuard;
  shell: Pick<DesktopShell, 'app' | 'clipboard' | 'dialogs'>;
}

/** What the user can do with a file of Telegram. Each step is taken only while the same account is active. */
export class FileActions extends PageService {
  private readonly epoch = new Epoch();

  constructor(private readonly options: FileActionsOptions) {
    super();
  }

  reset(): void {
    this.epoch.raise();
  }

  protected handleChannels(registry: ChannelRegistry) {
    return [
      registry.registerIpcHandler('media:export', (_event, { fileId, destination }) =>
        this.exportFile(fileId, destination),
      ),
      registry.registerIpcHandler('media:copyImage', (_event, fileId) => this.copyImage(fileId)),
      registry.registerIpcHandler('media:measure', (_event, { path, kind }) => this.measure(path, kind)),
      registry.registerIpcHandler('media:saveAs', (_event, fileId) => this.saveAs(fileId)),
    ];
  }

  /** Saves the file where the user has chosen to in the save dialog; each choice serves once. */
  async exportFile(fileId: number, destination: string): Promise<string> {
    const assertCurrent = this.begin();
    // Uses up the choice before the download, so an export that fails later needs a new one.
    if (!this.options.guard.consumeSaveTarget(destination)) throw codedError('DESTINATION_NOT_GRANTED');
    const source = await this.downloadedPath(fileId);
    await this.copy(source, destination, assertCurrent);
    return destination;
  }

  /** Asks the user where to, and saves the file there; null when they change their mind. */
  async saveAs(fileId: number): Promise<string | null> {
    const assertCurrent = this.begin();
    // Comes before the dialog, which proposes the file's own name, known only from its local path.
    const source = await this.downloadedPath(fileId);
    const destination = await this.options.shell.dialogs.saveFile({ defaultPath: basename(source) });
    if (destination) await this.copy(source, destination, assertCurrent);
    return destination;
  }

  async copyImage(fileId: number): Promise<void> {
    const assertCurrent = this.begin();
    // The catch covers the encoding alone. A failed download rejects in the inner await and keeps
    // its own error code.
    const image = await encodeAsPng(await this.downloadedPath(fileId)).catch((cause) => {
      throw new Error('Failed to load image', { cause });
    });
    assertCurrent();
    await this.options.shell.clipboard.writePng(image);
  }

  private async measure(path: string, kind: AttachmentKind): Promise<MediaMeasures> {
    // The path to read comes from the page here, not from a download, so the guard decides before
    // the disk is touched.
    if (!(await this.options.guard.isPathAllowedForPage(path))) throw codedError('LOCAL_FILE_NOT_ALLOWED');
    return measureMedia(path, kind);
  }

  /** The check for after each wait: another account's session may have begun meanwhile. */
  private begin(): () => void {
    // An account can be active again after a change, so assertActive() alone would let an old
    // request pass.
    const assertSameSession = this.epoch.guard(accountChanged);
    return () => {
      this.options.account.assertActive();
      assertSameSession();
    };
  }

  private async downloadedPath(fileId: number): Promise<string> {
    // With true Telegram answers when the download has ended, not when it starts.
    const { local } = await this.options.files.download(fileId, true);
    if (!local?.is_downloading_completed || !local.path) throw codedError('DOWNLOAD_INCOMPLETE');
    return local.path;
  }

  private async copy(source: string, destination: string, assertCurrent: () => void): Promise<void> {
    assertCurrent();
    await copyFileAtomic(source, destination);
    await markDownloadedFile(this.options.shell, destination);
    // A change of account during the copy leaves the file in place, but the request fails and the
    // page gets no access to it.
    assertCurrent();
    this.options.guard.allowFile(destination);
  }
}
