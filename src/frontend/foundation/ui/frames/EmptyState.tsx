import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './EmptyState.module.css';

export interface EmptyStateProps extends Omit<ComponentPropsWithRef<'div'>, 'title'> {
  /** 24 px. */
  icon?: ReactNode;
  title: ReactNode;
  /** `h2` where the title heads what follows. */
  titleAs?: 'p' | 'h2';
  description?: ReactNode;
  /** `error` is for what could not be read, and is announced. */
  tone?: 'neutral' | 'error';
  /** For side panels and dialogs. */
  compact?: boolean;
  /** The buttons that lead on. */
  children?: ReactNode;
}

/** Stands in the middle of a place that has nothing to show, and says why. */
export function EmptyState({
  icon,
  title,
  titleAs: Title = 'p',
  description,
  tone = 'neutral',
  compact = false,
  className,
  children,
  ...rest
}: EmptyStateProps) {
  return (
    <div
      role={tone === 'error' ? 'alert' : undefined}
      className={classNames(
        styles.empty,
        tone === 'error' && styles.error,
        compact && styles.compact,
        className,
      )}
      {...rest}
    >
      {icon && <div className={styles.icon}>{icon}</div>}
      <Title className={styles.title}>{title}</Title>
      {description && <p className={styles.description}>{description}</p>}
      {children && <div className={styles.actions}>{children}</div>}
    </div>
  );
}
EmptyState.displayName = 'EmptyState';
