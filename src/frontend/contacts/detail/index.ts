/** One contact: its drawer, the dialogs that change it, and the pill and menu that stand for it in lists. */
export { AssignContactSubgroupDialog } from './AssignContactSubgroupDialog';
export { ContactDetailDrawer } from './ContactDetailDrawer';
export { ContactStatePill } from './ContactStatePill';
export { DeleteContactDialog } from './DeleteContactDialog';
export type { ContactIntent } from './intents';
export { contactRowMenuItems } from './rowMenu';
