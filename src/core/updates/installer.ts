import { mkdtemp, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { DesktopShell } from '../../platform/shell';
import { markDownloadedFile } from '../files';
import type { UpdateArtifact } from './artifacts';
import { downloadOverHttps } from './download';

type InstallerShell = Pick<DesktopShell, 'app' | 'dialogs' | 'opener' | 'updater'>;

/** How Windows starts an installer; every other kind of file is opened by its default application. */
const windowsCommands: Readonly<Record<string, (path: string) => [command: string, args: string[]]>> = {
  '.exe': (path) => [path, []],
  '.msi': (path) => ['msiexec.exe', ['/i', path]], // no program by itself
};

/**
 * Downloads an installer into a new folder that only this user can write to, and marks it as downloaded, so that
 * the system applies its own checks; it is never made executable here. Returns its path.
 */
export async function downloadInstaller(shell: InstallerShell, { url }: UpdateArtifact): Promise<string> {
  const folder = await mkdtemp(join(shell.app.getPath('temp'), 'zulvo-update-'));
  return removingOnFailure(folder, async () => {
    const path = join(folder, basename(new URL(url).pathname));
    await downloadOverHttps(url, path);
    await markDownloadedFile(shell, path);
    return path;
  });
}

/** Hands a downloaded installer to the system; returns whether it was started as a program of its own. */
export async function openInstaller(
  { app, opener, updater }: InstallerShell,
  path: string,
): Promise<'started' | 'opened'> {
  return removingOnFailure(dirname(path), async () => {
    const commandOf = app.platform === 'win32' ? windowsCommands[extname(path).toLowerCase()] : undefined;
    if (!commandOf) {
      const failure = await opener.openPath(path);
      if (failure) throw new Error(failure);
      return 'opened';
    }
    // What cannot be checked is not started either.
    if ((await updater.isSignedByPublisher(path)) !== true) {
      throw new Error('The downloaded installer carries no valid signature of its publisher.');
    }
    await updater.startDetached(...commandOf(path));
    return 'started';
  });
}

async function removingOnFailure<T>(folder: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}
