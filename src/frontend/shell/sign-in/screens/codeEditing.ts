/** The login code is a string; a space stands for an empty box before a filled one. */

/** Returns the code with the digit at one position set or cleared. */
export function withCodeDigit(code: string, length: number, index: number, digit: string): string {
  const padded = code.padEnd(length).slice(0, length);
  return (padded.slice(0, index) + (digit || ' ') + padded.slice(index + 1)).trimEnd();
}

export function isCodeComplete(code: string, length: number): boolean {
  return code.length === length && /^\d+$/.test(code);
}
