/** Brings Telegram groups into a workspace, and a workspace's chats into a subgroup. */
export { ChatOnboardingWizard, type ChatOnboardingWizardProps } from './ChatOnboardingWizard';
export * from './onboardingTexts';
