/*
 * Follows files in both directions: chosen files are measured and sent, and chat photos are
 * downloaded, served to the page, exported and replaced. Each test opens its own page over one
 * shared world and closes it afterwards. The page's guard decides which local paths may be used,
 * so tests first try a path without permission, then grant it and repeat the call. Results are
 * read from answers and from the events that the page has received so far.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { handleLocalFileRequest, localFileAddress } from '../../src/core/files';
import type { TelegramWorkflowResult } from '../../src/shared/telegram-commands';
import { type FileSnapshot, isWithinPhotoLimits, type MediaMeasures } from '../../src/shared/telegram-files';
import type { TestPage } from '../../src/telegram/gate/testing';
import { generateWorld } from '../world';
import { fileBytes } from './media/looks';
import { durations } from './media/recordings';
import type { Td } from './td';
import { openPage } from './testing-page';

// Tests files through the program's own channels and the sandbox's Telegram: to the page, and from it.

const world = generateWorld({ workspaceSizes: [40], chats: 60 });
/**
 * The user's own supergroup, where they may send files and change the photo. The tests need the
 * world to contain one.
 */
const ownGroup = world.chats.find(
  ({ creatorId, kind }) => creatorId === world.userId && kind === 'supergroup',
)!;

let page: TestPage;
let close: () => Promise<void>;
beforeEach(async () => {
  ({ page, close } = await openPage(world));
});
afterEach(() => close());

/**
 * Everything received since the page opened, in order of arrival, so a test can examine the whole
 * course of a download.
 */
const snapshots = () =>
  (page.page.received('media:snapshot') as Array<{ snapshot: FileSnapshot }>).map(({ snapshot }) => snapshot);

/**
 * Looks again about every millisecond and has no time limit of its own, so a condition that never
 * comes true ends only with the test's timeout. Only undefined means "not yet"; null or false
 * would count as found.
 */
async function until<T>(find: () => T | undefined): Promise<T> {
  for (;;) {
    const found = find();
    if (found !== undefined) return found;
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
}

/**
 * Undefined for a chat without a photo.
 */
async function photoOf(chat_id: number): Promise<Td.file | undefined> {
  return ((await page.invoke('getChat', { chat_id })) as Td.chat).photo?.big;
}

it('chosen by the user is measured before it is sent', async () => {
  // The file exists and is a valid video, but that isn't enough: measuring is refused until the
  // guard allows this very path.
  const film = page.writeFile('chosen/film.mp4', await fileBytes('video', 1));
  await expect(page.ask('media:measure', { path: film, kind: 'video' })).rejects.toThrow(
    'LOCAL_FILE_NOT_ALLOWED',
  );
  page.guard.allowFile(film);
  expect(await page.ask('media:measure', { path: film, kind: 'video' })).toMatchObject({
    width: 640,
    height: 360,
    duration: durations.video,
  });

  // At 2,100 by 100 the picture is 21 times as wide as it is high, a shape that Telegram refuses
  // as a photo but takes as a document.
  const strip = sharp({ create: { width: 2_100, height: 100, channels: 3, background: 'red' } });
  const picture = page.writeFile('chosen/strip.png', await strip.png().toBuffer());
  page.guard.allowFile(picture);
  const measures = await page.ask<MediaMeasures>('media:measure', { path: picture, kind: 'photo' });
  expect(measures).toMatchObject({ width: 2_100, height: 100 });
  const send = async (input_message_content: object) => {
    const { id } = (await page.invoke('sendMessage', {
      chat_id: Number(ownGroup.id),
      input_message_content,
    })) as Td.message;
    return id;
  };
  const file = { _: 'inputFileLocal', path: picture };
  // The photo must go first: the test waits only for a success, which the document brings, and
  // then expects the photo's failure to have arrived already.
  await send({ _: 'inputMessagePhoto', photo: file });
  await send({ _: 'inputMessageDocument', document: file });
  const updates = () => page.page.received('tdlib-update') as Td.Update[];
  await until(() => updates().find(({ _ }) => _ === 'updateMessageSendSucceeded'));
  expect(updates().find(({ _ }) => _ === 'updateMessageSendFailed')).toMatchObject({
    error: { message: 'PHOTO_INVALID_DIMENSIONS' },
  });
  // The program's own check must agree with Telegram's refusal, so that it can tell before
  // sending.
  expect(isWithinPhotoLimits(measures)).toBe(false);
});

describe('the photo of a chat', () => {
  it('is downloaded, shows in the page, and is saved once where the user has chosen to', async () => {
    const { chat_ids } = (await page.invoke('getChats', { limit: 20 })) as Td.chats;
    // Not every chat needs a photo; the first one found will do.
    const photos = await Promise.all(chat_ids.map(photoOf));
    const { id: fileId, size } = photos.find((photo) => photo !== undefined)!;
    await page.ask('media:watch', { subscriptionId: 'photo', fileId, intent: 'photo' });
    // A snapshot's path can be null, which has to become undefined here or the wait would end
    // without a path.
    const path = await until(() => snapshots().find(({ complete }) => complete)?.localPath ?? undefined);
    const progress = snapshots().map((snapshot) => snapshot.progress);
    // Progress may stand still but never go back. Sorting works in place, so without the copy the
    // list would be compared with itself and always pass.
    expect(progress).toEqual([...progress].sort((one, other) => one - other));
    expect(progress.at(-1)).toBe(100);

    // Without a range in the headers the whole file is served, with status 200 and the size that
    // Telegram gave.
    const { status, headers, body } = await handleLocalFileRequest(page.guard, {
      url: localFileAddress(path),
      headers: {},
    });
    expect([status, headers['Content-Length']]).toEqual([200, String(size)]);
    // The body isn't read here, so a stream has to be destroyed to let go of the file.
    if (body && typeof body !== 'string') body.destroy();

    const destination = join(page.shell.root, 'photo.jpg');
    page.guard.grantSaveTarget(destination); // as the save dialog does
    expect(await page.ask('media:export', { fileId, destination })).toBe(destination);
    expect(readFileSync(destination)).toEqual(readFileSync(path));
    // The grant was used up by the first export, so the same destination is refused the second
    // time.
    await expect(page.ask('media:export', { fileId, destination })).rejects.toThrow(
      'DESTINATION_NOT_GRANTED',
    );
  });

  it('is made from a picture that the user picks, as is their own', async () => {
    const image = sharp({ create: { width: 300, height: 300, channels: 3, background: 'teal' } });
    const bytes = await image.png().toBuffer();
    const path = page.writeFile('pictures/group.png', bytes);
    const chat_id = Number(ownGroup.id);
    const photo = { _: 'inputChatPhotoStatic', photo: { _: 'inputFileLocal', path } };
    // A refused invoke resolves with an error object, whereas a refused ask rejects.
    expect(await page.invoke('setChatPhoto', { chat_id, photo })).toMatchObject({
      code: 'LOCAL_FILE_NOT_ALLOWED',
    });

    // Read before the change, because only a different id proves that the group has a new photo.
    const before = await photoOf(chat_id);
    page.guard.grantUserFile(path);
    expect(await page.invoke('setChatPhoto', { chat_id, photo })).toEqual({ _: 'ok' });
    expect((await photoOf(chat_id))?.id).not.toBe(before?.id);

    // The user's own photo goes in as bytes instead of a path, so no grant is needed; the steps
    // must complete in this order.
    const { completed, error, user } = await page.ask<TelegramWorkflowResult>('telegram:workflow', {
      requestId: 'own photo',
      input: { kind: 'profilePhoto', bytes: new Uint8Array(bytes), fileName: 'me.png' },
    });
    expect([completed, error]).toEqual([['persistPhoto', 'setProfilePhoto', 'getMe'], null]);
    // By now the program has deleted the file that it sent.
    const file_id = user?.profile_photo?.small.id;
    const { local } = (await page.invoke('downloadFile', {
      file_id,
      priority: 1,
      synchronous: true,
    })) as Td.file;
    // A PNG went in and a JPEG comes back, so this is Telegram's converted copy and not the file
    // that was sent.
    expect(await sharp(local.path).metadata()).toMatchObject({ format: 'jpeg' });
  });
});
