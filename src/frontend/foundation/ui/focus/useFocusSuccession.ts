import { type RefObject, useEffect } from 'react';
import { isFocusLost } from './returnPath';
import { tabStops } from './tabStops';

/** Keeps the focus in a list: when the focused control is removed, its successor gets the focus. */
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
    const observer = new MutationObserver(passOn);
    observer.observe(element, { childList: true, subtree: true });
    for (const type of ['keydown', 'click']) element.addEventListener(type, remember, true);
    return () => {
      observer.disconnect();
      for (const type of ['keydown', 'click']) element.removeEventListener(type, remember, true);
    };
  }, [list]);
}
