import type * as Td from 'tdlib-types';
import { createStore } from '../../foundation/stores';
import type { MenuPoint } from './usePointMenu';

/** What a row's menu is opened for. */
export interface ChatMenuSubject {
  chat: Td.chat;
  /** The list that the row is shown in; its pin is that list's. */
  chatList: Td.ChatList;
  hideArchive?: boolean;
  hideAddToFolder?: boolean;
}

interface ChatMenuState {
  menu: (ChatMenuSubject & { point: MenuPoint }) | null;
  /** The chat that the user is asked about: whether to delete or to leave it. */
  removing: Td.chat | null;
  /** Why something that was asked of the list was not done. */
  failure: string | null;
}

/**
 * One menu, question and notice for all rows: messages elsewhere push a row out of the view, and these must not go
 * with it.
 */
export const useChatMenuStore = createStore<ChatMenuState>('telegram', () => ({
  menu: null,
  removing: null,
  failure: null,
}));

/** Shows an open menu's chat as its row has it now. */
export function updateMenuChat(chat: Td.chat): void {
  useChatMenuStore.setState(({ menu }) => (menu?.chat.id === chat.id ? { menu: { ...menu, chat } } : {}));
}

export function showListFailure(failure: string): void {
  useChatMenuStore.setState({ failure });
}
