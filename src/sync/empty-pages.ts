/** The pause before an empty page is asked for again: a quarter of a second, doubling each time. */
const FIRST_PAUSE_MS = 250;
/** After so many empty pages in a row, 16 seconds in all, the pass gives up; later passes go on asking. */
const MAX_EMPTY_PAGES = 6;

/** How long a catch-up waits after this many pages in a row have not moved its cursor; null when it gives up. */
export function emptyPagePauseMs(emptyPages: number): number | null {
  return emptyPages > MAX_EMPTY_PAGES ? null : FIRST_PAUSE_MS * 2 ** (emptyPages - 1);
}
