/*
 * Draws a bar whose fill width and reported value both come from one clamped percentage.
 */
import { Progress } from 'radix-ui';
import { classNames } from '../classNames';
import styles from './progress.module.css';

export interface ProgressBarProps {
  /** Per cent done, 0 to 100. */
  value: number;
  /** Accessible name. */
  label: string;
  className?: string;
}

export function ProgressBar({ value, label, className }: ProgressBarProps) {
  // Keeps the fill within its track: 130 becomes 100, and -5 becomes 0.
  const percent = Math.min(100, Math.max(0, value));
  return (
    <Progress.Root value={percent} aria-label={label} className={classNames(styles.track, className)}>
      <Progress.Indicator className={styles.fill} style={{ width: `${percent}%` }} />
    </Progress.Root>
  );
}
ProgressBar.displayName = 'ProgressBar';
