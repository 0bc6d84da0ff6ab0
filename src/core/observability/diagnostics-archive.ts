/*
 * Builds a zip of scrubbed metadata and log records for the user to save. The export asks for a
 * destination, has the content collected, builds the archive in a temporary workspace, copies the
 * zip out and removes the workspace. The metadata is written first and the log files share what
 * remains of the byte budget, in the order given. Compression is passed in as a function; the
 * export uses the system's own tool, run as a child process inside the folder to be zipped.
 */
import { spawn } from 'node:child_process';
import { createReadStream } from 'node:fs';
import { mkdir, mkdtemp, open, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { copyFileAtomic } from '../../platform/files';
import type { DesktopShell } from '../../platform/shell';
import { extractLogRecord } from '../../shared/log-record';
import { redactValue } from '../../shared/redaction';

/**
 * 10 MiB, shared by the metadata and all log records.
 */
const BYTE_BUDGET = 10_485_760;

/**
 * Must have written `destinationZip` when its promise resolves, because the path is handed on
 * right after.
 */
type Zip = (folders: { sourceDir: string; destinationZip: string }) => Promise<void>;

export interface ArchiveContent {
  metadata: unknown;
  /** The log files, newest first. */
  files: Array<{ path: string }>;
}

/**
 * The caller owns the workspace and has to call `cleanup`; this deletes the zip too, so it must be
 * copied away first.
 */
export interface DiagnosticsArchive {
  workspace: string;
  zipPath: string;
  cleanup(): Promise<void>;
}

/** Asks for a destination, then builds the archive and copies it there; null when the user cancelled. */
export async function exportDiagnosticsZip(
  shell: DesktopShell,
  collect: () => ArchiveContent,
): Promise<string | null> {
  const destination = await shell.dialogs.saveFile({
    title: 'Save Diagnostics Zip',
    defaultPath: join(shell.app.getPath('downloads'), 'zulvo-diagnostics.zip'),
    filters: [{ name: 'Zip Archive', extensions: ['zip'] }],
  });
  if (!destination) return null;
  const zip: Zip = (folders) => zipDirectoryWithSystemTool(folders, shell.app.platform);
  // Stays outside the `try`: a build that fails removes its own workspace, and there would be no
  // archive to clean up.
  const archive = await buildDiagnosticsArchive({ ...collect(), zip });
  try {
    await copyFileAtomic(archive.zipPath, destination);
  } finally {
    await archive.cleanup();
  }
  return destination;
}

/** Puts scrubbed metadata and scrubbed log records into one zip file, within a budget of bytes before compression. */
export async function buildDiagnosticsArchive({
  metadata,
  files,
  zip,
  temporaryRoot = tmpdir(),
  byteBudget = BYTE_BUDGET,
}: ArchiveContent & { zip: Zip; temporaryRoot?: string; byteBudget?: number }): Promise<DiagnosticsArchive> {
  const workspace = await mkdtemp(join(temporaryRoot, 'zulvo-diagnostics-'));
  const cleanup = () => rm(workspace, { recursive: true, force: true });
  try {
    // The zip is written beside this folder, not into it, so that it cannot end up containing
    // itself.
    const contents = join(workspace, 'contents');
    await mkdir(contents);
    const description = Buffer.from(JSON.stringify(redactValue(metadata), null, 2));
    // The metadata goes in whole or the build fails; only log records are left out for lack of
    // space.
    if (description.length > byteBudget) throw new Error('Diagnostics metadata exceeds size limit');
    await writeFile(join(contents, 'metadata.json'), description);
    let budget = byteBudget - description.length;
    // The newest files come first and so get the space first. With a budget of 100 bytes and
    // metadata of 30, the first log may use 70; if it takes 50, the next has 20.
    for (const [index, { path }] of files.entries()) {
      if (budget <= 0) break;
      budget -= await copyRecords(path, join(contents, `log-${index + 1}.log`), budget);
    }
    const zipPath = join(workspace, 'diagnostics.zip');
    await zip({ sourceDir: contents, destinationZip: zipPath });
    return { workspace, zipPath, cleanup };
  } catch (error) {
    // The caller never receives `cleanup` when the build fails, so the workspace has to be removed
    // here.
    await cleanup();
    throw error;
  }
}

/**
 * Copies the valid records of a log file that fit the budget, one line in memory at a time; returns the bytes
 * written.
 */
async function copyRecords(source: string, target: string, budget: number): Promise<number> {
  const lines = createInterface({
    input: createReadStream(source, 'utf8'),
    crlfDelay: Number.POSITIVE_INFINITY,
  });
  let written = 0;
  let output: Awaited<ReturnType<typeof open>> | null = null;
  try {
    for await (const line of lines) {
      const record = extractLogRecord(line);
      if (!record) continue;
      const bytes = Buffer.from(`${record}\n`);
      // Skips only this record, since a shorter one may still fit: with a budget of 100 and 80
      // bytes written, a record of 30 is left out and a later one of 15 is copied.
      if (bytes.length > budget - written) continue;
      // Opened at the first record that fits, so a log without any leaves no empty file in the
      // archive.
      output ??= await open(target, 'w');
      await output.write(bytes);
      written += bytes.length;
    }
  } finally {
    await output?.close();
  }
  return written;
}

/** Zips the content of a folder with the system's own tool. */
async function zipDirectoryWithSystemTool(
  { sourceDir, destinationZip }: { sourceDir: string; destinationZip: string },
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  if (platform === 'win32') {
    // The path travels in the environment: no character of it can become part of the command.
    const command = 'Compress-Archive -Path * -DestinationPath $env:ZULVO_ZIP_DESTINATION -Force';
    const code = await run('powershell.exe', ['-NoProfile', '-Command', command], sourceDir, {
      ZULVO_ZIP_DESTINATION: destinationZip,
    });
    if (code !== 0) throw new Error(`Compress-Archive failed with code ${code}`);
  } else if (platform === 'darwin') {
    // The tool runs inside the source folder and gets `.`, so the entries carry no path of the
    // temporary workspace.
    const code = await run('/usr/bin/zip', ['-q', '-r', destinationZip, '.'], sourceDir);
    if (code !== 0) throw new Error(`zip failed with code ${code}`);
  } else {
    throw new Error('Diagnostics zip is only implemented for Windows and macOS');
  }
}

/**
 * Resolves with the exit code, or with null when a signal ended the process; callers compare with
 * 0, so null counts as a failure too. Rejects when the command cannot be started.
 */
function run(
  command: string,
  args: string[],
  cwd: string,
  env: NodeJS.ProcessEnv = {},
): Promise<number | null> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, {
      cwd,
      env: { ...process.env, ...env },
      stdio: 'ignore',
      windowsHide: true,
    });
    child.once('error', reject);
    child.once('exit', resolve);
  });
}
