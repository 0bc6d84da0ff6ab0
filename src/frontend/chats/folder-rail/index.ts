/** The narrow column of chat folders. */
export { type ChatDrop, FolderRibbonVertical } from './FolderRibbonVertical';
export { useRailExpansion } from './useRailExpansion';
