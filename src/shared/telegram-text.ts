/**
 * Whether Telegram stores both texts as the same one: its library removes or replaces some characters, and trims texts.
 * Compares whatever was written here with what Telegram has.
 */
export function isSameToTelegram(one: string, other: string): boolean {
  return one === other || asStored(one) === asStored(other);
}

const REMOVED = /[\r\u2028-\u202e]|\u030a|\u0333|\u033f/g;
const REPLACED_BY_SPACE = /(?!\n)\p{Cc}/gu;

/** The text as Telegram is sure to have it, however it was written. */
export function asStored(text: string): string {
  return text.replace(REMOVED, '').replace(REPLACED_BY_SPACE, ' ').trim();
}
