/** The value, or the nearer bound when it lies outside them. When the bounds cross, the upper one wins. */
export function clamp(value: number, least: number, greatest: number): number {
  return Math.min(Math.max(value, least), greatest);
}
