import type { KeyboardEvent, ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './TwoColumnPicker.module.css';

interface PickerRowProps {
  /** Clicks have no effect for now. */
  isInert: boolean;
  /** Shows that the row can't be clicked. */
  isGreyed?: boolean;
  /** Shows that the row was clicked before it could be. */
  isAwaited?: boolean;
  onPress: () => void;
  /** Called for clicks on an inert row. */
  onEarlyPress?: () => void;
  /** Placed beside the row, since a button can't contain another control. */
  control?: ReactNode;
  children: ReactNode;
}

/** A row that moves to the other column when clicked. */
export function PickerRow({
  isInert,
  isGreyed = false,
  isAwaited = false,
  onPress,
  onEarlyPress,
  control,
  children,
}: PickerRowProps) {
  const press = () => (isInert ? onEarlyPress?.() : onPress());
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    press();
  };
  const row = (
    // biome-ignore lint/a11y/useSemanticElements: the caller's row may hold controls of its own.
    <div
      role="button"
      tabIndex={-1}
      data-list-row
      aria-disabled={isInert || undefined}
      aria-busy={isAwaited || undefined}
      className={classNames(styles.row, isGreyed && !isAwaited && styles.greyed)}
      onClick={press}
      onKeyDown={onKeyDown}
    >
      {children}
    </div>
  );
  if (!control) return row;
  return (
    <div className={styles.withControl}>
      {row}
      {control}
    </div>
  );
}
