/** Imports Telegram groups into a workspace, and adds a workspace's chats to a subgroup. */
export { ChatOnboardingWizard } from './ChatOnboardingWizard';
export * from './onboardingTexts';
