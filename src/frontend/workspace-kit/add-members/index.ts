/** The dialog for adding people to a workspace, a subgroup or a Telegram chat. */
export { AddMembersFlow } from './AddMembersFlow';
