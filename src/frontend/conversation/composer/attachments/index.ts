/** The files of a draft: adding them, and the tray that shows them. */
export { AttachmentTray } from './AttachmentTray';
export { useAttachedFiles } from './draftAttachments';
export { attachChosenFile, attachVoiceNote, awaitVoiceNote } from './incomingFiles';
export { usePasteAndDrop } from './usePasteAndDrop';
