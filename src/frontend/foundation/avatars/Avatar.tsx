import { useState } from 'react';
import { classNames } from '../ui/classNames';
import styles from './Avatar.module.css';
import { avatarColors, avatarText } from './avatarLook';

interface AvatarProps {
  src?: string | null;
  /** Alternative text of the image. */
  alt?: string;
  /** The name that gives the initials and their colour while there is no image. */
  fallback?: string;
  size?: 'sm' | 'md' | 'lg' | 'xl' | 'custom';
  /** In pixels, for the size "custom". */
  customSize?: number;
  shape?: 'circle' | 'rounded' | 'square';
  className?: string;
}

/** A picture of someone or something, or the initials of its name. */
export function Avatar({
  src,
  alt = 'Avatar',
  fallback,
  size = 'md',
  customSize,
  shape = 'circle',
  className,
}: AvatarProps) {
  const [hasFailed, setHasFailed] = useState(false);
  const { background, color } = avatarColors({ name: fallback });
  const hasOwnSize = size === 'custom' && customSize !== undefined;
  return (
    <span
      className={classNames(styles.avatar, styles.lifting, styles[size], styles[shape], className)}
      style={hasOwnSize ? { width: customSize, height: customSize, fontSize: customSize * 0.4 } : undefined}
    >
      {src && !hasFailed ? (
        <img
          className={styles.image}
          src={src}
          alt={alt}
          draggable={false}
          onError={() => setHasFailed(true)}
        />
      ) : (
        <span className={styles.tile} style={{ background, color }}>
          {avatarText(fallback) || '?'}
        </span>
      )}
    </span>
  );
}
Avatar.displayName = 'Avatar';
