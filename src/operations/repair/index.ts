// When a basic group is upgraded, it gets a new chat. The repair moves the workspace's record to that chat;
// the coordinator decides when it runs.

export { createChatRepairCoordinator } from './coordinator';
export { createLegacyChatRepair, type LegacyChatRepair, type MembershipChatPlan } from './legacy-chat-repair';
export { createLegacyChatRepairRepository } from './repository';
