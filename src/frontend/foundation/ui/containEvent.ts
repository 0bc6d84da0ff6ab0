import type { SyntheticEvent } from 'react';

/**
 * Keeps an event from the handlers of the components around this one. Unlike `stopPropagation` it
 * lets the event go on to the document, where open dialogs and pop-overs watch for presses outside
 * themselves and lose count when one goes missing.
 */
export function containEvent(event: SyntheticEvent): void {
  event.isPropagationStopped = () => true;
}
