// A basic group that is upgraded becomes another chat. The repair moves the workspace's record over to it; the
// coordinator decides when it looks.

export { createChatRepairCoordinator } from './coordinator';
export { createLegacyChatRepair, type LegacyChatRepair, type MembershipChatPlan } from './legacy-chat-repair';
export { createLegacyChatRepairRepository } from './repository';
