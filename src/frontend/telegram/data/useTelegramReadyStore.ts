import { createStore } from '../../foundation/stores';

interface TelegramReadyState {
  /** The account's start-up has reported that Telegram can be used. */
  telegramReady: boolean;
  setTelegramReady(telegramReady: boolean): void;
}

export const useTelegramReadyStore = createStore<TelegramReadyState>('telegram', (set) => ({
  telegramReady: false,
  setTelegramReady: (telegramReady) => set({ telegramReady }),
}));
