import { classNames } from '../classNames';
import styles from './Skeleton.module.css';

export interface SkeletonProps {
  /** Pixels, or a CSS length. */
  width?: number | string;
  height?: number | string;
  /** Fully rounded ends: a circle or a pill. */
  round?: boolean;
  className?: string;
}

/** A placeholder for loading content. Give it the size of that content. */
export function Skeleton({ width = '100%', height = 12, round = false, className }: SkeletonProps) {
  return (
    <span
      aria-hidden="true"
      className={classNames(styles.skeleton, round && styles.round, className)}
      style={{ width, height }}
    />
  );
}
Skeleton.displayName = 'Skeleton';

export interface SkeletonRowsProps {
  count?: number;
  /** Pixels; the defaults are those of `MemberRow`. */
  rowHeight?: number;
  /** 0 for rows without an avatar. */
  avatarSize?: number;
  /** What is loading, for assistive technology. */
  label?: string;
  className?: string;
}

/** Uneven like real names, but the same at every render. */
const LINE_WIDTHS = ['46%', '28%', '58%', '36%', '40%', '22%', '52%'];

/** A placeholder for a loading list of people or chats. */
export function SkeletonRows({
  count = 6,
  rowHeight = 56,
  avatarSize = 40,
  label = 'Loading',
  className,
}: SkeletonRowsProps) {
  const lineWidth = (line: number) => LINE_WIDTHS[line % LINE_WIDTHS.length];
  return (
    <div role="status" aria-label={label} className={className}>
      {[...Array(count).keys()].map((row) => (
        <div key={row} className={styles.row} style={{ height: rowHeight, opacity: 1 - (0.7 * row) / count }}>
          {avatarSize > 0 && <Skeleton width={avatarSize} height={avatarSize} />}
          <div className={styles.lines}>
            <Skeleton width={lineWidth(row * 2)} />
            <Skeleton width={lineWidth(row * 2 + 1)} height={10} />
          </div>
        </div>
      ))}
    </div>
  );
}
SkeletonRows.displayName = 'SkeletonRows';
