const LETTER_AND_RING = /\P{M}\u030a/gu;

/**
 * Writes letters such as "å" and "ů" as one character. In file names and PDFs their ring is a character of its own, which
 * Telegram's library removes.
 */
export function joinRings(text: string): string {
  return text.replace(LETTER_AND_RING, (letter) => letter.normalize());
}

/** A password counts as it is, also while it is shown. */
const PASSWORD = 'input[autocomplete$="password"]';

/** Joins them in whatever is typed, pasted or dropped into any text field. */
export function joinTypedRings(): void {
  document.addEventListener('beforeinput', (event) => {
    const { data, target, cancelable, defaultPrevented } = event;
    const joined = data && joinRings(data);
    if (!joined || joined === data || !cancelable || defaultPrevented) return;
    if ((target as Element).matches(PASSWORD)) return;
    event.preventDefault();
    document.execCommand('insertText', false, joined); // unlike a new value, it can be undone
  });
}
