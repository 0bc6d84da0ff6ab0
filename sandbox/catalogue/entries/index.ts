import type { CatalogueEntry } from '../entry';
import { controls } from './controls';
import { foundations } from './foundations';
import { longTexts } from './long-texts';
import { pickers } from './pickers';
import { popups } from './popups';
import { signs } from './signs';

export const entries: readonly CatalogueEntry[] = [
  ...foundations,
  ...controls,
  ...signs,
  longTexts,
  ...popups,
  ...pickers,
];
