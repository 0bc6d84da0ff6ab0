import { create } from 'zustand';

export const ACCOUNT_SWITCH_BLOCKED_MESSAGE =
  'Another account is still stored on this device. Clear the previous account from this device before switching accounts.';

export interface AccountSwitchBlockState {
  /** Why nobody can sign in on this device; null when nothing is in the way. */
  blockedMessage: string | null;
  setBlocked(message: string | null): void;
}

/** Registers no reset: it must outlive the sign-out that it causes. */
export const useAccountSwitchBlockStore = create<AccountSwitchBlockState>((set) => ({
  blockedMessage: null,
  setBlocked: (blockedMessage) => set({ blockedMessage }),
}));

export function setAccountSwitchBlock(message: string): void {
  useAccountSwitchBlockStore.getState().setBlocked(message);
}

export function clearAccountSwitchBlock(): void {
  useAccountSwitchBlockStore.getState().setBlocked(null);
}
