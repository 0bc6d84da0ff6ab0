import { type RefObject, useEffect } from 'react';
import { keyStops } from './keyStops';
import { isFocusLost } from './returnPath';

/** Menus, pop-overs and dialogs. What a row has opened may remove the row. */
const LAYER = '[data-radix-popper-content-wrapper], [role="dialog"], [role="alertdialog"]';

const USES = ['focusin', 'keydown', 'click'];

/**
 * Keeps the focus in a list: when the control that was last used there is removed, its successor gets the focus,
 * unless the user has gone on to something outside the list. `successors` returns what can succeed, in order; it must
 * be the same function in every render.
 */
export function useFocusSuccession(
  list: RefObject<HTMLElement | null>,
  successors: (list: Element) => HTMLElement[] = keyStops,
): void {
  useEffect(() => {
    const element = list.current!;
    element.dataset.keepsFocus = '';
    let pressed: { control: Element | null; index: number } | null = null;
    const remember = () => {
      const control = document.activeElement;
      pressed = null;
      // A list within this one keeps its own focus.
      if (control?.closest('[data-keeps-focus]') !== element) return;
      pressed = { control, index: successors(element).findLastIndex((one) => one.contains(control)) };
    };
    const passOn = () => {
      if (!pressed || pressed.index < 0) return;
      const { control, index } = pressed;
      const rows = successors(element);
      if (control?.isConnected) {
        // Others may have come or gone before it. A disabled control keeps its place.
        const now = rows.findLastIndex((one) => one.contains(control));
        if (now >= 0) pressed.index = now;
        return;
      }
      pressed = null;
      if (isFocusLost()) rows[Math.min(index, rows.length - 1)]?.focus({ preventScroll: true });
    };
    const forget = ({ target }: FocusEvent) => {
      // A dialog takes the focus itself when its focused control is removed, perhaps before `passOn` runs.
      if (!(target instanceof Element) || element.contains(target) || isFocusLost()) return;
      const layer = target.closest(LAYER);
      if (!layer || layer.contains(element)) pressed = null;
    };
    document.addEventListener('focusin', forget);
    const observer = new MutationObserver(passOn);
    observer.observe(element, { childList: true, subtree: true });
    for (const type of USES) element.addEventListener(type, remember, true);
    return () => {
      observer.disconnect();
      document.removeEventListener('focusin', forget);
      for (const type of USES) element.removeEventListener(type, remember, true);
    };
  }, [list, successors]);
}
