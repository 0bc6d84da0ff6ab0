import type { ComponentType } from 'react';

/** One page of the catalogue. */
export interface CatalogueEntry {
  /** Its address after the "#", and the name of its picture. */
  id: string;
  title: string;
  Content: ComponentType;
  /** What floats above the page is shown in a whole window. */
  isWindow?: boolean;
  /** What is done, in this order, before the picture is taken. */
  steps?: readonly Step[];
}

/** What the pointer does, and the accessible name or the text of what it does it to. */
export type Step = ['press' | 'rightPress' | 'hover', string];
