import type { ReactNode } from 'react';
import { Check, Close } from '../../icons';
import { classNames } from '../classNames';
import styles from './severity.module.css';

export type Severity = 'success' | 'warning' | 'error' | 'info';

const glyphs: Record<Severity, ReactNode> = {
  success: <Check size={14} strokeWidth={2} />,
  warning: '!',
  error: <Close size={14} strokeWidth={2} />,
  info: 'i',
};

/** The round icon before a notice's text. It is decorative, and the notice sets its colours. */
export function SeverityGlyph({ severity, className }: { severity: Severity; className?: string }) {
  return (
    <span className={classNames(styles.glyph, className)} aria-hidden="true">
      {glyphs[severity]}
    </span>
  );
}
