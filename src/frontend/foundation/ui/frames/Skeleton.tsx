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

/** Holds the place of something that is being read. Give it the size of what comes. */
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
  /** What is being read, for assistive technology. */
  label?: string;
  className?: string;
}

/** Uneven like real names, and the same at every drawing. */
const LINE_WIDTHS = ['46%', '28%', '58%', '36%', '40%', '22%', '52%'];

/** Holds the place of a list of people or chats. */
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
