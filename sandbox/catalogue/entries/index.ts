/*
 * Joins the entries of all groups into one list, in the order written here; `longTexts` is a
 * single entry and so goes in without a spread.
 */
import type { CatalogueEntry } from '../entry';
import { controls } from './controls';
import { dialogs } from './dialogs';
import { foundations } from './foundations';
import { frames } from './frames';
import { longTexts } from './long-texts';
import { messages } from './messages';
import { pickers } from './pickers';
import { popups } from './popups';
import { signs } from './signs';

export const entries: readonly CatalogueEntry[] = [
  ...foundations,
  ...controls,
  ...signs,
  ...frames,
  longTexts,
  ...popups,
  ...dialogs,
  ...pickers,
  ...messages,
];
