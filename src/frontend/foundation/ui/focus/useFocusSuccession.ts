import { type RefObject, useEffect } from 'react';
import { isFocusLost } from './returnPath';
import { tabStops } from './tabStops';

/** Menus, pop-overs and dialogs. What a row has opened may remove the row. */
const LAYER = '[data-radix-popper-content-wrapper], [role="dialog"], [role="alertdialog"]';

/**
 * Keeps the focus in a list: when the control that was last used there is removed, its successor gets the focus,
 * unless the user has gone on to something outside the list.
 */
export function useFocusSuccession(list: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = list.current!;
    let pressed: { control: Element | null; index: number } | null = null;
    const remember = () => {
      const control = document.activeElement;
      pressed = { control, index: tabStops(element).indexOf(control as HTMLElement) };
    };
    const passOn = () => {
      if (!pressed || pressed.index < 0 || pressed.control?.isConnected) return;
      const stops = tabStops(element);
      if (isFocusLost()) stops[Math.min(pressed.index, stops.length - 1)]?.focus({ preventScroll: true });
      pressed = null;
    };
    const forget = ({ target }: FocusEvent) => {
      if (!(target instanceof Element) || element.contains(target)) return;
      const layer = target.closest(LAYER);
      if (!layer || layer.contains(element)) pressed = null;
    };
    document.addEventListener('focusin', forget);
    const observer = new MutationObserver(passOn);
    observer.observe(element, { childList: true, subtree: true });
    for (const type of ['keydown', 'click']) element.addEventListener(type, remember, true);
    return () => {
      observer.disconnect();
      document.removeEventListener('focusin', forget);
      for (const type of ['keydown', 'click']) element.removeEventListener(type, remember, true);
    };
  }, [list]);
}
