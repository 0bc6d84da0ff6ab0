/** True for a text that is not empty, as every id from the page must be. */
export function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
