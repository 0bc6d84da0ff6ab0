import { localFileUrl } from '../../foundation/avatars';

/** How the main process names its copies: a hash, directly in the cache's folder. */
const CACHED_PICTURE = /^(?:[a-z]:)?(?:[\\/][^\\/]+)*[\\/]avatar-cache[\\/][0-9a-f]{40}\.[a-z]+$/i;

/**
 * The address of a record's picture. The text is written by other members, so it must not be able to show any other
 * file of this machine: only a copy in the avatar cache passes. A web address, which the page's content policy
 * forbids to load, stands in the record until the main process has made that copy.
 */
export function workspacePictureUrl(source: string | null | undefined): string | null {
  if (!source) return null;
  return CACHED_PICTURE.test(source) && !source.split(/[\\/]/).includes('..') ? localFileUrl(source) : null;
}
