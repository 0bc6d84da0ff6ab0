import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';

/** Two presses in the same place that follow each other sooner are a double click. */
const BETWEEN_PRESSES_MS = 300;

/**
 * Lets a person's time pass between two presses in the page. A driver would press what the first one has brought in its
 * place before anybody could see it, and the program takes that for a double click. Who uses `page.mouse` sets the pace.
 */
export function pressLikeAPerson(page: Page): void {
  const frame = page.mainFrame(); // every locator of the page acts through it
  let lastPress = Number.NEGATIVE_INFINITY;
  const paced =
    <Args extends unknown[]>(act: (...args: Args) => Promise<void>) =>
    async (...args: Args) => {
      await delay(Math.max(0, lastPress + BETWEEN_PRESSES_MS - performance.now()));
      try {
        await act.apply(frame, args);
      } finally {
        lastPress = performance.now();
      }
    };
  frame.click = paced(frame.click);
  frame.dblclick = paced(frame.dblclick);
  frame.dragAndDrop = paced(frame.dragAndDrop);
  frame.hover = paced(frame.hover); // a drag may begin there
}
