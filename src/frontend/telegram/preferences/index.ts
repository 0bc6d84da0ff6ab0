/** The user's settings and what the account allows: preferences, appearance, Premium and name colours. */
export { useAppearanceStore } from './appearance';
export * from './disableSharing';
export * from './nameColors';
export * from './PremiumBadge';
export * from './premium';
export * from './premiumFeatures';
export * from './settingsStores';
