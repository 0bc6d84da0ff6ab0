/*
 * Frames a report as a titled `article` with a status line, an optional Dismiss button and the
 * caller's content below. The `tabIndex` of -1 lets scripts focus the card while the Tab key
 * passes it by.
 */
import type { ReactNode } from 'react';
import { Button } from '../../foundation/ui';
import styles from './reports.module.css';

interface ReportCardProps {
  title: string;
  status: string;
  /** Shows the button that dismisses the report. */
  onDismiss?(): void;
  children?: ReactNode;
}

export function ReportCard({ title, status, onDismiss, children }: ReportCardProps) {
  return (
    <article className={styles.card} aria-label={title} tabIndex={-1}>
      <div className={styles.heading}>
        <div>
          <h3>{title}</h3>
          <p>{status}</p>
        </div>
        {onDismiss && (
          <Button size="sm" variant="tertiary" onClick={onDismiss}>
            Dismiss
          </Button>
        )}
      </div>
      {children}
    </article>
  );
}
