/*
 * Renders text in one of a fixed set of styles, choosing a matching element unless the caller
 * names one.
 */
import type { ElementType } from 'react';
import { classNames } from '../classNames';
import type { PolymorphicProps } from '../polymorphic';
import styles from './Text.module.css';

/**
 * The keys are also the permitted variants and the names of their style classes, so a new variant
 * needs an entry here and a class in the style sheet.
 */
const defaultElements = {
  caption: 'span',
  details: 'span',
  'body-small': 'p',
  'body-medium': 'p',
  'body-large': 'p',
  h1: 'h1',
  h2: 'h2',
  h3: 'h3',
  h4: 'h4',
} as const;

interface TextOwnProps {
  variant?: keyof typeof defaultElements;
  /** Overrides the variant's default weight. */
  weight?: 'regular' | 'medium' | 'semibold' | 'bold';
  color?: 'primary' | 'secondary' | 'tertiary';
  /** One line, truncated at the end of the text's own direction. A `bdi` inside would hide that direction. */
  truncate?: boolean;
}

export type TextProps<Element extends ElementType = 'span'> = PolymorphicProps<Element, TextOwnProps>;

export function Text<Element extends ElementType = 'span'>({
  as,
  variant = 'body-medium',
  weight,
  color = 'primary',
  truncate = false,
  className,
  ...rest
}: TextProps<Element>) {
  // Look and meaning can be set apart: `variant="h2"` with `as="p"` looks like a heading but does
  // not enter the page's outline.
  const Root: ElementType = as ?? defaultElements[variant];
  return (
    <Root
      dir={truncate ? 'auto' : undefined}
      className={classNames(
        styles.text,
        styles[variant],
        weight && styles[`weight-${weight}`],
        styles[`color-${color}`],
        truncate && styles.truncate,
        className,
      )}
      {...rest}
    />
  );
}
Text.displayName = 'Text';
