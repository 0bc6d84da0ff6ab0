import type { NavigateFunction, NavigateOptions } from 'react-router';
import { useMainChatStore } from '../stores';
import { leaveText } from '../ui';
import { CLEAR_CHAT, chatPath, paths, shownPath } from './paths';
import { always, noteUserAction, type UserStays } from './whileUserStays';

let navigateRouter: NavigateFunction | null = null;

/** Called by the router with its navigate function. Returns a function that unbinds it. */
export function bindNavigation(navigateFunction: NavigateFunction): () => void {
  navigateRouter = navigateFunction;
  return () => {
    if (navigateRouter === navigateFunction) navigateRouter = null;
  };
}

/** Goes to a path with its query string, from anywhere. */
export function navigate(to: string, when: UserStays, options?: NavigateOptions): void {
  if (!when()) return;
  if (to.split('?')[0] !== shownPath()) leaveText(); // another screen may take a moment to open
  void navigateRouter?.(to, options);
}

/** Returns whether the user was taken to the chat. */
function selectAndGo(chatId: number | string, when: UserStays, query = ''): boolean {
  const id = Number(chatId);
  if (!Number.isFinite(id) || !when()) return false;
  useMainChatStore.getState().setMainSelectedChatId(id);
  navigate(chatPath(id) + query, always);
  return true;
}

/**
 * Shows a chat in the main chat view, and returns whether it did. An id that is not a number does nothing.
 */
export function openChat(chatId: number | string, when: UserStays): boolean {
  return selectAndGo(chatId, when);
}

/** Like `openChat`, after a click on a notification: the time makes every click a new location. */
export function openNotifiedChat(chatId: number | string): void {
  noteUserAction();
  selectAndGo(chatId, always, `&notificationAt=${Date.now()}`);
}

/** Closes a chat that the user has left or deleted, if it is open. Other screens stay as they are. */
export function closeChat(chatId: number): void {
  const store = useMainChatStore.getState();
  if (store.mainSelectedChatId !== chatId) return;
  store.clearMainSelectedChatId();
  if (shownPath() === paths.chats) navigate(chatPath(CLEAR_CHAT), always);
}
