/*
 * Turns a table of grantable permissions and two URL predicates into the rules that the shell
 * consults. A permission that the table lacks is refused, and so is a page whose URL the first
 * predicate does not accept. A real request then also has to meet the condition of its table
 * entry, while a silent check is answered from the URL, the name and the media type alone.
 */
import type { ShellPermissionRequest, ShellPermissionRules } from '../../platform/shell';

/** What the page may be granted, and on which condition. */
const allowedPermissions: Readonly<
  Record<string, (request: ShellPermissionRequest, isExternalUrl: (url: string) => boolean) => boolean>
> = {
  /** The microphone, never the camera. */
  media: ({ mediaTypes = [] }) => mediaTypes.length > 0 && mediaTypes.every((type) => type === 'audio'),
  geolocation: () => true,
  'clipboard-sanitized-write': () => true,
  fullscreen: () => true,
  openExternal: ({ externalUrl }, isExternalUrl) => externalUrl !== undefined && isExternalUrl(externalUrl),
};

/**
 * The own-property test keeps inherited names out: `in` would find `toString` on the table's
 * prototype, and `request` would then call it as if it were a condition.
 */
const isAllowed = (permission: string) => Object.hasOwn(allowedPermissions, permission);

export function createPermissionRules({
  isTrustedRendererUrl,
  isAllowedExternalUrl,
}: {
  isTrustedRendererUrl: (url: string) => boolean;
  isAllowedExternalUrl: (url: string) => boolean;
}): ShellPermissionRules {
  return {
    request(request) {
      const { permission, url } = request;
      // This test has to come before the table lookup, because the `!` on the next line relies on
      // the entry being there.
      if (!url || !isTrustedRendererUrl(url) || !isAllowed(permission)) return false;
      return allowedPermissions[permission]!(request, isAllowedExternalUrl);
    },
    check({ permission, url, mediaType }) {
      // A silent check names one media type instead of a list, so the camera is refused here and
      // not by the table's condition.
      if (permission === 'media' && mediaType === 'video') return false;
      return isTrustedRendererUrl(url) && isAllowed(permission);
    },
    device: () => false,
  };
}
