/*
 * Turns focus, resize and visibility events of the top-level window into signals; embedded frames
 * stay silent.
 */
import type { PageSignal } from './messages';

/** Reports the window's state, which only its page gets to know. */
export function reportWindowState(signal: (detail: PageSignal) => void): void {
  if (window !== window.top) return;
  const content = document;
  addEventListener('focus', () => signal({ type: 'focus', focused: true }));
  addEventListener('blur', () => signal({ type: 'focus', focused: false }));
  addEventListener('resize', () => signal({ type: 'resized' }));
  content.addEventListener('visibilitychange', () => signal({ type: 'visibility', hidden: content.hidden }));
  // The listeners tell only of changes, so the focus at the start is sent separately.
  signal({ type: 'focus', focused: content.hasFocus() });
}
