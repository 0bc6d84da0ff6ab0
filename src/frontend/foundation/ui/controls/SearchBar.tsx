/*
 * Draws a text input with a search glyph and an optional clear button. The owner keeps the text:
 * changes go out through the callbacks, and clearing only calls `onClear`, so the text stays until
 * the owner passes an empty `value`. The button needs a non-empty string, so an input without
 * `value` never shows it.
 */
import type { ChangeEvent, ComponentPropsWithRef } from 'react';
import { Close, Search } from '../../icons';
import { classNames } from '../classNames';
import styles from './SearchBar.module.css';

export interface SearchBarProps extends Omit<ComponentPropsWithRef<'input'>, 'type'> {
  /** Called with the text on every change, after `onChange`. */
  onSearch?: (text: string) => void;
  fullWidth?: boolean;
  /** Shows a clear button while `value` is not empty. */
  showClearButton?: boolean;
  /** Called by the clear button; the owner resets `value`. */
  onClear?: () => void;
}

export function SearchBar({
  placeholder = 'Search',
  onSearch,
  onChange,
  fullWidth = false,
  showClearButton = false,
  onClear,
  value,
  className,
  ...rest
}: SearchBarProps) {
  // `onChange` and `onSearch` are both taken out of the props, so `rest` can't replace this
  // handler on the input.
  const change = (event: ChangeEvent<HTMLInputElement>) => {
    onChange?.(event);
    onSearch?.(event.target.value);
  };
  return (
    <div className={classNames(styles.searchBar, fullWidth && styles.fullWidth, className)}>
      <span className={styles.glyph} aria-hidden="true">
        <Search size={18} />
      </span>
      <input
        type="text"
        enterKeyHint="search"
        className={styles.input}
        placeholder={placeholder}
        value={value}
        onChange={change}
        {...rest}
      />
      {showClearButton && typeof value === 'string' && value !== '' && (
        <button
          type="button"
          className={styles.clear}
          aria-label="Clear search"
          onClick={({ currentTarget }) => {
            // This button is removed once `value` is empty, and focus left on it would be lost.
            currentTarget.parentElement!.querySelector('input')!.focus(); // for the next search
            onClear?.();
          }}
        >
          <Close size={16} />
        </button>
      )}
    </div>
  );
}
SearchBar.displayName = 'SearchBar';
