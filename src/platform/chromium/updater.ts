import { spawn } from 'node:child_process';
import type { ShellUpdater } from '../shell';

/** This host has no updater and no signature check of its own; new versions come as installers. */
export function createUpdater(): ShellUpdater {
  return {
    checkFeed: () => 'unsupported',
    quitAndInstall() {},
    on: () => () => {},
    isSignedByPublisher: async () => 'unsupported',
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
}
