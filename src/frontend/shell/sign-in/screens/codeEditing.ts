/** The login code is one text; a blank stands for a box that is empty before a filled one. */

/** The code with one position set to a digit, or emptied. */
export function withCodeDigit(code: string, length: number, index: number, digit: string): string {
  const padded = code.padEnd(length).slice(0, length);
  return (padded.slice(0, index) + (digit || ' ') + padded.slice(index + 1)).trimEnd();
}

export function isCodeComplete(code: string, length: number): boolean {
  return code.length === length && /^\d+$/.test(code);
}
