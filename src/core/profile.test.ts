/*
 * Tests how a channel and the packaged flag choose the profile folder, and how that folder is made
 * and given to the shell. The folders are really created, under a temporary directory that stands
 * for the application data and is removed after each test. The shell is a small fake that holds
 * its paths in a table.
 */
import { existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { applyProfileDirectory, assertSafeProfileMapping, resolveProfileLocation } from './profile';

let appDataPath: string;

beforeEach(() => {
  appDataPath = mkdtempSync(join(tmpdir(), 'zulvo-profile-'));
});
afterEach(() => rmSync(appDataPath, { recursive: true }));

function createShell({ isPackaged = false, keepsSessionData = false } = {}) {
  // Both data paths start elsewhere, so a match later proves that `setPath` was called and took
  // effect.
  const paths: Record<string, string> = { appData: appDataPath, userData: '/other', sessionData: '/other' };
  return {
    isPackaged,
    getPath: (name: string) => paths[name]!,
    setPath(name: string, path: string) {
      if (!(keepsSessionData && name === 'sessionData')) paths[name] = path;
    },
  };
}

// Unpackaged runs get folders of their own: `stable` is read as the `prod` channel and leads to
// `dev-prod`, while `beta` leads to `dev`.
it.each([
  [true, 'prod', 'prod', 'Zulvo'],
  [true, 'beta', 'beta', 'Zulvo Beta'],
  [false, 'stable', 'dev-prod', 'Zulvo Dev Prod'],
  [false, 'beta', 'dev', 'Zulvo Dev'],
])('packaged %s on channel %s: namespace %s in "%s"', (isPackaged, channel, namespace, directoryName) => {
  const shell = createShell({ isPackaged });
  const userDataPath = join(appDataPath, directoryName);
  expect(applyProfileDirectory(shell, channel)).toEqual({ namespace, directoryName, userDataPath });
  expect(existsSync(userDataPath)).toBe(true);
  // Windows does not keep these permission bits, so the owner-only mode is checked elsewhere only.
  if (process.platform !== 'win32') expect(statSync(userDataPath).mode & 0o777).toBe(0o700);
  expect([shell.getPath('userData'), shell.getPath('sessionData')]).toEqual([userDataPath, userDataPath]);
});

it('has named the folder when that cannot be made', () => {
  const shell = createShell();
  // A plain file under the folder's name makes `mkdirSync` fail even with `recursive`.
  writeFileSync(join(appDataPath, 'Zulvo Dev'), '');
  expect(() => applyProfileDirectory(shell, 'beta')).toThrow('EEXIST');
  expect(shell.getPath('userData')).toBe(join(appDataPath, 'Zulvo Dev'));
});

it('fails when the shell keeps another session folder', () => {
  expect(() => applyProfileDirectory(createShell({ keepsSessionData: true }), 'beta')).toThrow(
    'The shell rejected the profile path of dev',
  );
});

it('refuses production data for any other namespace', () => {
  const production = resolveProfileLocation({ appDataPath, isPackaged: true, environmentChannel: 'prod' });
  expect(() => assertSafeProfileMapping(production)).not.toThrow();
  expect(() => assertSafeProfileMapping({ ...production, namespace: 'dev' })).toThrow(
    'Unsafe app profile mapping: dev resolved to production data',
  );
});
