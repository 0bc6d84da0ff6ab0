/** The editor of a group's settings, and the dialogs that promote or restrict one member. */

export { EditGroup, type GroupSettingsViewKey } from './EditGroup';
export { AdminRights } from './members/AdminRights';
export { hasTitles } from './members/adminStatus';
export { RestrictUserDialog } from './members/RestrictUserDialog';
export { canRestrictMembersOf } from './members/restrictions';
export { permissionsCountLabel } from './permissions/permissions';
export { reactionChoiceOf } from './reactions/reactions';
