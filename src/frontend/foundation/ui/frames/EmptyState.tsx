import { type ComponentPropsWithRef, type ReactNode, useEffect } from 'react';
import { Warning } from '../../icons';
import { announce } from '../../kit/announce';
import { classNames } from '../classNames';
import { SEARCH_FIELD } from '../focus/keyStops';
import { Spinner } from '../progress/Spinner';
import styles from './EmptyState.module.css';

export interface EmptyStateProps extends Omit<ComponentPropsWithRef<'div'>, 'title'> {
  /** An icon or emoji. */
  icon?: ReactNode;
  title: ReactNode;
  /** Use `h2` if content follows the title. */
  titleAs?: 'p' | 'h2';
  description?: ReactNode;
  /** `loading` and `error` have icons of their own, and are announced; `neutral` only as the end of a search. */
  tone?: 'neutral' | 'loading' | 'error';
  /** For side panels and dialogs. */
  compact?: boolean;
  /** Buttons for what to do next. */
  children?: ReactNode;
}

const tones = {
  neutral: { role: undefined, icon: null },
  loading: { role: 'status', icon: <Spinner /> },
  error: { role: 'alert', icon: <Warning /> },
};

/** Centred in an area that has nothing to show, with the reason. */
export function EmptyState({
  tone = 'neutral',
  icon = tones[tone].icon,
  title,
  titleAs: Title = 'p',
  description,
  compact = false,
  className,
  children,
  ...rest
}: EmptyStateProps) {
  useEffect(() => {
    const field = document.activeElement as HTMLInputElement | null;
    if (tone === 'neutral' && field?.matches(SEARCH_FIELD) && field.value.trim()) announce('Nothing found');
  }, [tone]);
  return (
    <div
      role={tones[tone].role}
      className={classNames(styles.empty, styles[tone], compact && styles.compact, className)}
      {...rest}
    >
      {icon && (
        <div aria-hidden="true" className={styles.icon}>
          {icon}
        </div>
      )}
      <Title className={styles.title}>{title}</Title>
      {description && <p className={styles.description}>{description}</p>}
      {children && <div className={styles.actions}>{children}</div>}
    </div>
  );
}
EmptyState.displayName = 'EmptyState';
