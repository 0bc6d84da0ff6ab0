import type { ComponentPropsWithRef, ElementType } from 'react';

/** Props of a component that can be rendered as another element, with that element's own props. */
export type PolymorphicProps<Element extends ElementType, Own> = Own & {
  /** The element or component to render instead of the default one. */
  as?: Element;
  /** Extra class names, which override the component's own. */
  className?: string;
} & Omit<ComponentPropsWithRef<Element>, keyof Own | 'as' | 'className'>;
