/*
 * Lays out up to three optional slots in a row, each in its own wrapper that is left out when its
 * slot is empty.
 */
import type { ReactNode } from 'react';
import { classNames } from '../../foundation/ui';
import styles from './ActionBar.module.css';

export interface ActionBarProps {
  actions?: ReactNode;
  search?: ReactNode;
  trailing?: ReactNode;
  className?: string;
}

/** The toolbar above a list; renders nothing when it is empty. */
export function ActionBar({ actions, search, trailing, className }: ActionBarProps) {
  // Checks the props themselves, so an element that renders nothing still counts as content.
  if (!actions && !search && !trailing) return null;
  return (
    <div className={classNames(styles.bar, className)}>
      {actions && <div className={styles.actions}>{actions}</div>}
      {search && <div className={styles.search}>{search}</div>}
      {trailing && <div className={styles.trailing}>{trailing}</div>}
    </div>
  );
}
