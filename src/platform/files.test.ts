/*
 * Runs the atomic writers and the settings file against real files, in a temporary folder made
 * before each test and removed after it. The writers are judged by content, permissions and what
 * remains on disk, the settings also by what a new instance on the same path reads. The retry test
 * moves its clock by hand, so no real minutes pass.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../shared/concurrency';
import { writeFileAtomic, writeFileAtomicSync } from './files';
import { JsonSettingsFile } from './settings-file';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zulvo-files-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

// The synchronous writer sits in an async function so that its throw becomes a rejection, which
// the shared `rejects` check needs.
test.each([
  ['writeFileAtomic', writeFileAtomic],
  [
    'writeFileAtomicSync',
    async (...args: Parameters<typeof writeFileAtomicSync>) => writeFileAtomicSync(...args),
  ],
])('%s replaces a file whole and leaves nothing beside it', async (_name, write) => {
  const path = join(folder, 'file');
  writeFileSync(path, 'a long earlier content');
  await write(path, 'new', { mode: 0o600 });
  expect(readFileSync(path, 'utf8')).toBe('new');
  expect(statSync(path).mode & 0o777).toBe(0o600);

  // A folder cannot be replaced by a file: the write fails, and the temporary file goes.
  await expect(write(folder, 'new')).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(['file']);
  // The temporary file takes the target's path plus a suffix, so for a target /tmp/x it would lie
  // in /tmp, beside the folder and not in it.
  expect(
    readdirSync(join(folder, '..')).filter((name) => name.startsWith(`${folder.split('/').pop()}.`)),
  ).toEqual([]);
});

const normalize = (stored: unknown) => ({
  size: 1,
  name: 'none',
  ...(typeof stored === 'object' && stored !== null ? stored : {}),
});

test('settings survive in their file, and a broken file gives the defaults', () => {
  const path = join(folder, 'profile', 'settings.json');
  const settings = new JsonSettingsFile(path, normalize);
  expect(settings.read()).toEqual({ size: 1, name: 'none' });
  expect(settings.update({ size: 2 })).toEqual({ size: 2, name: 'none' });
  expect(settings.update({ name: 'x' })).toEqual({ size: 2, name: 'x' });
  expect(new JsonSettingsFile(path, normalize).read()).toEqual({ size: 2, name: 'x' });

  writeFileSync(path, '{"size": 5');
  expect(new JsonSettingsFile(path, normalize).read()).toEqual({ size: 1, name: 'none' });
});

test('settings that cannot be written hold all the same, and are written once they can be', async () => {
  const clock = new ManualClock();
  const path = join(folder, 'file', 'settings.json');
  // A plain file stands where the settings need their folder, so the write fails until it is
  // removed.
  writeFileSync(join(folder, 'file'), '');
  const settings = new JsonSettingsFile(path, normalize, clock);
  expect(() => settings.update({ size: 2 })).toThrow();
  expect(settings.read().size).toBe(2);
  // The obstacle outlasts this first minute, so another attempt must still be due in the second.
  await clock.advance(60_000);
  rmSync(join(folder, 'file'));
  await clock.advance(60_000);
  expect(new JsonSettingsFile(path, normalize).read().size).toBe(2);
  expect(clock.pending).toBe(0);
});
