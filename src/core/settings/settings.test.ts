/*
 * Checks both settings services through the page's channels, with real files in the test core's
 * folder. Calling `start` again on the same folder plays a restart: the new services know only
 * what the earlier ones wrote.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createTestCore, type TestCore } from '../testing';
import { DataStorageSettingsService, GeneralSettingsService, registerSettingsIpc } from '.';

let core: TestCore;
let dataStorage: DataStorageSettingsService;

function start() {
  const { root, session } = core.shell;
  const general = new GeneralSettingsService(root, session);
  // Kept outside the function so that a test can listen on the very instance the handlers change.
  dataStorage = new DataStorageSettingsService(root);
  return registerSettingsIpc({ registry: core.registry, general, dataStorage });
}

beforeEach(async () => {
  core = await createTestCore();
});
afterEach(() => core.dispose());

it('keeps general settings over a restart, and switches the spell checker before it answers', async () => {
  const path = join(core.shell.root, 'general-settings.json');
  // An unreadable file has to give the defaults, not an error.
  writeFileSync(path, 'not JSON');
  const stop = start();
  const defaults = {
    checkSpelling: false,
    correctSpelling: false,
    copyTextFormatting: true,
    sendLargePhotos: false,
    sendMode: 'enter',
  };
  expect(await core.page.invoke('settings:getGeneral')).toEqual(defaults);
  // The normalizer turns the unknown mode `ctrl` back into `enter` and drops `x`, so only
  // `checkSpelling` differs from the defaults.
  expect(
    await core.page.invoke('settings:setGeneral', { checkSpelling: true, sendMode: 'ctrl', x: 1 }),
  ).toEqual({
    ...defaults,
    checkSpelling: true,
  });
  expect(core.shell.session.spellChecker).toBe(true);
  expect(readFileSync(path, 'utf8')).toContain('\n  "checkSpelling": true,');

  // The channels must be free before the second `start` registers them again.
  stop();
  start();
  expect(await core.page.invoke('settings:setGeneral')).toEqual({ ...defaults, checkSpelling: true });
});

it('tells of a change of the storage settings before it answers', async () => {
  start();
  const heard: unknown[] = [];
  const stop = dataStorage.onDataStorageSettingsChanged(() =>
    heard.push(dataStorage.getPreferences().defaultDownloadFolder),
  );
  const set = (folder: string) =>
    core.page.invoke('settings:setDataStorage', { defaultDownloadFolder: folder });
  expect(await set(' /my files ')).toMatchObject({ defaultDownloadFolder: '/my files' });
  expect(await set('relative')).toMatchObject({ defaultDownloadFolder: null });
  stop();
  await set('/elsewhere');
  // Three changes but two entries, since the last came after `stop`. Each entry is the normalized
  // value: spaces trimmed, a relative path turned into null.
  expect(heard).toEqual(['/my files', null]);
});
