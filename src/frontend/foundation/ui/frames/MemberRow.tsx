import { type ComponentPropsWithRef, type ReactNode, useId } from 'react';
import { classNames } from '../classNames';
import styles from './MemberRow.module.css';

export interface MemberRowProps extends Omit<ComponentPropsWithRef<'div'>, 'onClick'> {
  /** 40 px. */
  avatar: ReactNode;
  name: ReactNode;
  /** Icons after the name that are never truncated. */
  badges?: ReactNode;
  /** The second line: a status, a user name. */
  detail?: ReactNode;
  /** Shows the second line in the "online" colour. */
  online?: boolean;
  selected?: boolean;
  disabled?: boolean;
  /** Makes the whole row clickable; controls at its end still work on their own. */
  onClick?: () => void;
  /** Controls at the row's end: a role, a menu. */
  children?: ReactNode;
}

/** A person or a chat in a list; always 56 px high. */
export function MemberRow({
  avatar,
  name,
  badges,
  detail,
  online,
  selected,
  disabled,
  onClick,
  className,
  children,
  ...rest
}: MemberRowProps) {
  const endId = useId();
  const texts = (
    <>
      <span className={styles.heading}>
        <bdi className={styles.name}>{name}</bdi>
        {badges}
      </span>{' '}
      {detail && <span className={classNames(styles.detail, online && styles.online)}>{detail}</span>}
    </>
  );
  return (
    <div
      className={classNames(styles.row, selected && styles.selected, disabled && styles.disabled, className)}
      {...rest}
    >
      <span className={styles.avatar} aria-hidden="true">
        {avatar}
      </span>
      {onClick ? (
        <button
          type="button"
          className={classNames(styles.texts, styles.button)}
          aria-pressed={selected}
          aria-describedby={children ? endId : undefined}
          disabled={disabled}
          onClick={() => onClick()}
        >
          {texts}
        </button>
      ) : (
        <span className={styles.texts}>{texts}</span>
      )}
      {children && (
        <div id={endId} className={styles.end}>
          {children}
        </div>
      )}
    </div>
  );
}
MemberRow.displayName = 'MemberRow';
