/** One contact: its drawer, the dialogs that change it, and its pill and menu in lists. */
export { AssignContactSubgroupDialog } from './AssignContactSubgroupDialog';
export { ContactDetailDrawer } from './ContactDetailDrawer';
export { ContactStatePill } from './ContactStatePill';
export { DeleteContactDialog } from './DeleteContactDialog';
export type { ContactIntent } from './intents';
export { dropNoteDrafts, unsentWordsAbout } from './noteDrafts';
export { contactRowMenuItems } from './rowMenu';
