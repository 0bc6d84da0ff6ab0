import type { ReactNode } from 'react';
import { Check, Close } from '../../icons';
import { classNames } from '../classNames';
import styles from './severity.module.css';

/** How a notice is meant. */
export type Severity = 'success' | 'warning' | 'error' | 'info';

const glyphs: Record<Severity, ReactNode> = {
  success: <Check size={14} strokeWidth={2} />,
  warning: '!',
  error: <Close size={14} strokeWidth={2} />,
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
