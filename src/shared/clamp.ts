/** The value, or the nearer bound when it lies outside them. Of bounds that cross, the upper one holds. */
export function clamp(value: number, least: number, greatest: number): number {
  return Math.min(Math.max(value, least), greatest);
}
