import type { ComponentType } from 'react';

/** One page of the catalogue. */
export interface CatalogueEntry {
  /** Its address after the "#", and the name of its picture. */
  id: string;
  title: string;
  Content: ComponentType;
  /** Shown in a whole window, because its dialogs or menus cover the page. */
  isWindow?: boolean;
  /** The steps before the picture is taken, in order. */
  steps?: readonly Step[];
}

/** The pointer's action, and the accessible name or text of its target. */
export type Step = ['press' | 'rightPress' | 'hover', string];
