import { useEffect } from 'react';
import { isLinkAddress, parseAddress } from '../../../shared/web-address';
import { logFailureAs } from '../../foundation/observability';
import { createStore } from '../../foundation/stores';
import { Snackbar } from '../../foundation/ui';

/** The protocols that the window allows to open outside the program. */
const OPENED_PROTOCOLS = ['https:', 'mailto:'];
const NOTICE_DURATION_MS = 8000;

const useUnopenedLinkStore = createStore('account', (): { url: string | null } => ({ url: null }));

const isOpened = (url: string) => OPENED_PROTOCOLS.includes(parseAddress(url)?.protocol ?? '');

/** Opens a link outside the program, or shows a notice if its protocol is not allowed. */
export function openLink(url: string): void {
  if (isOpened(url)) window.open(url, '_blank', 'noopener,noreferrer');
  else if (isLinkAddress(url)) useUnopenedLinkStore.setState({ url });
}

/** Shows a notice for a clicked link that can't be opened, anywhere in the page, and offers to copy it. */
export function UnopenedLinkNotice() {
  const url = useUnopenedLinkStore((state) => state.url);
  useEffect(() => {
    const onPress = (event: MouseEvent) => {
      const link = event.target instanceof Element ? event.target.closest('a') : null;
      if (event.defaultPrevented || !link || !isLinkAddress(link.href) || isOpened(link.href)) return;
      event.preventDefault();
      openLink(link.href);
    };
    document.addEventListener('click', onPress);
    return () => document.removeEventListener('click', onPress);
  }, []);

  if (!url) return null;
  const isPhone = parseAddress(url)?.protocol === 'tel:';
  const address = isPhone ? decodeURIComponent(url.slice('tel:'.length)) : url;
  return (
    <Snackbar
      key={url}
      isOpen
      duration={NOTICE_DURATION_MS}
      action={{
        label: isPhone ? 'Copy number' : 'Copy link',
        onClick: () =>
          void navigator.clipboard.writeText(address).catch(logFailureAs('Failed to copy link:')),
      }}
      onClose={() => useUnopenedLinkStore.setState({ url: null })}
    >
      {isPhone ? `Zulvo can't call ${address}.` : `Zulvo opens only secure links, so not ${address}.`}
    </Snackbar>
  );
}
