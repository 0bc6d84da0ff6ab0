/*
 * Wraps content in an element of the caller's choice and limits its width through style classes.
 * The props only select classes, such as `max-lg` and `padding-md` by default, so each permitted
 * value needs its class in the style sheet.
 */
import type { ElementType } from 'react';
import { classNames } from '../classNames';
import type { PolymorphicProps } from '../polymorphic';
import styles from './Container.module.css';
import type { Spacing } from './spacing';

interface ContainerOwnProps {
  maxWidth?: 'sm' | 'md' | 'lg' | 'xl' | '2xl' | 'full';
  padding?: 'none' | Spacing;
  /** Equal margins on both sides. */
  center?: boolean;
}

export type ContainerProps<Element extends ElementType = 'div'> = PolymorphicProps<
  Element,
  ContainerOwnProps
>;

export function Container<Element extends ElementType = 'div'>({
  as,
  maxWidth = 'lg',
  padding = 'md',
  center = true,
  className,
  ...rest
}: ContainerProps<Element>) {
  // `as` is taken out of `rest` and so never reaches the element as an attribute.
  const Root: ElementType = as ?? 'div';
  return (
    <Root
      className={classNames(
        styles.container,
        styles[`max-${maxWidth}`],
        styles[`padding-${padding}`],
        center && styles.center,
        className,
      )}
      {...rest}
    />
  );
}
Container.displayName = 'Container';
