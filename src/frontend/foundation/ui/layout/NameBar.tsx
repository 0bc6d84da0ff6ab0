import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './NameBar.module.css';

interface NameBarProps {
  /** Shown at the start once the large name of the page below has scrolled away. */
  name?: string;
  className?: string;
  children: ReactNode;
}

/**
 * The row above what scrolls, with its controls. It follows the scroller around it, or the scroll timeline
 * `--name-bar-scroll`.
 */
export function NameBar({ name, className, children }: NameBarProps) {
  return (
    <div className={classNames(styles.bar, className)}>
      {/* Drawn by the style sheet, as the name is in the text already. */}
      {name !== undefined && <span className={styles.name} data-name={name} />}
      {children}
    </div>
  );
}
