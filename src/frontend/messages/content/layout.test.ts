/*
 * Fixes the pixel results of the album layout and of the media frame with tables of cases.
 */
import { expect, it } from 'vitest';
import { layoutAlbumRows } from './albumLayout';
import { fitMediaBox, PHOTO_FALLBACK_SIZE } from './mediaFrame';

// Each row reads as its indexes, then its height. For [1, 1, 1], two gaps of 2 leave 416 of 420
// pixels, and 416 / 3 rounds to 139.
it.each([
  [[], ''],
  [[1], '0@420'],
  [[1, 1, 1], '0,1,2@139'],
  [[1, 1, 1, 1], '0,1@209 2,3@209'],
  [[2.5, 2.5], '0@168 1@168'],
  [[0.5, 0.5, 0.5, 0.5], '0,1@418 2,3@418'],
  [[1.5, 0.75, 1, 1, 1.33], '0,1,2@128 3,4@179'],
])('lays an album of the ratios %j out as "%s"', (ratios, rows) => {
  const described = layoutAlbumRows(ratios).map(({ items, height }) => `${items}@${height}`);
  expect(described.join(' ')).toBe(rows);
});

// The cases cover a limit by width, a limit by height, a small picture that is not enlarged, a
// height that stays at least 1, and a size without area.
it.each([
  [4000, 3000, 420, 315],
  [1000, 4000, 100, 400],
  [200, 100, 200, 100],
  [10_000, 1, 420, 1],
  [0, 100, 320, 240],
])('frames a picture of %i × %i as %i × %i', (sourceWidth, sourceHeight, width, height) => {
  const source = { width: sourceWidth, height: sourceHeight };
  expect(fitMediaBox(source, PHOTO_FALLBACK_SIZE)).toMatchObject({ width, height });
});
