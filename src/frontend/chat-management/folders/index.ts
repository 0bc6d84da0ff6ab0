/** Creating and editing chat folders, and adding a chat to one. */
export { AddToFolderDialog, type AddToFolderDialogProps } from './AddToFolderDialog';
export { FolderEditor } from './FolderEditor';
