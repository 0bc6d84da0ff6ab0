import type { ComponentPropsWithRef, MouseEvent, ReactNode } from 'react';
import { classNames } from '../classNames';
import { Spinner } from '../progress/Spinner';
import styles from './Button.module.css';

export interface ButtonProps extends ComponentPropsWithRef<'button'> {
  variant?: 'primary' | 'secondary' | 'tertiary' | 'hover' | 'danger';
  size?: 'sm' | 'md' | 'lg';
  /** Marks the chosen one of several buttons. */
  selected?: boolean;
  /** Fills the row instead of keeping a minimum width. */
  fullWidth?: boolean;
  /**
   * The action is running: shows a spinner in place of the icon and ignores clicks. The button is not
   * disabled, since it would lose the focus.
   */
  busy?: boolean;
  icon?: ReactNode;
  iconPosition?: 'left' | 'right';
}

/** A labelled button. Like a native one, it submits the surrounding form unless `type` is set. */
export function Button({
  variant = 'primary',
  size = 'md',
  selected = false,
  fullWidth = false,
  busy = false,
  icon,
  iconPosition = 'left',
  disabled = false,
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const glyph = busy ? <Spinner size={16} /> : icon;
  const iconBox = glyph ? (
    <span className={styles.icon} aria-hidden={busy || undefined}>
      {glyph}
    </span>
  ) : null;
  return (
    <button
      disabled={disabled && !busy}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      onClick={busy ? ignorePress : onClick}
      className={classNames(
        styles.button,
        styles[variant],
        styles[size],
        selected && styles.selected,
        fullWidth && styles.fullWidth,
        busy ? styles.busy : disabled && styles.disabled,
        className,
      )}
      {...rest}
    >
      {iconPosition === 'left' && iconBox}
      <bdi className={styles.label}>{children}</bdi>
      {iconPosition === 'right' && iconBox}
    </button>
  );
}
Button.displayName = 'Button';

function ignorePress(event: MouseEvent): void {
  event.preventDefault();
}
