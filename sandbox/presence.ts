import type { Page } from 'playwright-core';

/** Lets the user leave for another program's window, or come back. A page that is driven from outside believes to have the focus. */
export const setUserHere = (page: Page, isHere: boolean) =>
  page.evaluate((hasFocus) => {
    document.hasFocus = () => hasFocus;
    window.dispatchEvent(new Event(hasFocus ? 'focus' : 'blur'));
  }, isHere);
