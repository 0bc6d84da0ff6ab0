/*
 * Draws a small label as a span, with one style class for the variant and one for the size.
 */
import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './Badge.module.css';

export interface BadgeProps {
  variant?: 'primary' | 'secondary' | 'success' | 'warning' | 'error' | 'neutral';
  size?: 'sm' | 'md' | 'lg';
  /** A plain dot without content. */
  dot?: boolean;
  className?: string;
  children?: ReactNode;
}

/**
 * `dot` wins over `children`: a badge given both shows the dot alone, and its content is not
 * rendered at all.
 */
export function Badge({ variant = 'primary', size = 'md', dot = false, className, children }: BadgeProps) {
  return (
    <span className={classNames(styles.badge, styles[variant], styles[size], dot && styles.dot, className)}>
      {dot ? null : children}
    </span>
  );
}
Badge.displayName = 'Badge';
