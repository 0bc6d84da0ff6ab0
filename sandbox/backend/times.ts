/** A time in the format of the workspace records. */
export function isoTime(atMs: number): string {
  return new Date(atMs).toISOString();
}
