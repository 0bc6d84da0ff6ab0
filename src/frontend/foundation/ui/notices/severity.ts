/** How a notice is meant. */
export type Severity = 'success' | 'warning' | 'error' | 'info';

/** The glyph of each kind, decoration beside the text. */
export const severityGlyphs: Record<Severity, string> = {
  success: '✓',
  warning: '!',
  error: '×',
  info: 'i',
};
