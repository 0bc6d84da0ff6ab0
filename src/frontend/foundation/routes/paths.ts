export const paths = {
  chats: '/',
  workspace: '/organizations',
  apps: '/apps',
  marketplace: '/marketplace',
  settings: '/settings',
  telegramSignIn: '/telegram-sign-in',
  signIn: '/signin',
  signUp: '/signup',
} as const;

/** The path of the screen that is shown, without its query string. */
export const shownPath = () => location.hash.slice(1).split('?')[0] || paths.chats;

/** The value of the `chatId` parameter that closes the open chat. */
export const CLEAR_CHAT = 'clear';

export function chatPath(chatId: number | string): string {
  return `${paths.chats}?chatId=${encodeURIComponent(chatId)}`;
}

export function settingsPath(section?: string): string {
  return section ? `${paths.settings}?section=${encodeURIComponent(section)}` : paths.settings;
}
