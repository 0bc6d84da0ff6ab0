import type { CSSProperties, ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './HoverCard.module.css';

export interface HoverCardProps {
  /** The card lifts on hover and shows the focus. */
  interactive?: boolean;
  /** A diagonal highlight on hover; only for interactive cards. */
  sheen?: boolean;
  /** Fills its parent instead of shrinking to its content. */
  fullWidth?: boolean;
  /** Corner radius, any CSS length. */
  radius?: string;
  style?: CSSProperties;
  className?: string;
  children?: ReactNode;
}

export function HoverCard({
  interactive = true,
  sheen = true,
  fullWidth = false,
  radius,
  style,
  className,
  children,
}: HoverCardProps) {
  const radiusStyle = radius === undefined ? undefined : { '--hover-card-radius': radius };
  return (
    <div
      className={classNames(
        styles.card,
        interactive && styles.interactive,
        interactive && sheen && styles.sheen,
        fullWidth && styles.fullWidth,
        className,
      )}
      style={{ ...radiusStyle, ...style }}
    >
      {children}
    </div>
  );
}
HoverCard.displayName = 'HoverCard';
