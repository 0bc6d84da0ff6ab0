import { create } from 'zustand';

export const ACCOUNT_SWITCH_BLOCKED_MESSAGE =
  'Another account is still stored on this device. Clear the previous account from this device before switching accounts.';

interface AccountSwitchBlockState {
  /** Why nobody can sign in on this device; null when sign-in is allowed. */
  blockedMessage: string | null;
  setBlocked(message: string | null): void;
}

/** Not reset at sign-out: the state must outlive the sign-out that it causes. */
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
