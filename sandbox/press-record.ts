// Runs in the page before its own scripts, and so also hears the presses and keys that these ignore.

const KEPT = 12;
const NAME_LENGTH = 60;
const CONTROL = 'button, a, input, textarea, [role], [tabindex], [contenteditable]';

/** The latest presses and keys but for letters, the oldest first. */
export const pressRecord: string[] = [];

function nameOf(target: EventTarget | null): string {
  const control = target instanceof Element && (target.closest(CONTROL) ?? target);
  if (!control) return 'nothing';
  const name = control.getAttribute('aria-label') || control.textContent.trim() || control.tagName;
  return `“${name.slice(0, NAME_LENGTH)}”`;
}

for (const type of ['pointerdown', 'keydown'] as const) {
  window.addEventListener(
    type,
    (event) => {
      const what = event instanceof KeyboardEvent ? event.key : 'press';
      if (what.length === 1) return; // a letter
      const entry = `${Math.round(event.timeStamp)} ms: ${what} on ${nameOf(event.target)}`;
      let isHeard = false;
      const hear = () => {
        isHeard = true;
      };
      document.addEventListener(type, hear, { capture: true, once: true });
      setTimeout(() => {
        document.removeEventListener(type, hear, true);
        pressRecord.push(isHeard ? entry : `${entry}, ignored`);
        if (pressRecord.length > KEPT) pressRecord.shift();
      });
    },
    { capture: true, passive: true },
  );
}
