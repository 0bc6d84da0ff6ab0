import { buildValues } from '../../../shared/build-values';
import { clamp } from '../../../shared/clamp';
import { parseAddress } from '../../../shared/web-address';
import { fileUrlToPath } from '../../foundation/avatars';

/** The path in a `local-file` URL; undefined for any other URL. */
export function localFileUrlToPath(url: string): string | undefined {
  const address = parseAddress(url);
  if (address?.protocol !== 'local-file:') return undefined;
  // URLs write a Windows path as "/C:/…".
  return address.searchParams.get('path')?.replace(/^\/(?=[a-z]:)/i, '') || fileUrlToPath(address.pathname);
}

/** The URL of the Web Mercator tile that contains a location. */
export function mapTileUrl(latitude: number, longitude: number, zoom: number): string {
  const tilesAcross = 2 ** zoom;
  // The poles and the date line are on or beyond the map's edge.
  const tileAt = (fraction: number) => String(clamp(Math.floor(fraction * tilesAcross), 0, tilesAcross - 1));
  const northing = Math.asinh(Math.tan((latitude * Math.PI) / 180));
  return buildValues.mapTileUrl
    .replace('{z}', String(zoom))
    .replace('{x}', tileAt((longitude + 180) / 360))
    .replace('{y}', tileAt((1 - northing / Math.PI) / 2));
}
