/*
 * Draws a dividing line as an `hr`, styled by one class each for direction, look and margin.
 */
import { classNames } from '../classNames';
import styles from './Separator.module.css';
import type { Spacing } from './spacing';

export interface SeparatorProps {
  orientation?: 'horizontal' | 'vertical';
  variant?: 'solid' | 'dashed' | 'glass';
  /** The margin on both sides of the line. */
  spacing?: 'none' | Exclude<Spacing, '4xl'>;
  className?: string;
}

/**
 * The orientation is also given as an ARIA attribute, since an `hr` counts as horizontal unless
 * told otherwise and the class alone says nothing to assistive technology.
 */
export function Separator({
  orientation = 'horizontal',
  variant = 'solid',
  spacing = 'md',
  className,
}: SeparatorProps) {
  return (
    <hr
      aria-orientation={orientation}
      className={classNames(
        styles.separator,
        styles[orientation],
        styles[variant],
        styles[`spacing-${spacing}`],
        className,
      )}
    />
  );
}
Separator.displayName = 'Separator';
