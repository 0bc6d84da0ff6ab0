import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { classNames } from '../classNames';
import styles from './TwoColumnPicker.module.css';

export interface PickerRowProps {
  /** Its place in the list. */
  index: number;
  /** Pressing it does nothing for now. */
  isInert: boolean;
  /** Shows that the row can't be pressed. */
  isGreyed?: boolean;
  onPress: () => void;
  /** For a virtualised list, which draws its rows later than the component around it. */
  onDrawn?: () => void;
  /** Stands beside the row, since a button can hold no other control. */
  control?: ReactNode;
  children: ReactNode;
}

/** A row that moves to the other column when pressed. */
export function PickerRow({
  index,
  isInert,
  isGreyed = false,
  onPress,
  onDrawn,
  control,
  children,
}: PickerRowProps) {
  useLayoutEffect(() => onDrawn?.());
  const press = () => {
    if (!isInert) onPress();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    press();
  };
  const row = (
    // biome-ignore lint/a11y/useSemanticElements: the caller's row may hold controls of its own.
    <div
      role="button"
      tabIndex={0}
      data-picker-row={index}
      aria-disabled={isInert || undefined}
      className={classNames(styles.row, isGreyed && styles.greyed)}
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

/**
 * A pressed row leaves its list and takes the focus with it. This hands the focus to the row that has
 * moved up into its place, so that the next item is one key away.
 */
export function useFocusAfterMove() {
  const listRef = useRef<HTMLDivElement>(null);
  const pressedRow = useRef<number | null>(null);

  const handOverFocus = () => {
    if (pressedRow.current === null || document.activeElement !== document.body) return;
    const rows = [...(listRef.current?.querySelectorAll<HTMLElement>('[data-picker-row]') ?? [])];
    const wanted = rows.find((row) => Number(row.dataset.pickerRow) === pressedRow.current) ?? rows.at(-1);
    pressedRow.current = null;
    wanted?.focus({ preventScroll: true });
  };
  useLayoutEffect(handOverFocus);

  return {
    listRef,
    handOverFocus,
    rememberRow: (index: number) => {
      pressedRow.current = index;
    },
  };
}
