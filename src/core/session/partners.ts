import type { TelegramResetResult } from '../../shared/account-records';

/** What the account's session needs of the Telegram half. */
export interface TelegramSession {
  isAuthorized(): boolean;
  /** Asks Telegram who is signed in. */
  invokeDirect(method: 'getMe'): Promise<unknown>;
  /** Begins to mirror the account's Telegram into the database. */
  startAccountProjection(): void;
  stopAccountProjection(): void;
  /** Logs out, or destroys the local session, and removes Telegram's folders and key. */
  resetAccount(): Promise<TelegramResetResult>;
}

/** What the account's session needs of the workspace half. */
export interface WorkspaceSession {
  /** Resolves when the workspaces are there; at once while offline. */
  setSession(session: { idToken: string }): Promise<unknown>;
  clearSession(): Promise<unknown>;
}
