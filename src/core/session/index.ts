export { AccountIpc, type AccountStartupState, registerAccountIpc } from './account-ipc';
export type { AccountResetResult } from './account-reset';
export { AccountFiles, pendingResetRecovery, purgeLocalAccount } from './local-data';
export type { TelegramResetResult, TelegramSession } from './partners';
export { markRendererResetPending, purgeLocalAccountTables } from './reset-markers';
