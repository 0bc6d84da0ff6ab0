import { classNames } from '../classNames';
import styles from './severity.module.css';

/** How a notice is meant. */
export type Severity = 'success' | 'warning' | 'error' | 'info';

const glyphs: Record<Severity, string> = {
  success: '✓',
  warning: '!',
  error: '×',
  info: 'i',
};

/** The round mark before a notice's text, and decoration only; the notice gives it its colours. */
export function SeverityGlyph({ severity, className }: { severity: Severity; className?: string }) {
  return (
    <span className={classNames(styles.glyph, className)} aria-hidden="true">
      {glyphs[severity]}
    </span>
  );
}
