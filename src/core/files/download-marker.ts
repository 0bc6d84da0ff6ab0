import { execFile } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { promisify } from 'node:util';
import type { DesktopShell } from '../../platform/shell';
import { logFailure } from '../../shared/log-record';

const run = promisify(execFile);

/** Marks a file as downloaded, in the way that makes the system ask before it runs it. Linux knows no such mark. */
const markers: Partial<Record<NodeJS.Platform, (path: string) => Promise<unknown>>> = {
  darwin(path) {
    const seconds = Math.floor(Date.now() / 1000).toString(16);
    return run('/usr/bin/xattr', ['-w', 'com.apple.quarantine', `0081;${seconds};Zulvo;`, path]);
  },
  win32: (path) => writeFile(`${path}:Zone.Identifier`, '[ZoneTransfer]\r\nZoneId=3\r\n'),
};

/** Puts the mark on a file that came from Telegram. Never fails: the user is warned instead, and work goes on. */
export async function markDownloadedFile(
  shell: Pick<DesktopShell, 'app' | 'dialogs'>,
  path: string,
): Promise<void> {
  try {
    await markers[shell.app.platform]?.(path);
  } catch (error) {
    console.warn('download.safety_marker_failed', error);
    logFailure('download.safety_marker_failed', error);
    await warnOfMissingMarker(shell, path);
  }
}

async function warnOfMissingMarker({ dialogs }: Pick<DesktopShell, 'dialogs'>, path: string): Promise<void> {
  try {
    await dialogs.message({
      type: 'warning',
      title: 'Download protection unavailable',
      message: `Additional download protection could not be applied to “${basename(path)}”.`,
      detail:
        'The operation will continue, but your operating system may not apply its usual internet-download security checks. Only open this file if you trust its source.',
      buttons: ['Continue'],
      defaultId: 0,
    });
  } catch (error) {
    console.warn('download.safety_warning_failed', error);
    logFailure('download.safety_warning_failed', error);
  }
}
