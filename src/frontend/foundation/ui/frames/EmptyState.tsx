import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './EmptyState.module.css';

export interface EmptyStateProps extends Omit<ComponentPropsWithRef<'div'>, 'title'> {
  /** 24 px. */
  icon?: ReactNode;
  title: ReactNode;
  /** Use `h2` if content follows the title. */
  titleAs?: 'p' | 'h2';
  description?: ReactNode;
  /** Use `error` for what could not be loaded; it is announced. */
  tone?: 'neutral' | 'error';
  /** For side panels and dialogs. */
  compact?: boolean;
  /** Buttons for what to do next. */
  children?: ReactNode;
}

/** Centred in an area that has nothing to show, with the reason. */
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
