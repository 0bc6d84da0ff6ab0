import { LIST_ROW, TEXT_FIELD } from '../ui';

/**
 * What has been typed, where no field could take it, since the user chose something that may open a chat; null if
 * they have chosen nothing, or gone on to something else.
 */
let typedAhead: string | null = null;

/** Whether a text meant for no chat is being typed: its spaces and Enter must not press the focused row. */
let isTextLost = false;

/** From now on, what is typed is kept for the chat that is about to open. */
export function beginTypingAhead(): void {
  typedAhead ??= '';
}

export function endTypingAhead(): void {
  typedAhead = null;
  isTextLost = false;
}

const isSpaceOrEnter = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter';

const isOfLostText = (event: KeyboardEvent) =>
  isTextLost && isSpaceOrEnter(event) && event.target instanceof Element && event.target.matches(LIST_ROW);

/** Whether a space or Enter continues what is being typed, and so presses nothing. */
export const isOfTypedText = (event: KeyboardEvent) =>
  (isSpaceOrEnter(event) && Boolean(typedAhead)) || isOfLostText(event);

/** Whether the user is typing although no field takes the text. */
export const isTypingNowhere = () => isTextLost || Boolean(typedAhead);

/** Returns the text that was typed for a chat before it was open, only once. */
export function takeTypedAhead(): string {
  const text = typedAhead ?? '';
  if (text) typedAhead = '';
  return text;
}

// Not captured, since a conversation leads letters to its own field.
window.addEventListener('keydown', (event) => {
  const { key, ctrlKey, metaKey, altKey } = event;
  const isUsed = event.defaultPrevented || document.activeElement?.matches(TEXT_FIELD);
  if (isUsed || ctrlKey || metaKey || altKey) return;
  if (typedAhead === null) {
    if (isOfLostText(event)) event.preventDefault();
    isTextLost ||= key.length === 1 && key !== ' ';
  } else if (key === 'Backspace') typedAhead = typedAhead.slice(0, -1);
  else if (typedAhead ? key.length === 1 || key === 'Enter' : key.length === 1 && key !== ' ') {
    typedAhead += key === 'Enter' ? '\n' : key;
    event.preventDefault(); // a space or Enter would press the focused control
  }
});
