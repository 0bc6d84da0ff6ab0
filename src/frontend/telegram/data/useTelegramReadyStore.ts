import { createStore } from '../../foundation/stores';

interface TelegramReadyState {
  /** Whether Telegram can be used, as reported by the account's start-up. */
  telegramReady: boolean;
  setTelegramReady(telegramReady: boolean): void;
}

export const useTelegramReadyStore = createStore<TelegramReadyState>('telegram', (set) => ({
  telegramReady: false,
  setTelegramReady: (telegramReady) => set({ telegramReady }),
}));
