/** What the user can type into. */
export const TEXT_FIELD =
  'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, [contenteditable="true"]';

export const SEARCH_FIELD = 'input[enterkeyhint="search"]';

/** Matches everything that a click can focus. */
export const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable]';

/** Marks a row of a list in which the arrow keys lead from row to row (see `rowListProps`). */
export const LIST_ROW = '[data-list-row]';

/** The elements inside an element that the keyboard reaches, in order: by Tab, and in lists by the arrow keys. */
export function keyStops(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => (element.tabIndex >= 0 || element.matches(LIST_ROW)) && !element.matches(':disabled'),
  );
}

/** The dialog on top, which blocks the rest of the page. */
export const openDialog = () => [...document.querySelectorAll('[aria-modal="true"]')].at(-1);

const EDITING_KEYS = new Set(['Backspace', 'Delete', 'Process']);
/** Whether a key changes the text that has the focus. */
export const isTyping = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  (key.length === 1 && !ctrlKey && !metaKey && !altKey) || EDITING_KEYS.has(key);
