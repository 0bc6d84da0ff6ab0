import { createStore } from './createStore';

interface MainChatState {
  /** The chat open in the main chat view. */
  mainSelectedChatId: number | null;
  /** How often a chat was opened, including reopening the current one. */
  selectionCount: number;
  setMainSelectedChatId(chatId: number): void;
  clearMainSelectedChatId(): void;
}

export const useMainChatStore = createStore<MainChatState>('account', (set) => ({
  mainSelectedChatId: null,
  selectionCount: 0,
  setMainSelectedChatId: (mainSelectedChatId) =>
    set(({ selectionCount }) => ({ mainSelectedChatId, selectionCount: selectionCount + 1 })),
  clearMainSelectedChatId: () => set({ mainSelectedChatId: null }),
}));
