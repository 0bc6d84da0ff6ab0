/** The shared parts of the two showcase screens. */
import type { CSSProperties, ReactNode } from 'react';
import { SearchBar } from '../../foundation/ui';
import type { Tint } from './catalogue';
import styles from './showcase.module.css';

/** Sets the accent colour of a card and its content. */
export const tinted = (tint: Tint) => ({ '--tint': `var(--color-name-${tint})` }) as CSSProperties;

interface ShowcasePageProps {
  title: string;
  /** Shown at the end of the title's row. */
  action?: ReactNode;
  /**
   * Also the accessible name of the search field, so it should make sense when read alone.
   */
  searchPlaceholder: string;
  /**
   * Receives the search text; the screen keeps it and does the filtering, as the page has no state
   * of its own.
   */
  onSearch(text: string): void;
  children: ReactNode;
}

export function ShowcasePage({ title, action, searchPlaceholder, onSearch, children }: ShowcasePageProps) {
  return (
    <div className={styles.page}>
      <div className={styles.column}>
        <div className={styles.row}>
          <h1 className={styles.title}>{title}</h1>
          {action}
        </div>
        <SearchBar
          fullWidth
          aria-label={searchPlaceholder}
          placeholder={searchPlaceholder}
          onSearch={onSearch}
        />
        {children}
      </div>
    </div>
  );
}

interface CategoryChipsProps {
  /**
   * Used as keys as well as labels, so they must not repeat.
   */
  categories: readonly string[];
  selected: string;
  onSelect(category: string): void;
}

/**
 * The parent owns the selection, and a chip is marked as pressed only when it equals the selected
 * value. Clicking the pressed chip reports the same category again rather than clearing it; the
 * filter is lifted by choosing the chip for all categories.
 */
export function CategoryChips({ categories, selected, onSelect }: CategoryChipsProps) {
  return (
    <div className={styles.chips}>
      {categories.map((category) => (
        <button
          key={category}
          type="button"
          className={styles.chip}
          aria-pressed={category === selected}
          onClick={() => onSelect(category)}
        >
          {category}
        </button>
      ))}
    </div>
  );
}
