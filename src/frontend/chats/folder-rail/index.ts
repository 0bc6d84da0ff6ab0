/** The narrow column of chat folders. */
export { type ChatDrop, FolderRibbonVertical } from './FolderRibbonVertical';
