import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './Alert.module.css';
import { type Severity, SeverityGlyph } from './severity';

export interface AlertProps {
  severity?: Severity;
  /** A control at the end of the row. */
  action?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A permanent message within a screen; warnings and errors are announced at once. */
export function Alert({ severity = 'info', action, className, children }: AlertProps) {
  return (
    <div
      role={severity === 'error' || severity === 'warning' ? 'alert' : 'status'}
      className={classNames(styles.alert, styles[severity], className)}
    >
      <div className={styles.message}>
        <SeverityGlyph severity={severity} />
        <div className={styles.text}>{children}</div>
      </div>
      {action}
    </div>
  );
}
Alert.displayName = 'Alert';
