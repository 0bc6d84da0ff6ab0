import type { CSSProperties } from 'react';
import { classNames } from '../ui/classNames';
import styles from './AvatarStack.module.css';
import { AvatarTelegram } from './AvatarTelegram';

export interface AvatarStackProps {
  userIds: readonly (number | string)[];
  /** Of each avatar, in pixels. */
  size?: number;
  /** How many avatars are shown at most; the others are counted. */
  max?: number;
  /** Of the ring that keeps neighbours apart: the colour of the ground behind the stack. */
  ringColor?: string;
  className?: string;
  /** Makes the row one image with this name. */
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
