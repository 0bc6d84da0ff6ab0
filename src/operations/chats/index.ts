// The chats that a workspace manages: finding their supergroups, onboarding them, and the commands that change them.

export { ChatCommandRunner } from './chat-command-runner';
export { type ChatCommands, createChatCommands } from './chat-commands';
export { GroupCreation } from './group-creation';
export { onboardChatsCommand } from './onboarding';
export { createOrgChatIdResolver } from './org-chat-ids';
export type { SupergroupResolution } from './resolution';
export { MIN_BASIC_GROUP_ID, type SupergroupCandidate } from './reverse-resolver';
export { createSupergroupResolver, type SupergroupResolver } from './supergroup-resolver';
