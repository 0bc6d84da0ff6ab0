/** What the user has chosen and what the account allows: settings, appearance, Premium and the colours of names. */
export { type AppearancePreferences, useAppearanceStore } from './appearance';
export * from './disableSharing';
export * from './nameColors';
export * from './PremiumBadge';
export * from './premium';
export * from './premiumFeatures';
export * from './settingsStores';
