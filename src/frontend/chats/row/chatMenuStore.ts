import type * as Td from 'tdlib-types';
import { createStore } from '../../foundation/stores';
import type { MenuPoint } from './usePointMenu';

/** The chat that a row's menu was opened for. */
export interface ChatMenuSubject {
  chat: Td.chat;
  /** The list that contains the row; pins are separate for each list. */
  chatList: Td.ChatList;
  hideArchive?: boolean;
  hideAddToFolder?: boolean;
}

interface ChatMenuState {
  menu: (ChatMenuSubject & { point: MenuPoint }) | null;
  /** The chat that the user is asked to confirm deleting or leaving. */
  removing: Td.chat | null;
  /** The error message of a failed action. */
  failure: string | null;
}

/** Shared by all rows, so that it stays open when new messages push its row out of the view. */
export const useChatMenuStore = createStore<ChatMenuState>('telegram', () => ({
  menu: null,
  removing: null,
  failure: null,
}));

/** Updates the chat of an open menu with its row's current data. */
export function updateMenuChat(chat: Td.chat): void {
  useChatMenuStore.setState(({ menu }) => (menu?.chat.id === chat.id ? { menu: { ...menu, chat } } : {}));
}

export function showListFailure(failure: string): void {
  useChatMenuStore.setState({ failure });
}
