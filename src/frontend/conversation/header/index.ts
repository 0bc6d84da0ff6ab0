/** The top of a conversation: its title, its menu, and the dialogs that they open. */
export { ChatHeaderAndInfoPopups } from './ChatHeaderAndInfoPopups';
export { UserProfileDialog } from './UserProfileDialog';
