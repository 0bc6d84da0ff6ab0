/** Acts on an event once the page has handled it, wherever the page stops it from travelling on. */
export function afterPage(event: Event, act: () => void): void {
  const handled = new AbortController();
  const finish = () => {
    if (handled.signal.aborted) return;
    handled.abort();
    act();
  };
  // Added last, these run after the page's own listeners on each node.
  for (const node of event.composedPath()) {
    for (const capture of [true, false]) {
      const isLast = node === window && !capture;
      const look = (heard: Event) => heard === event && (isLast || event.cancelBubble) && finish();
      node.addEventListener(event.type, look, { capture, signal: handled.signal });
    }
  }
  event.stopImmediatePropagation = () => {
    Event.prototype.stopImmediatePropagation.call(event);
    finish();
  };
  setTimeout(() => handled.abort());
}
