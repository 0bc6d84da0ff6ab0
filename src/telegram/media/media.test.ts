/*
 * Drives downloads, the actions on files and their measuring, largely through the channels that
 * the page itself uses. Each test gets a new page with a Telegram whose answers are functions set
 * by method name, and a clock that the test moves forward. A test sets answers, watches or asks,
 * lets pending work finish, and then looks at the snapshots the page received or the requests
 * Telegram got. Replacing an answer midway affects the requests that follow, which is how
 * refusals, late news and recoveries are played out.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { handleLocalFileRequest, localFileAddress } from '../../core/files';
import { normalizeAutoDownloadSettings } from '../../shared/preferences';
import type { FileSnapshot } from '../../shared/telegram-files';
import { createTestPage, type TestPage } from '../gate/testing';
import type { Td } from '../mirror';
import { laterAnswer, telegramError } from '../runtime/testing';
import { TelegramFileManager } from '.';
import { measureMedia } from './measure';

let page: TestPage;
beforeEach(async () => {
  page = await createTestPage();
  // The manager turns to these presets when no settings are cached. At 1000 bytes for a photo, the
  // files of 100 bytes made below are downloaded unasked.
  page.telegram.answers.getAutoDownloadSettingsPresets = () => ({
    _: 'autoDownloadSettingsPresets',
    medium: normalizeAutoDownloadSettings({ max_photo_file_size: 1000, max_other_file_size: 1000 }),
  });
});
afterEach(() => page.dispose());

/** A file of 100 bytes; without a path it is not here yet. */
const madeFile = (id: number, path = '', fields: object = {}) => ({
  _: 'file',
  id,
  size: 100,
  expected_size: 100,
  local: {
    _: 'localFile',
    path,
    is_downloading_active: false,
    is_downloading_completed: path !== '',
    downloaded_size: path ? 100 : 0,
  },
  ...fields,
});

/**
 * Resolves once the watch is registered. The loading it starts runs on by itself, so tests wait
 * for settled() before they look at the outcome.
 */
const watch = (fileId: number, intent = 'photo', subscriptionId = 'a', contents = page.page) =>
  contents.invoke('media:watch', { subscriptionId, fileId, intent });

/**
 * In the order received, so at(-1) is the state the page shows last.
 */
const snapshots = (contents = page.page) =>
  (contents.received('media:snapshot') as Array<{ subscriptionId: string; snapshot: FileSnapshot }>).map(
    ({ subscriptionId, snapshot }) => ({ subscriptionId, ...snapshot }),
  );

/**
 * Lets pending promises run on without moving time, so no retry falls due: the shortest pause is
 * 1000 ms.
 */
const settled = () => page.clock.advance(0);

describe("a chat's photo", () => {
  it('is downloaded, shows in the page, and is saved once where the user has chosen to', async () => {
    const { ask, guard, telegram } = page;
    const path = page.writeFile('userData/tdlib-files/photos/1.jpg', 'the photo');
    telegram.answers.getFile = () => madeFile(7);
    // The watch downloads in the background and also gets the update; the export downloads
    // synchronously and gets just the answer.
    telegram.answers.downloadFile = ({ synchronous }) => {
      const file = madeFile(7, path);
      if (!synchronous) telegram.emit({ _: 'updateFile', file });
      return file;
    };

    await watch(7);
    await settled();
    expect(snapshots().at(-1)).toMatchObject({ localPath: path, complete: true, progress: 100, error: null });
    const shown = await handleLocalFileRequest(guard, { url: localFileAddress(path), headers: {} });
    expect(shown.status).toBe(200);
    // A body that is a stream is destroyed unread, so that it does not hold the file open.
    shown.body && typeof shown.body !== 'string' && shown.body.destroy();

    // The file exists already, so the export has to replace it as well. The first attempt fails
    // because no dialog has granted this path.
    const destination = page.writeFile('chosen/photo.jpg', 'an earlier file');
    await expect(ask('media:export', { fileId: 7, destination })).rejects.toThrow('DESTINATION_NOT_GRANTED');
    guard.grantSaveTarget(destination); // as the save dialog does
    expect(await ask('media:export', { fileId: 7, destination })).toBe(destination);
    expect(readFileSync(destination, 'utf8')).toBe('the photo');
    expect(await guard.isPathAllowedForPage(destination)).toBe(true);
    // The successful export has used up the grant, so the same path is refused again.
    await expect(ask('media:export', { fileId: 7, destination })).rejects.toThrow('DESTINATION_NOT_GRANTED');
  });

  it('goes to the clipboard as PNG, and wherever the user saves it', async () => {
    const { ask, shell, telegram } = page;
    const image = sharp({ create: { width: 2, height: 2, channels: 3, background: 'red' } });
    const path = page.writeFile('userData/tdlib-files/photos/2.jpg', await image.jpeg().toBuffer());
    telegram.answers.downloadFile = ({ file_id }) => madeFile(Number(file_id), path);
    await ask('media:copyImage', 7);
    // The source is a JPEG, so the format shows that the picture was encoded anew on its way to
    // the clipboard.
    expect(await sharp(Buffer.from(shell.clipboard.png!)).metadata()).toMatchObject({
      format: 'png',
      width: 2,
    });

    // No choice is prepared for the dialog, which counts as cancelled. The name it proposes is the
    // last part of the local path.
    expect(await ask('media:saveAs', 7)).toBeNull();
    expect(shell.dialogs.shown).toEqual([{ kind: 'saveFile', defaultPath: '2.jpg' }]);
    const destination = join(shell.root, 'copy.jpg');
    shell.dialogs.next({ path: destination });
    expect(await ask('media:saveAs', 7)).toBe(destination);
    expect(existsSync(destination)).toBe(true);

    // This file is complete but no picture, so the encoder fails. The next answer has no path and
    // fails earlier, in downloadedPath(), with a code that must not be covered by the encoder's
    // message.
    telegram.answers.downloadFile = () => madeFile(8, page.writeFile('userData/tdlib-files/no-image'));
    await expect(ask('media:copyImage', 8)).rejects.toThrow('Failed to load image');
    telegram.answers.downloadFile = () => madeFile(8);
    for (const channel of ['media:copyImage', 'media:saveAs'])
      await expect(ask(channel, 8)).rejects.toThrow('DOWNLOAD_INCOMPLETE');
  });

  it('is not saved for another account than the one that asked', async () => {
    const { account, ask, shell, telegram } = page;
    const download = laterAnswer();
    telegram.answers.downloadFile = () => download.promise;
    const saving = ask('media:saveAs', 7);
    await settled();
    // The account is left and active again before the download answers. A check for an active
    // account would pass by then; only the change of session can stop the request.
    account.accountLifecycle.markIdentityPending();
    page.activate();
    download.give(madeFile(7, page.writeFile('userData/tdlib-files/a')));
    await expect(saving).rejects.toThrow('ACCOUNT_CHANGED');
    // The request ends at the download, before the user is asked for a place.
    expect(shell.dialogs.shown).toEqual([]);
  });
});

describe('watching files', () => {
  it('loads them once the settings that allow it can be read', async () => {
    const { clock, telegram } = page;
    const { getAutoDownloadSettingsPresets } = telegram.answers;
    // With no cached settings and no presets, allowed() returns null. The manager then neither
    // downloads nor gives up, but plans a retry.
    telegram.answers.getAutoDownloadSettingsPresets = () => {
      throw telegramError(500, 'Internal');
    };
    telegram.answers.getFile = () => madeFile(7);
    await watch(7);
    await settled();
    expect(telegram.sent('downloadFile')).toEqual([]);
    telegram.answers.getAutoDownloadSettingsPresets = getAutoDownloadSettingsPresets!;
    // The failed presets were not kept, so the retry after the first pause asks for them again,
    // and 100 bytes are within the 1000.
    await clock.advance(1_000);
    expect(telegram.sent('downloadFile')).toHaveLength(1);
  });

  it.each(['getFile', 'downloadFile'])(
    'keeps a file complete when that news overtakes the answer to %s',
    async (method) => {
      const { telegram } = page;
      const path = page.writeFile('userData/tdlib-files/photos/1.jpg', 'the photo');
      const answer = laterAnswer();
      // Needed when downloadFile is the late one, to bring the watch as far as the download. In
      // the other case the next line replaces it.
      telegram.answers.getFile = () => madeFile(7);
      telegram.answers[method] = () => answer.promise;
      await watch(7);
      await settled();
      // Arrives while the answer is pending, so its snapshot has a higher revision than the one
      // noted when the request was sent.
      telegram.emit({ _: 'updateFile', file: madeFile(7, path) });
      // In the getFile case the late answer still says the file is absent, and a download follows.
      // It never ends, so no later answer can restore the path and hide a loss.
      telegram.answers.downloadFile = () => laterAnswer().promise;
      // Tells of a file that is not here. It must be dropped, since the known snapshot is complete
      // and newer than the request.
      answer.give(madeFile(7));
      await settled();
      expect(snapshots().at(-1)).toMatchObject({ localPath: path, complete: true });
    },
  );

  it.each(['getFile', 'downloadFile'])(
    'asks again after a refused %s, while it is watched',
    async (method) => {
      const { telegram, clock } = page;
      const path = page.writeFile('userData/tdlib-files/photos/1.jpg', 'the photo');
      const answers = { getFile: () => madeFile(7), downloadFile: () => madeFile(7, path) };
      const refuse = () => Promise.reject(telegramError(400, 'FILE_REFERENCE_EXPIRED'));
      // The method under test is refused while the other answers as usual.
      Object.assign(telegram.answers, answers, { [method]: refuse });
      await watch(7);
      await watch(8, 'photo', 'b');
      await settled();
      expect(snapshots().at(-1)).toMatchObject({ complete: false, error: expect.any(String) });
      // Both files have a retry due at 1000 ms; the end of the watch must cancel that of file 8.
      await page.ask('media:unwatch', 'b');
      const told = snapshots().length;

      Object.assign(telegram.answers, answers);
      await clock.advance(1_000);
      expect(snapshots().at(-1)).toMatchObject({ fileId: 7, complete: true, error: null });
      // A retry begins by sending the known snapshot again, so one for file 8 would show up here
      // if its retry had survived.
      expect(
        snapshots()
          .slice(told)
          .map(({ fileId }) => fileId),
      ).not.toContain(8);
    },
  );

  it('takes up a download that has broken off', async () => {
    const { telegram, clock } = page;
    const absent = madeFile(7);
    telegram.answers.getFile = () => absent;
    // The answer of a download at its start: active, with nothing loaded yet.
    telegram.answers.downloadFile = () => ({
      ...absent,
      local: { ...absent.local, is_downloading_active: true },
    });
    await watch(7);
    await settled();
    // Neither active nor complete, right after a snapshot that was downloading: this change makes
    // update() plan a retry. The load itself had succeeded, so no failure is counted yet and the
    // first pause of 1000 ms applies.
    telegram.emit({ _: 'updateFile', file: absent });
    await settled();
    expect(snapshots().at(-1)).toMatchObject({ downloading: false });
    await clock.advance(1_000);
    expect(snapshots().at(-1)).toMatchObject({ downloading: true });
  });

  it('costs one request for all windows, and ends with the window', async () => {
    const { shell, telegram } = page;
    // Held back so that the second window asks while the first read is under way and joins it.
    const answer = laterAnswer();
    telegram.answers.getFile = () => answer.promise;
    const other = await shell.openPage();
    // A manual watch never downloads unasked, so the snapshots here come from the read and the
    // updates alone.
    await watch(7, 'manual');
    await watch(7, 'manual', 'a', other.contents);
    answer.give(
      madeFile(7, '', { local: { ...madeFile(7).local, is_downloading_active: true, downloaded_size: 33 } }),
    );
    await settled();
    expect(telegram.sent('getFile')).toHaveLength(1);
    const expected = { subscriptionId: 'a', fileId: 7, downloading: true, progress: 33, localPath: null };
    // Exactly one snapshot: the shared read publishes once, and 33 of 100 bytes make a progress of
    // 33.
    expect(snapshots()).toEqual([expect.objectContaining(expected)]);
    expect(snapshots(other.contents)).toEqual(snapshots());

    await watch(7, 'manual', 'b');
    // A watch that comes later gets the known snapshot without waiting for Telegram.
    expect(snapshots().at(-1)).toMatchObject({ subscriptionId: 'b', progress: 33 });
    other.close();
    await page.ask('media:unwatch', 'a');
    await settled();
    const before = snapshots().length;
    // Only subscription b is left in this window. The file 8 has no watch, so its update must
    // reach nobody.
    telegram.emit({ _: 'updateFile', file: madeFile(7, '/x') }, { _: 'updateFile', file: madeFile(8, '/y') });
    expect(snapshots().slice(before)).toEqual([
      expect.objectContaining({ subscriptionId: 'b', complete: true }),
    ]);
  });

  it('shows a failure, and counts on through a change of the account', async () => {
    const { account, telegram } = page;
    telegram.answers.getFile = () => madeFile(7);
    telegram.answers.downloadFile = () => {
      throw telegramError(400, 'FILE_REFERENCE_EXPIRED');
    };
    await watch(7);
    await settled();
    expect(snapshots().at(-1)).toMatchObject({ downloading: false, error: 'FILE_REFERENCE_EXPIRED' });
    // Kept for the comparison at the end: a reset clears the snapshots but not the counter.
    const { revision } = snapshots().at(-1)!;

    const late = laterAnswer();
    telegram.answers.downloadFile = () => late.promise;
    const download = page.ask('media:download', 7);
    await settled();
    account.accountLifecycle.markIdentityPending();
    // Counted after the account has gone. Neither the late answer nor the update may add a
    // snapshot from here on.
    const before = snapshots().length;
    late.give(madeFile(7, '/x'));
    await expect(download).rejects.toThrow('ACCOUNT_CHANGED');
    telegram.emit({ _: 'updateFile', file: madeFile(7, '/x') });
    expect(snapshots()).toHaveLength(before);
    await expect(watch(7)).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');

    page.activate();
    await watch(7, 'manual');
    await settled();
    // If the counter began anew, the page could take this snapshot for an older one than it
    // already has.
    expect(snapshots().at(-1)!.revision).toBeGreaterThan(revision);
  });

  // The string fails too, because Number.isSafeInteger converts nothing.
  it.each([0, -1, 1.5, '7'])('needs the id of a file: %s', async (fileId) => {
    await expect(watch(fileId as number)).rejects.toThrow('INVALID_FILE_ID');
  });

  it('forgets the oldest of 2000 files, but none that is watched', async () => {
    const { telegram } = page;
    // Reads never end, so every snapshot held comes from the updates below.
    telegram.answers.getFile = () => new Promise(() => {});
    await watch(1, 'manual');
    // The last update makes 2001 snapshots, one too many. File 1 is the oldest but watched, so it
    // moves to the end; file 2 is next and is dropped, and with 2000 left the search stops before
    // file 3.
    for (let id = 1; id <= 2_001; id++) telegram.emit({ _: 'updateFile', file: madeFile(id, `/${id}`) });
    // A new watch is sent the held snapshot at once, or nothing, which reveals what is still
    // known.
    for (const id of [1, 2, 3, 2_001]) await watch(id, 'manual', `again ${id}`);
    expect(
      snapshots().flatMap(({ subscriptionId }) => (subscriptionId === 'a' ? [] : subscriptionId)),
    ).toEqual(['again 1', 'again 3', 'again 2001']);
  });
});

describe('unasked downloads', () => {
  const MB = 1_000_000;
  const limits = { max_photo_file_size: 5 * MB, max_video_file_size: 10 * MB, max_other_file_size: 0 };

  // The limit is inclusive: 5 MB pass and one byte more does not. An animation counts as a video,
  // and 'auto' ignores the settings altogether. The intent 'constructor' finds nothing inherited
  // in a Map and falls back to the limit for other files, here 0. In the last row the size is 0,
  // so the expected 100 bytes are compared.
  it.each([
    ['manual', 1, null, false],
    ['photo', 1000, null, true],
    ['photo', 90 * MB, null, false],
    ['other', 1, null, false],
    ['photo', 5 * MB, limits, true],
    ['photo', 5 * MB + 1, limits, false],
    ['animation', 9 * MB, limits, true],
    ['video', 30 * MB, limits, false],
    ['other', 1, limits, false],
    ['constructor', 1, limits, false],
    ['photo', 1, { ...limits, is_auto_download_enabled: false }, false],
    ['auto', 90 * MB, { ...limits, is_auto_download_enabled: false }, true],
    ['video', 0, { ...limits, max_video_file_size: 0 }, false],
  ])('%s of %d bytes', async (intent, size, settings, downloads) => {
    page.dataStorage.setPreferences({ cachedAutoDownloadSettings: normalizeAutoDownloadSettings(settings) });
    page.telegram.answers.getFile = () => madeFile(7, '', { size });
    page.telegram.answers.downloadFile = () => madeFile(7);
    await watch(7, intent);
    await settled();
    // No time has passed, so the count holds no retries.
    expect(page.telegram.sent('downloadFile')).toHaveLength(downloads ? 1 : 0);
  });

  it('begin when the settings come to allow them', async () => {
    const { dataStorage, telegram } = page;
    dataStorage.setPreferences({ cachedAutoDownloadSettings: normalizeAutoDownloadSettings(limits) });
    telegram.answers.getFile = () => madeFile(7);
    telegram.answers.downloadFile = () => madeFile(7);
    await watch(7, 'other');
    await settled();
    expect(telegram.sent('downloadFile')).toEqual([]);
    // The change makes refreshPolicy() load each watch again, without a new one from the page. The
    // limit for other files goes from 0 to 1 MB, which covers the 100 bytes.
    dataStorage.setPreferences({
      cachedAutoDownloadSettings: normalizeAutoDownloadSettings({ max_other_file_size: MB }),
    });
    await settled();
    expect(telegram.sent('downloadFile')).toEqual([
      { _: 'downloadFile', file_id: 7, priority: 2, offset: 0, limit: 0, synchronous: false },
    ]);
  });
});

describe("a sticker's still picture", () => {
  // The thumbnail is complete with a path, so it is used without a download.
  const thumbnail = (format: string, file = madeFile(1, '/thumbnail')) => ({ format: { _: format }, file });
  it.each([
    ['its thumbnail', thumbnail('thumbnailFormatWebp'), 'stickerFormatTgs', '/thumbnail'],
    ['itself', thumbnail('thumbnailFormatWebm'), 'stickerFormatWebp', '/downloaded'],
    ['none', undefined, 'stickerFormatTgs', null],
  ])('is %s', async (_case, thumbnail, format, expected) => {
    // Each request answers with a complete file at '/downloaded', so that path in a result proves
    // that the sticker itself was fetched. This happens in the second row, where the thumbnail's
    // format is not one of the still ones.
    const files = new TelegramFileManager({
      clock: page.clock,
      send: (async () => madeFile(2, '/downloaded')) as never,
      account: page.account.accountStore,
      allowEmbeddedLocalFiles: () => {},
      dataStorage: page.dataStorage,
    });
    // The sticker's own file has no path yet, so it counts as absent until it is downloaded.
    const sticker = { _: 'sticker', format: { _: format }, thumbnail, sticker: madeFile(2) };
    expect(await files.previewSticker(sticker as unknown as Td.sticker)).toBe(expected);
  });
});

it('measures what is attached: its size, whether a picture moves, and nothing of an empty file', async () => {
  // Real files on disk, because measureMedia() asks the file system for the size and sharp for the
  // rest.
  const folder = mkdtempSync(join(tmpdir(), 'zulvo-measure-'));
  const still = (background: string) =>
    sharp({ create: { width: 30, height: 20, channels: 3, background } })
      .png()
      .toBuffer();
  const frames = [await still('red'), await still('blue')];
  // Two frames joined make a picture of two pages, and more than one page counts as animated. The
  // empty file and the broken one differ in a single point: the empty one has no bytes, so sharp
  // is never asked and the measures stay 0, while the broken one reaches sharp and fails.
  const contents: Record<string, Buffer> = {
    'still.png': frames[0]!,
    'moving.webp': await sharp(frames, { join: { animated: true } })
      .webp()
      .toBuffer(),
    'empty.png': Buffer.alloc(0),
    'broken.png': Buffer.from('no picture'),
  };
  for (const [name, bytes] of Object.entries(contents)) writeFileSync(join(folder, name), bytes);
  const measure = (name: string) => measureMedia(join(folder, name), 'photo');
  expect(await measure('still.png')).toMatchObject({ width: 30, height: 20, isAnimated: false });
  expect(await measure('moving.webp')).toMatchObject({ isAnimated: true });
  expect(await measure('empty.png')).toMatchObject({ size: 0, width: 0 });
  await expect(measure('broken.png')).rejects.toThrow();
  rmSync(folder, { recursive: true });
});
