// The map service: a made-up town, the same for the same tile.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createRandom } from '../world/random';

const TILE_PX = 256;
/**
 * Odd indexes run across and even ones down, so 14 gives seven streets each way.
 */
const STREETS = 14;

/** "/zoom/x/y.png" */
export const mapTilePath = /^\/(\d+)\/(\d+)\/(\d+)\.png$/;

function drawTile(seed: number): string {
  // The picture depends on the order of the draws: the streets take theirs first, then the circle
  // and the river. An extra draw in between would change every later shape.
  const random = createRandom(seed);
  const spot = () => random.between(0, TILE_PX);
  const streets = Array.from({ length: STREETS }, (_, index) => {
    // Each street stays in its own band, about 18 pixels wide: index 3 with fraction 0.5 gives 3.5
    // * 256 / 14 = 64.
    const at = Math.round(((index + random.fraction()) * TILE_PX) / STREETS);
    const line = index % 2 ? `M0 ${at}l${TILE_PX} -24` : `M${at} 0l24 ${TILE_PX}`;
    return `<path d="${line}" stroke="#fff" stroke-width="${random.between(2, 6)}"/>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE_PX}" height="${TILE_PX}">
    <rect width="100%" height="100%" fill="#e8e4da"/>
    <circle cx="${spot()}" cy="${spot()}" r="48" fill="#c3e0b2"/>
    <path d="M-20 ${spot()}Q128 ${spot()} 276 ${spot()}" fill="none" stroke="#a6cdea" stroke-width="26"/>
    ${streets.join('')}
  </svg>`;
}

export function serveMapTile(request: IncomingMessage, response: ServerResponse): void {
  const [, , x, y] = mapTilePath.exec(request.url ?? '') ?? [];
  response.writeHead(200, { 'content-type': 'image/svg+xml' });
  response.end(drawTile(Number(x) * 31 + Number(y)));
}
