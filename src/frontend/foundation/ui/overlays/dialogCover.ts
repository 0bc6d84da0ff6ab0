import { openDialog } from '../focus/keyStops';

/** Whether a dialog is open in front of the element. */
export const isCovered = (element: Element): boolean => openDialog()?.contains(element) === false;

/** Calls back whenever a dialog may have opened or closed. */
export function onDialogs(listener: () => void): () => void {
  // Each is a child of the body.
  const observer = new MutationObserver(listener);
  observer.observe(document.body, { childList: true });
  return () => observer.disconnect();
}

/** Runs an effect once no dialog covers the element. Returns a function that undoes it, or keeps it from running. */
export function onceUncovered(element: Element, run: () => () => void): () => void {
  if (!isCovered(element)) return run();
  let end = onDialogs(() => {
    if (isCovered(element)) return;
    end();
    end = run();
  });
  return () => end();
}
