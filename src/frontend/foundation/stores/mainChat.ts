import { createStore } from './createStore';

export interface MainChatState {
  /** The chat open in the main chat view. */
  mainSelectedChatId: number | null;
  setMainSelectedChatId(chatId: number): void;
  clearMainSelectedChatId(): void;
}

export const useMainChatStore = createStore<MainChatState>('account', (set) => ({
  mainSelectedChatId: null,
  setMainSelectedChatId: (mainSelectedChatId) => set({ mainSelectedChatId }),
  clearMainSelectedChatId: () => set({ mainSelectedChatId: null }),
}));
