export type { AccountResetResult } from './account-reset';
export { AccountIpc, type AccountStartupState, registerAccountIpc } from './channels';
export { AccountFiles, pendingResetRecovery, purgeLocalAccount } from './local-data';
export type { TelegramResetResult, TelegramSession } from './partners';
export { markRendererResetPending, purgeLocalAccountTables } from './reset-markers';
