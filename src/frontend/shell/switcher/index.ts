/** The title bar's menu to select, create, edit and delete workspaces, and to respond to invitations. */
export { WorkspaceSwitcherButton } from './WorkspaceSwitcherButton';
