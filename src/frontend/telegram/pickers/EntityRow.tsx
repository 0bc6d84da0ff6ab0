import type { ReactNode } from 'react';
import { Add, Check, Close } from '../../foundation/icons';
import { classNames, FittedName, type ItemAction, Text } from '../../foundation/ui';
import styles from './EntityRow.module.css';

export const ROW_AVATAR_PX = 48;
const ACTION_ICON_PX = 18;

interface EntityRowProps {
  avatar: ReactNode;
  isOnline?: boolean;
  name: string;
  /** What a click on the row does; `none` marks items that the target already has. */
  action: ItemAction;
  /** The line under the name. */
  children?: ReactNode;
}

/** A person or a chat in either column of a picker. */
export function EntityRow({ avatar, isOnline = false, name, action, children }: EntityRowProps) {
  return (
    <div className={classNames(styles.row, action === 'none' && styles.existing)}>
      <span className={styles.avatar}>
        <span aria-hidden="true">{avatar}</span>
        {isOnline && <span className={styles.online} role="img" aria-label="online" />}
      </span>
      <div className={styles.texts}>
        <Text as="span" weight="medium" className={styles.name}>
          <FittedName name={name} />
        </Text>
        {children && <div className={styles.details}>{children}</div>}
      </div>
      <span className={styles.action}>
        {action === 'add' && <Add size={ACTION_ICON_PX} />}
        {action === 'remove' && <Close size={ACTION_ICON_PX} />}
        {action === 'none' && <Check size={ACTION_ICON_PX} role="img" aria-label="Already added" />}
      </span>
    </div>
  );
}
