/** The files of a draft: adding them, and the tray that shows them. */
export { AttachmentTray } from './AttachmentTray';
export { allowPaths, useAttachedFiles } from './draftAttachments';
export { attachChosenFile } from './incomingFiles';
export { usePasteAndDrop } from './usePasteAndDrop';
