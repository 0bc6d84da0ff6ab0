/** Creating and editing chat folders, and adding a chat to one. */
export { AddToFolderDialog } from './AddToFolderDialog';
export { FolderEditor } from './FolderEditor';
