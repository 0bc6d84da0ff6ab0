const digits = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const TIME_LENGTH = 10;
const COUNTER_LENGTH = 16;

/** Issues cursors: texts of 26 characters that sort in the order in which they were issued. */
export interface CursorSource {
  /**
   * The next cursor, for a change at the given time; the order is kept even when the clock goes backwards.
   */
  next(atMs: number): string;
}

export function createCursorSource(): CursorSource {
  let lastMs = 0;
  let counter = 0;
  return {
    next(atMs) {
      lastMs = Math.max(lastMs, Math.floor(atMs));
      counter += 1;
      return encode(lastMs, TIME_LENGTH) + encode(counter, COUNTER_LENGTH);
    },
  };
}

function encode(value: number, length: number): string {
  let text = '';
  for (let rest = value; text.length < length; rest = Math.floor(rest / digits.length)) {
    text = digits[rest % digits.length] + text;
  }
  return text;
}
