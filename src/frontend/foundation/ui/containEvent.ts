import type { SyntheticEvent } from 'react';

/**
 * Keeps an event from the handlers of the components around this one. Unlike `stopPropagation` it
 * lets the event reach the document, where open dialogs and pop-overs listen for clicks outside
 * themselves and get out of step if one is missing.
 */
export function containEvent(event: SyntheticEvent): void {
  event.isPropagationStopped = () => true;
}
