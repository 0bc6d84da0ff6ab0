import type { CSSProperties } from 'react';
import { classNames } from '../ui/classNames';
import styles from './AvatarStack.module.css';
import { AvatarTelegram } from './AvatarTelegram';

interface AvatarStackProps {
  userIds: readonly (number | string)[];
  /** Size of each avatar, in pixels. */
  size?: number;
  /** The most avatars to show; the rest appear as a count. */
  max?: number;
  /** Colour of the ring between neighbours; use the background colour behind the stack. */
  ringColor?: string;
  className?: string;
  /** Exposes the row as one image with this accessible name. */
  'aria-label'?: string;
}

/** A row of overlapping avatars of Telegram users. */
export function AvatarStack({
  userIds,
  size = 22,
  max = 4,
  ringColor,
  className,
  'aria-label': label,
}: AvatarStackProps) {
  const uniqueIds = [...new Set(userIds.map(String))];
  if (uniqueIds.length === 0) return null;
  const shownIds = uniqueIds.slice(0, max);
  const hiddenCount = uniqueIds.length - shownIds.length;
  const geometry = {
    '--avatar-stack-overlap': `${-Math.round(size * 0.27)}px`,
    '--avatar-stack-size': `${size}px`,
    ...(ringColor && { '--avatar-stack-ring': ringColor }),
  } as CSSProperties;
  return (
    <span
      className={classNames(styles.stack, className)}
      style={geometry}
      {...(label && { role: 'img', 'aria-label': label })}
    >
      {shownIds.map((id) => (
        <span key={id} className={styles.item}>
          <AvatarTelegram user_id={Number(id)} size={size} />
        </span>
      ))}
      {hiddenCount > 0 && <span className={classNames(styles.item, styles.rest)}>+{hiddenCount}</span>}
    </span>
  );
}
AvatarStack.displayName = 'AvatarStack';
