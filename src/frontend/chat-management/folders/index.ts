/** Creating and editing chat folders, and putting a chat into one. */
export { AddToFolderDialog, type AddToFolderDialogProps } from './AddToFolderDialog';
export { FolderEditor } from './FolderEditor';
