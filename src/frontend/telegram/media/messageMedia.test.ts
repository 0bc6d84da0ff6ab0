/*
 * Checks the pure helpers that read files, names, links and addresses out of messages, as exported
 * by the media index. Messages are built with just the fields a test needs, which also exercises
 * the fallbacks for absent data.
 */
import { expect, it } from 'vitest';
import { buildValues } from '../../../shared/build-values';
import { localFileUrl } from '../../foundation/avatars';
import {
  fileExtensionBadge,
  localFileUrlToPath,
  mapTileUrl,
  mediaDisplayName,
  mergeMessagesNewestFirst,
  messageLinkPreview,
  messageMediaFile,
  messageThumbnail,
} from '.';
import { file, message } from './testing';

/**
 * Each number is the height, the longer side, and also the file id, so an expected id tells which
 * size was picked.
 */
const photo = (...sides: number[]) =>
  message(1, {
    _: 'messagePhoto',
    photo: { sizes: sides.map((side) => ({ width: side / 2, height: side, photo: file(side) })) },
  });

it('shows the smallest sharp size of a photo as its thumbnail, and the largest as the photo', () => {
  // 320 just reaches the minimum. In the next case neither size does, so the larger one wins
  // although it comes first.
  expect(messageThumbnail(photo(90, 320, 800))).toEqual({ fileId: 320, isVideo: false });
  expect(messageThumbnail(photo(200, 90))?.fileId).toBe(200);
  expect(messageMediaFile(photo(90, 320, 800))?.fileId).toBe(800);
  expect(messageThumbnail(photo())).toBeUndefined();
});

it('gives no path for half a file', () => {
  const half = { id: 1, local: { path: '/temp/1', is_downloading_completed: false } };
  expect(messageMediaFile(message(1, { _: 'messageDocument', document: { document: half } }))).toEqual({
    fileId: 1,
  });
});

it('makes a badge only of a short, real extension', () => {
  const badge = (file_name: string) =>
    fileExtensionBadge(message(1, { _: 'messageDocument', document: { file_name } }));
  expect(['a.tar.gz', 'b.docx'].map(badge)).toEqual(['GZ', 'DOCX']);
  // These have, in turn, nothing before the dot, nothing after the last dot, no dot at all, and
  // six letters where four are allowed.
  expect(['.env', 'a.b.', 'notes', 'a.sketch'].filter(badge)).toEqual([]);
});

it('names a track by its tags, else by its file', () => {
  const name = (title: string) =>
    mediaDisplayName(
      message(1, { _: 'messageAudio', audio: { title, performer: 'Ann', file_name: 'a.mp3' } }),
    );
  expect([name('Dawn'), name('')]).toEqual(['Ann — Dawn', 'a.mp3']);
});

it("takes a link's address from the text before the preview's", () => {
  // The emoji takes two UTF-16 units and the space one, so the link starts at offset 3.
  const text = {
    text: '😀 a.example',
    entities: [{ offset: 3, length: 9, type: { _: 'textEntityTypeUrl' as const } }],
  };
  const link_preview = { display_url: 'b.example', title: 'A', site_name: '' };
  expect(messageLinkPreview(message(1, { _: 'messageText', text, link_preview }))).toEqual({
    url: 'a.example',
    title: 'A',
  });
  expect(messageLinkPreview(message(1, { _: 'messageText', link_preview }))?.url).toBe('b.example');
});

it('keeps messages of two chats apart when it merges them', () => {
  // The first two are the same message of chat 1; the third shares their id but belongs to chat 2.
  const [stale, fresh, other] = [
    message(1, {}),
    message(1, {}, { date: 9 }),
    message(1, {}, { chat_id: 2, date: 5 }),
  ];
  // The fresh copy replaces the stale one, and its date of 9 puts it before the 5.
  expect(mergeMessagesNewestFirst([other, stale], [fresh])).toEqual([fresh, other]);
});

it('reads paths out of local addresses only', () => {
  const addresses = [
    localFileUrl('/a b/100%.tgs'),
    'local-file:///C:/a%20b.tgs',
    'https://a.example/?path=/x',
    '::',
  ];
  // The percent sign survives the round trip, and the slash before a drive letter is dropped. Web
  // addresses and malformed ones give undefined.
  expect(addresses.map(localFileUrlToPath)).toEqual(['/a b/100%.tgs', 'C:/a b.tgs', undefined, undefined]);
});

it('finds the map tile of a place, also at the edge of the map', () => {
  const tile = (path: string) => buildValues.mapTileUrl.replace('{z}/{x}/{y}', path);
  expect(mapTileUrl(52.52, 13.405, 13)).toBe(tile('13/4401/2686'));
  // Zoom 13 has 8192 tiles a side, numbered 0 to 8191, so the far corner must be held to 8191 and
  // 0.
  expect(mapTileUrl(90, 180, 13)).toBe(tile('13/8191/0'));
});
