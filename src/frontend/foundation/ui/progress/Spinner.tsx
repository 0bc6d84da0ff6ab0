/*
 * Draws a ring with a quarter arc over it, exposed as one labelled image.
 */
import { classNames } from '../classNames';
import styles from './progress.module.css';

export interface SpinnerProps {
  /** Width and height in pixels. */
  size?: number;
  /** What is in progress, for assistive technology. */
  label?: string;
  className?: string;
}

export function Spinner({ size = 20, label = 'Loading', className }: SpinnerProps) {
  // The view box is fixed, so the shapes scale with `size`: at 20 pixels, the radius of 9.5 units
  // spans about 7.9.
  return (
    <svg
      role="img"
      aria-label={label}
      className={classNames(styles.spinner, className)}
      width={size}
      height={size}
      viewBox="0 0 24 24"
    >
      <circle cx="12" cy="12" r="9.5" className={styles.ring} />
      <path d="M12 2.5a9.5 9.5 0 0 1 9.5 9.5" />
    </svg>
  );
}
Spinner.displayName = 'Spinner';
