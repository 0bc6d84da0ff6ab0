import { useMainChatStore } from '../stores';
import { CLEAR_CHAT, chatPath } from './paths';

export interface NavigateOptions {
  /** Replaces the current history entry instead of adding one. */
  replace?: boolean;
}

/** Goes to a path with its query string. Works outside React: the router follows the window's history. */
export function navigate(to: string, { replace = false }: NavigateOptions = {}): void {
  const index = Number(history.state?.idx ?? 0);
  // The router's own form of an entry; the new key makes a visit to the same address count as a navigation.
  const entry = { usr: null, key: crypto.randomUUID(), idx: replace ? index : index + 1 };
  if (replace) history.replaceState(entry, '', `#${to}`);
  else history.pushState(entry, '', `#${to}`);
  window.dispatchEvent(new PopStateEvent('popstate', { state: entry }));
}

function selectAndGo(chatId: number | string, query = ''): void {
  const id = Number(chatId);
  if (!Number.isFinite(id)) return;
  useMainChatStore.getState().setMainSelectedChatId(id);
  navigate(chatPath(id) + query);
}

/** Shows a chat in the main chat view. An id that is not a number does nothing. */
export function openChat(chatId: number | string): void {
  selectAndGo(chatId);
}

/** The same after a click on a notification: the time makes every click a new address. */
export function openNotifiedChat(chatId: number | string): void {
  selectAndGo(chatId, `&notificationAt=${Date.now()}`);
}

/** Shows the main chat view with no chat open, as after leaving or deleting one. */
export function closeChat(): void {
  useMainChatStore.getState().clearMainSelectedChatId();
  navigate(chatPath(CLEAR_CHAT));
}
