/*
 * Connects the page to file dialogs, files on disk, the chat export and the observability service
 * by registering one handler per channel. `PageFiles` does the file work around one shared guard:
 * picked, dropped and pasted files add grants there, and opening or reading asks it first. Several
 * handlers check the shape of what the page sends instead of relying on the parameter types. A
 * refusal reaches the page as null, false, an `error` field or a rejected call, depending on the
 * channel.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, isAbsolute, join } from 'node:path';
import type { DesktopShell, FileFilter, Undo } from '../../platform/shell';
import { plainFileName } from '../../shared/attachment-kinds';
import { isLogLevel, logFailure } from '../../shared/log-record';
import { isProductionChannel } from '../../shared/release-channel';
import { undoAll } from '../../shared/undo';
import type {
  ChatExportRequest,
  ChatExportResult,
  OpenPathResult,
  SaveDialogRequest,
} from '../bridge/contract/system';
import type { ChannelRegistry } from '../ipc';
import type { MainObservability } from '../observability';
import { type FileAccessGuard, isInsideFolder, normalizeAbsolutePath } from './access-guard';
import { collectMessages, formatAsHtml, formatAsJson, type TelegramInvoke } from './chat-export';
import { markDownloadedFile } from './download-marker';
import { beginsLikeProgram, isRiskyFileType } from './file-types';
import { localFileAddress } from './local-file';

const MAX_RENDERER_LOG_LINE = 65_536; // characters
const notAllowed = 'File is not allowed for renderer access';

export interface FileIpcOptions {
  registry: ChannelRegistry;
  shell: Pick<DesktopShell, 'app' | 'dialogs' | 'opener'>;
  guard: FileAccessGuard;
  observability: MainObservability;
  /** The way to Telegram; null while there is no client. */
  getTelegram: () => TelegramInvoke | null;
}

/** Serves the page's file dialogs, files, chat export, and its way to the log and the diagnostics. */
export function registerFileIpc({
  registry,
  shell,
  guard,
  observability,
  getTelegram,
}: FileIpcOptions): Undo {
  const files = new PageFiles(shell, guard);
  const undo = [
    registry.registerIpcHandler('dialog:openFile', (_event, filters) => files.chooseFile(filters)),
    registry.registerIpcHandler('dialog:saveFile', (_event, request) => files.chooseSaveTarget(request)),
    registry.registerIpcHandler('dialog:openDirectory', () => shell.dialogs.openDirectory()),
    registry.registerIpcHandler('fs:openPath', (_event, path) => files.open(path)),
    registry.registerIpcHandler('fs:readFile', (_event, path) => files.read(path)),
    registry.registerIpcHandler('files:allowDroppedFile', ({ sender }, path) =>
      sender.wasGivenFile(path) ? files.allowDroppedFile(path) : null,
    ),
    registry.registerIpcHandler('files:isAllowed', (_event, path) => guard.isPathAllowedForPage(path)),
    registry.registerIpcHandler('app:getDownloadsPath', () => files.downloadsFolder()),
    registry.registerIpcHandler('save-pasted-file', (_event, bytes, name) => files.savePasted(bytes, name)),
    registry.registerIpcHandler('get-image-path', (_event, path) => localFileAddress(path ?? '')),
    registry.registerIpcHandler('export:chatHistory', (_event, request) =>
      exportChatHistory(getTelegram(), shell, files.downloadsFolder(), request),
    ),
    registry.registerIpcHandler('observability:revealLogsFolder', () => {
      // Asked on each call, and before the service is touched; the throw rejects the call.
      if (isProductionChannel()) throw new Error('Log folder access is unavailable in production');
      return observability.revealLogsFolder();
    }),
    registry.registerIpcHandler('observability:copyDebugInfo', () => observability.copyDebugInfo()),
    registry.registerIpcHandler('observability:saveDiagnosticsZip', () => observability.saveDiagnosticsZip()),
    registry.registerIpcHandler('observability:getDebugInfo', () => observability.getDebugInfo()),
    registry.registerIpcHandler('observability:log', (_event, entry) => {
      // A missing entry leaves both fields undefined, which fails the check below and answers
      // false without a write.
      const { level, line } = entry ?? {};
      const isAcceptable =
        isLogLevel(level) && typeof line === 'string' && line.length <= MAX_RENDERER_LOG_LINE;
      return isAcceptable && observability.writeSerializedLog(level, line);
    }),
    registry.registerIpcHandler('observability:rendererHeartbeat', (_event, heartbeat) => {
      // Spreading turns a missing heartbeat into an empty object, so a call without details is
      // passed on too.
      observability.setRendererHeartbeat({ ...heartbeat });
      return true;
    }),
  ];
  // Each registration gave back its own undo; the caller gets a single one for all of them.
  return undoAll(undo);
}

/** What the page may do with files: everything goes through the guard, and what the user picks is allowed there. */
class PageFiles {
  constructor(
    private readonly shell: FileIpcOptions['shell'],
    private readonly guard: FileAccessGuard,
  ) {}

  async chooseFile(filters?: FileFilter[]): Promise<string | null> {
    const path = await this.shell.dialogs.openFile({ filters: listOrNone(filters) });
    // A canceled dialog gives null and grants nothing.
    if (path) this.guard.grantUserFile(path);
    return path;
  }

  async chooseSaveTarget(request: SaveDialogRequest = {}): Promise<string | null> {
    // The default in the signature covers undefined alone; `?? {}` covers a null sent by the page.
    const { filters, ...proposal } = request ?? {};
    const path = await this.shell.dialogs.saveFile({
      defaultPath: this.proposePath(proposal),
      filters: listOrNone(filters),
    });
    // A save target has a grant of its own kind, which the guard's `consumeSaveTarget` answers
    // for.
    if (path) this.guard.grantSaveTarget(path);
    return path;
  }

  /**
   * Failures come back as an `error` field, so the page need not catch them. The order matters:
   * permission first, then the mark, then the choice between showing and opening.
   */
  async open(spelled: string): Promise<OpenPathResult> {
    const path = normalizeAbsolutePath(spelled); // "run.exe/." would pass for a file without a type
    if (!path) return { error: 'Invalid file path' };
    const { opener } = this.shell;
    try {
      if (!(await this.guard.isPathAllowedForPage(path))) return { error: notAllowed };
      const { telegramFilesDir, pastedMediaDir } = this.guard;
      if ([telegramFilesDir, pastedMediaDir].some((folder) => isInsideFolder(path, folder))) {
        // The mark has to be on the file before the system opens it. A failure to set it ends in a
        // warning to the user and does not stop the opening.
        await markDownloadedFile(this.shell, path);
      }
      // The name is judged first, and the content is looked at only when the name raises no
      // concern. A `note.txt` that begins with `\x7fELF` is thus shown in its folder, not opened.
      if (isRiskyFileType(path) || (await beginsLikeProgram(path))) {
        await opener.revealFile(path);
        return { ok: true, revealed: true };
      }
      const error = await opener.openPath(path);
      return error ? { error } : { ok: true };
    } catch (error) {
      return { error: (error as Error | undefined)?.message || 'Failed to open file' };
    }
  }

  async read(path: string): Promise<Uint8Array> {
    // Unlike in `open`, a refusal rejects the call, since a result of bytes has no place for an
    // error.
    if (!(await this.guard.isPathAllowedForPage(path))) throw new Error(notAllowed);
    return readFile(path);
  }

  async allowDroppedFile(path: string): Promise<string | null> {
    // A relative path would be looked up from the working folder of this process, so it is refused
    // before `stat`.
    if (typeof path !== 'string' || !isAbsolute(path)) return null;
    const isFile = await stat(path).then(
      (entry) => entry.isFile(),
      () => false, // gone, or out of reach
    );
    if (!isFile) return null;
    this.guard.grantUserFile(path);
    return path;
  }

  /** Keeps pasted bytes as a file of its own, so that they can be sent like any other. */
  async savePasted(bytes: Uint8Array | ArrayBuffer, fileName: unknown): Promise<string | null> {
    try {
      // A random folder for each paste lets two files of the same name stand side by side without
      // one overwriting the other.
      const folder = join(this.guard.pastedMediaDir, randomUUID());
      await mkdir(folder, { recursive: true });
      const path = join(folder, baseName(fileName) || 'pasted-file');
      // `writeFile` takes views on a buffer but not a bare `ArrayBuffer`. A plain object makes it
      // fail, and the catch turns that into null.
      await writeFile(path, bytes instanceof ArrayBuffer ? new Uint8Array(bytes) : bytes);
      // Reached only after the write succeeded, so a failed paste leaves no grant.
      this.guard.allowFile(path);
      return path;
    } catch (error) {
      console.error('Error saving pasted file:', error);
      logFailure('files.paste_failed', error);
      return null;
    }
  }

  /**
   * An empty text stands for an unknown folder. Joined with a name it leaves the bare name, so a
   * save dialog still gets a proposal.
   */
  downloadsFolder(): string {
    try {
      return this.shell.app.getPath('downloads');
    } catch (error) {
      console.error('app:getDownloadsPath failed', error);
      return '';
    }
  }

  /**
   * `defaultPath` wins; without a usable name the folder alone is proposed; otherwise the name
   * goes into the wanted folder or, failing that, the downloads. `{ defaultFileName: '../../a.zip'
   * }` thus gives `a.zip` in the downloads folder.
   */
  private proposePath({ defaultPath, defaultFileName, defaultDirectory }: SaveDialogRequest) {
    const name = baseName(defaultFileName);
    if (defaultPath || !name) return defaultPath || defaultDirectory;
    return join(defaultDirectory || this.downloadsFolder(), name);
  }
}

function listOrNone(filters: FileFilter[] | undefined): FileFilter[] | undefined {
  return Array.isArray(filters) ? filters : undefined;
}

/** The last part of a name that may come from a sender of a file; nothing for one that names a folder. */
function baseName(name: unknown): string {
  // `basename` drops the folders before the rest is cleaned. The test for `.` and `..` comes last,
  // so that it sees the name in its final form.
  const last = typeof name === 'string' ? plainFileName(basename(name)) : '';
  return last === '.' || last === '..' ? '' : last;
}

/**
 * The user picks the place before any message is fetched, so canceling costs no requests. All
 * messages are gathered in memory before the file is written; if Telegram fails midway, the call
 * rejects and nothing is written.
 */
async function exportChatHistory(
  invoke: TelegramInvoke | null,
  { dialogs }: Pick<DesktopShell, 'dialogs'>,
  folder: string,
  request: ChatExportRequest,
): Promise<ChatExportResult> {
  if (!invoke) return { error: 'TDLib client not initialized' };
  // Any format other than `html` is written as JSON.
  const isHtml = request.format === 'html';
  const extension = isHtml ? 'html' : 'json';
  // For chat 5 the proposal is `chat-export-5.json`. The name goes through `baseName` because
  // `chat_id` comes from the page.
  const path = await dialogs.saveFile({
    defaultPath: join(folder, baseName(`chat-export-${request.chat_id}.${extension}`)),
    filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
  });
  if (!path) return { canceled: true };
  const messages = await collectMessages(invoke, request);
  await writeFile(path, isHtml ? formatAsHtml(messages) : formatAsJson(messages));
  return { success: true, path, messageCount: messages.length };
}
