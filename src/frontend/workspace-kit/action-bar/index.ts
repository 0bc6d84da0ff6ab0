/** What the lists and grids of the workspace screens share. */
export { ActionBar, type ActionBarProps } from './ActionBar';

/** How far above and below the visible area the chat and member grids lay out their cards, in pixels. */
export const GRID_OVERSCAN = 400;
