import type { ComponentPropsWithRef, ElementType } from 'react';

/** Properties of a component that renders `as` in its own element's place and hands the rest through. */
export type PolymorphicProps<Element extends ElementType, Own> = Own & {
  /** The element or component rendered in place of the default one. */
  as?: Element;
  /** Extra style classes, which win over the component's own. */
  className?: string;
} & Omit<ComponentPropsWithRef<Element>, keyof Own | 'as' | 'className'>;
