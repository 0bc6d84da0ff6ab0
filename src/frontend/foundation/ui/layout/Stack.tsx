/*
 * Lays out children in a row or column by turning each layout prop into a style class. Children
 * arrive in `rest` with the other attributes and are passed straight to the root element.
 */
import type { ElementType } from 'react';
import { classNames } from '../classNames';
import type { PolymorphicProps } from '../polymorphic';
import styles from './Stack.module.css';
import type { Spacing } from './spacing';

interface StackOwnProps {
  direction?: 'row' | 'row-reverse' | 'column' | 'column-reverse';
  /** The gap between the children. */
  spacing?: Spacing;
  align?: 'start' | 'center' | 'end' | 'stretch' | 'baseline';
  justify?: 'start' | 'center' | 'end' | 'space-between' | 'space-around' | 'space-evenly';
  /** Lets the children wrap onto further lines. */
  wrap?: boolean;
}

export type StackProps<Element extends ElementType = 'div'> = PolymorphicProps<Element, StackOwnProps>;

/**
 * `align` and `justify` have no default: when left out they add no class, and the style sheet's
 * base rule decides. With `justify="space-between"` the class is `justify-space-between`.
 */
export function Stack<Element extends ElementType = 'div'>({
  as,
  direction = 'column',
  spacing = 'md',
  align,
  justify,
  wrap = false,
  className,
  ...rest
}: StackProps<Element>) {
  // An `as` from the caller replaces the `div` without changing the classes.
  const Root: ElementType = as ?? 'div';
  return (
    <Root
      className={classNames(
        styles.stack,
        styles[direction],
        styles[`spacing-${spacing}`],
        align && styles[`align-${align}`],
        justify && styles[`justify-${justify}`],
        wrap && styles.wrap,
        className,
      )}
      {...rest}
    />
  );
}
Stack.displayName = 'Stack';
