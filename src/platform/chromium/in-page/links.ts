/*
 * Replaces window.open, stops navigation to foreign schemes and watches clicks on links, reporting
 * addresses meant for a new window through the signal callback.
 */
import type { afterPage } from './after-page';
import type { PageSignal } from './messages';

/** Turns every attempt to open a window into a message; none is ever opened. */
export function catchNewWindows(signal: (detail: PageSignal) => void, afterPageHas: typeof afterPage): void {
  const Address = URL;
  const content = document;
  globalThis.open = (url) => {
    signal({ type: 'new-window', url: new Address(url ?? 'about:blank', content.baseURI).href });
    return null;
  };

  // The browser would offer to open any other address in another program.
  const ownAddress = /^(?:file|https?|about|blob|data):/;
  navigation.addEventListener('navigate', (event) => {
    if (!ownAddress.test(event.destination.url ?? '')) event.preventDefault();
  });

  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== '');
    if (!(link instanceof HTMLAnchorElement) || event.button === 2) return;
    const elsewhere = link.target !== '' && !['_self', '_top', '_parent'].includes(link.target);
    // A plain left click that stays in the window is left to the browser; a middle click or one
    // with Ctrl, Command or Shift goes on to be reported.
    if (!elsewhere && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return;
    afterPageHas(event, () => {
      // A page that cancelled the click has dealt with it itself.
      if (event.defaultPrevented) return;
      event.preventDefault();
      signal({ type: 'new-window', url: link.href });
    });
  };
  addEventListener('click', onClick, true);
  // Browsers report the middle button as auxclick, not click.
  addEventListener('auxclick', onClick, true);
}
