export {
  AccountIpc,
  type AccountIpcOptions,
  type AccountStartupState,
  registerAccountIpc,
} from './account-ipc';
export type { AccountResetResult, ResetIntent } from './account-reset';
export { AccountFiles, pendingResetRecovery, purgeLocalAccount } from './local-data';
export type { TelegramResetResult, TelegramSession, WorkspaceSession } from './partners';
export { markRendererResetPending, purgeLocalAccountTables } from './reset-markers';
