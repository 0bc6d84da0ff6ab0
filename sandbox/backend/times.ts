/** A time as the workspace records carry it. */
export function isoTime(atMs: number): string {
  return new Date(atMs).toISOString();
}
