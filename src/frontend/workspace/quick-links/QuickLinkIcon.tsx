/*
 * Shows a link's emoji, uploaded image or site logo, with a generic link symbol as the fallback.
 * Only the site logo needs a request, which resolves to a local file path.
 */
import { useState } from 'react';
import { localFileUrl } from '../../foundation/avatars';
import { Link } from '../../foundation/icons';
import { useDebouncedValue, useFollow } from '../../foundation/kit';
import { faviconIconForUrl, type LinkIcon } from './quickLinks';

interface QuickLinkIconProps {
  /** Null shows the site's own icon. */
  icon: LinkIcon | null;
  url: string | null;
  /** In pixels. */
  size?: number;
  /** How long the URL must stay unchanged before the site's icon is requested. */
  debounceMs?: number;
}

export function QuickLinkIcon({ icon, url, size = 20, debounceMs = 0 }: QuickLinkIconProps) {
  const shown = icon ?? faviconIconForUrl(url);
  const site = shown?.type === 'favicon' ? (url ?? `https://${shown.value}`) : null;
  const settledSite = useDebouncedValue(site, debounceMs);
  // While the address is still changing, the two values differ and the null key withholds the
  // request.
  const { value: path } = useFollow(site === settledSite ? site : null, {
    read: () => window.zulvo.quickLinks.resolveIcon({ url: site ?? '' }),
  });
  // Remembers which source failed rather than just that one did, so a different source is still
  // tried.
  const [failedSource, setFailedSource] = useState<string>();

  if (shown?.type === 'emoji') {
    return (
      <span aria-hidden="true" style={{ fontSize: size, lineHeight: 1 }}>
        {shown.value}
      </span>
    );
  }
  const source = shown?.type === 'image' ? shown.value : path && localFileUrl(path);
  if (!source || source === failedSource) return <Link size={size} />;
  return <img alt="" src={source} width={size} height={size} onError={() => setFailedSource(source)} />;
}
