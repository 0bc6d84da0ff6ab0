/** The title bar's way to select, create, edit and delete workspaces, and to answer invitations. */
export { WorkspaceSwitcherButton } from './WorkspaceSwitcherButton';
