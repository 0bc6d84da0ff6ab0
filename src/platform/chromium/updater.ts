import { spawn } from 'node:child_process';
import type { ShellUpdater } from '../shell';
import { run } from './run';

/** Succeeds when the file is validly signed by the publisher. */
const signatureScript = `
$ErrorActionPreference = 'Stop'
$signature = Get-AuthenticodeSignature -LiteralPath $env:ZULVO_FILE
if ($signature.Status -ne 'Valid') { exit 1 }
if ($signature.SignerCertificate.GetNameInfo('SimpleName', $false) -cne $env:ZULVO_PUBLISHER) { exit 1 }`;

function refuse(): never {
  throw new Error('This system has no updater of its own');
}

/**
 * Node.js has no updater of the system behind it; only downloaded installers can be checked and started. The publisher
 * is the build's: the running executable is Node.js itself, which somebody else has signed.
 */
export const createUpdater = (publisher: string): ShellUpdater => ({
  isSupported: () => false,
  checkFeed: refuse,
  quitAndInstall: refuse,
  on: () => () => {},
  async isSignedByPublisher(path) {
    if (process.platform !== 'win32' || !publisher) return 'unsupported';
    const { code } = await run('powershell.exe', ['-NoProfile', '-Command', signatureScript], {
      env: { ...process.env, ZULVO_FILE: path, ZULVO_PUBLISHER: publisher },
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
});
