/** The one dialog through which people are added: to a workspace, a subgroup or a Telegram chat. */
export { AddMembersFlow, type AddMembersFlowProps } from './AddMembersFlow';
