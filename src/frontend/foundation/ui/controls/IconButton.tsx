import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './IconButton.module.css';

export interface IconButtonProps extends ComponentPropsWithRef<'button'> {
  variant?: 'default' | 'solid' | 'gradient';
  /** 32, 40 or 48 px. */
  size?: 'sm' | 'md' | 'lg';
  active?: boolean;
  /** Text shown in place of the icon; not the accessible name of a button that shows an icon. */
  label?: string;
  /** Address of an image shown in place of everything else. */
  avatarSrc?: string;
  /** An avatar shown in place of the label and the icon. */
  avatarNode?: ReactNode;
  showOnlineIndicator?: boolean;
  /** A count at the corner; hidden unless above 0. */
  badge?: number;
  /** An exclamation mark at the corner. */
  warningBadge?: boolean;
}

/** From this count on, the badge shows thousands. */
const BADGE_THOUSAND = 1000;

/** A square button. Shows the image, else the avatar, else the label, else the icon. */
export function IconButton({
  variant = 'default',
  size = 'lg',
  active = false,
  label,
  avatarSrc,
  avatarNode,
  showOnlineIndicator = false,
  badge,
  warningBadge = false,
  className,
  children,
  ...rest
}: IconButtonProps) {
  return (
    <button
      className={classNames(styles.button, styles[variant], styles[size], active && styles.active, className)}
      {...rest}
    >
      {avatarSrc ? (
        <img className={styles.avatar} src={avatarSrc} alt="" />
      ) : (
        (avatarNode ?? (label ? <span className={styles.label}>{label}</span> : <Icon>{children}</Icon>))
      )}
      {showOnlineIndicator && <span className={styles.online} />}
      {badge !== undefined && badge > 0 && (
        <span className={styles.badge}>{badge >= BADGE_THOUSAND ? '1K+' : badge}</span>
      )}
      {warningBadge && (
        <span className={classNames(styles.badge, styles.warning)} aria-hidden="true">
          !
        </span>
      )}
    </button>
  );
}
IconButton.displayName = 'IconButton';

function Icon({ children }: { children: ReactNode }) {
  return <span className={styles.icon}>{children}</span>;
}
