import { localFileUrl } from '../../foundation/avatars';

/** The files that the main process caches: named by a hash, directly in the cache folder. */
const CACHED_PICTURE = /^(?:[a-z]:)?(?:[\\/][^\\/]+)*[\\/]avatar-cache[\\/][0-9a-f]{40}\.[a-z]+$/i;

/**
 * The URL of a record's picture. Other members write this text, so it must not be able to show any other file
 * of this machine: only files in the avatar cache are accepted. A web URL, which the page's content policy
 * blocks, stays in the record until the main process has cached the picture.
 */
export function workspacePictureUrl(source: string | null | undefined): string | null {
  if (!source) return null;
  return CACHED_PICTURE.test(source) && !source.split(/[\\/]/).includes('..') ? localFileUrl(source) : null;
}
