/** The lazily loaded screens behind the routes. */
import { lazyScreen } from '../../foundation/ui';

/**
 * The screens that AppRoutes and MainLayout render, each behind a dynamic import that picks one
 * named export. AppsScreen and MarketplaceScreen share a module, so loading one brings the other's
 * code too.
 */
export const MainChatView = lazyScreen(async () => (await import('../../chats/screen')).MainChatView);

export const OrganizationDashboard = lazyScreen(
  async () => (await import('../../workspace/page')).OrganizationDashboard,
);

export const SettingsScreen = lazyScreen(async () => (await import('../../settings/screen')).SettingsScreen);

export const AppsScreen = lazyScreen(async () => (await import('../apps')).AppsScreen);

export const MarketplaceScreen = lazyScreen(async () => (await import('../apps')).MarketplaceScreen);
