import { clamp } from '../../../shared/clamp';
import type { AlbumContent } from '../bubble';
import { hasArea, largestPhotoSize, MEDIA_BOX_MAX_WIDTH } from './mediaFrame';

interface AlbumRow {
  /** Indexes in the album, ascending. */
  items: number[];
  /** In pixels, at the album's full width. */
  height: number;
}

export const ALBUM_WIDTH = MEDIA_BOX_MAX_WIDTH; // px
const ALBUM_GAP = 2; // px
const ALBUM_TARGET_ROW_HEIGHT = ALBUM_WIDTH / 2;
const ALBUM_MAX_ROW_ITEMS = 3;
const ALBUM_MIN_RATIO = 0.5;
const ALBUM_MAX_RATIO = 2.5;
const ALBUM_SINGLE_ITEM_ROW_PENALTY = 0.3;
const TIE_TOLERANCE = 1e-9;

export function albumItemAspectRatio(content: AlbumContent): number {
  const size = content._ === 'messagePhoto' ? largestPhotoSize(content.photo.sizes) : content.video;
  const ratio = hasArea(size) ? size.width / size.height : 1;
  return clamp(ratio, ALBUM_MIN_RATIO, ALBUM_MAX_RATIO);
}

/** The shared height at which items with these aspect ratios fill the album's width. */
function albumRowHeight(ratios: readonly number[]): number {
  return (ALBUM_WIDTH - ALBUM_GAP * (ratios.length - 1)) / ratios.reduce((sum, ratio) => sum + ratio, 0);
}

/** Splits the items into the rows whose heights are closest to the target height. */
export function layoutAlbumRows(ratios: readonly number[]): AlbumRow[] {
  // The best layout of the first n items, by n.
  const best = [{ cost: 0, rows: [] as AlbumRow[] }];
  for (let end = 1; end <= ratios.length; end += 1) {
    let winner = { cost: Number.POSITIVE_INFINITY, rows: [] as AlbumRow[] };
    for (const [index, before] of best.slice(-ALBUM_MAX_ROW_ITEMS).reverse().entries()) {
      const count = index + 1;
      const height = albumRowHeight(ratios.slice(end - count, end));
      const penalty = count === 1 && ratios.length > 1 ? ALBUM_SINGLE_ITEM_ROW_PENALTY : 0;
      const cost = before.cost + Math.log(height / ALBUM_TARGET_ROW_HEIGHT) ** 2 + penalty;
      // In a tie, prefer the fuller last row.
      if (cost > winner.cost + TIE_TOLERANCE) continue;
      const items = Array.from({ length: count }, (_, place) => end - count + place);
      winner = { cost, rows: [...before.rows, { items, height: Math.round(height) }] };
    }
    best.push(winner);
  }
  return best.at(-1)?.rows ?? [];
}
