import type { NavigateFunction, NavigateOptions } from 'react-router';
import { useMainChatStore } from '../stores';
import { CLEAR_CHAT, chatPath } from './paths';

let navigateRouter: NavigateFunction | null = null;

/** Called by the router with its navigate function. Returns a function that unbinds it. */
export function bindNavigation(navigateFunction: NavigateFunction): () => void {
  navigateRouter = navigateFunction;
  return () => {
    if (navigateRouter === navigateFunction) navigateRouter = null;
  };
}

/** Goes to a path with its query string, from anywhere. */
export function navigate(to: string, options?: NavigateOptions): void {
  void navigateRouter?.(to, options);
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

/** Like `openChat`, after a click on a notification: the time makes every click a new location. */
export function openNotifiedChat(chatId: number | string): void {
  selectAndGo(chatId, `&notificationAt=${Date.now()}`);
}

/** Shows the main chat view without an open chat, for instance after leaving or deleting one. */
export function closeChat(): void {
  useMainChatStore.getState().clearMainSelectedChatId();
  navigate(chatPath(CLEAR_CHAT));
}
