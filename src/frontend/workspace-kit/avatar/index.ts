/** The avatars of workspaces and subgroups. */
export { avatarInitials as nameInitials } from '../../foundation/avatars';
export { WORKSPACE_COLORS, WORKSPACE_ICONS } from './avatarChoices';
export { AvatarTile, OrganizationAvatar } from './OrganizationAvatar';
export { workspacePictureUrl } from './workspacePictureUrl';
