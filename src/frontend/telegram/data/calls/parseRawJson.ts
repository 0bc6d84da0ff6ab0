/** The Telegram object that a row of the mirror holds as JSON; null when there is none or it is unreadable. */
export function parseRawJson<Parsed extends object>(text: string | null | undefined): Parsed | null {
  if (!text) return null;
  try {
    const parsed: unknown = JSON.parse(text);
    return typeof parsed === 'object' ? (parsed as Parsed | null) : null;
  } catch {
    return null; // the row's own columns still describe it
  }
}
