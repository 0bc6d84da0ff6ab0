import { spawn } from 'node:child_process';
import type { ShellUpdater } from '../shell';
import { run } from './run';

/** Succeeds when both files are validly signed by the same publisher. */
const signatureScript = `
$ErrorActionPreference = 'Stop'
$signatures = $env:ZULVO_FILE, $env:ZULVO_PROGRAM | ForEach-Object { Get-AuthenticodeSignature -LiteralPath $_ }
if ($signatures | Where-Object { $_.Status -ne 'Valid' }) { exit 1 }
if ($signatures[0].SignerCertificate.Subject -cne $signatures[1].SignerCertificate.Subject) { exit 1 }`;

function refuse(): never {
  throw new Error('This system has no updater of its own');
}

/** Node.js has no updater of the system behind it; only downloaded installers can be checked and started. */
export const updater: ShellUpdater = {
  isSupported: () => false,
  checkFeed: refuse,
  quitAndInstall: refuse,
  on: () => () => {},
  async isSignedByPublisher(path) {
    if (process.platform !== 'win32') return 'unsupported';
    const { code } = await run('powershell.exe', ['-NoProfile', '-Command', signatureScript], {
      env: { ...process.env, ZULVO_FILE: path, ZULVO_PROGRAM: process.execPath },
    });
    return code === 0;
  },
  startDetached: (command, args) =>
    new Promise((resolve, reject) => {
      const child = spawn(command, args, { detached: true, stdio: 'ignore' });
      child.once('error', reject);
      child.once('spawn', () => {
        child.unref();
        resolve();
      });
    }),
};
