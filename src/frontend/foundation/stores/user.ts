import type * as Td from 'tdlib-types';
import { createStore } from './createStore';

interface UserState {
  /** The id of the signed-in Telegram user, as decimal text. */
  user_id: string | null;
  user: Td.user | null;
  setUserId(userId: string | null): void;
  setUser(user: Td.user | null): void;
}

export const useUserStore = createStore<UserState>('telegram', (set) => ({
  user_id: null,
  user: null,
  setUserId: (user_id) => set((state) => (state.user_id === user_id ? state : { user_id })),
  setUser: (user) => set({ user }),
}));
