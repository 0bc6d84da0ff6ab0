/** True for a plain keyed object; false for lists and null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The record that a JSON text holds; null for no text, for damaged text and for any other value. */
export function parseRecord(text: string | null | undefined): Record<string, unknown> | null {
  if (!text) return null;
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** True for a text that is not empty, as every id from the page must be. */
export function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
