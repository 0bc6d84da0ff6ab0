/** A message or an album as a row of a list: its layout, its live data and its menu. */
export { AlbumGrid } from './AlbumGrid';
export type { InlineKeyboardState } from './InlineKeyboardMarkup';
export { MessageRow } from './MessageRow';
export { isServiceMessage } from './serviceTexts';
export { SIGHT } from './useMessageBubbleData';
