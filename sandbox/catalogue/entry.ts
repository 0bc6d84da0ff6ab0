import type { ComponentType } from 'react';

/** One page of the catalogue. */
export interface CatalogueEntry {
  /** Its address after the "#", and the name of its picture. */
  id: string;
  title: string;
  Content: ComponentType;
  /** What floats above the page is shown in a whole window. */
  isWindow?: boolean;
  /** Accessible names or texts of what is pressed, in this order, before the picture is taken. */
  press?: readonly string[];
  /** The accessible name of what the pointer then rests on. */
  hover?: string;
}
