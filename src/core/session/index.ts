export type {
  AccountResetResult,
  AccountStartupState,
  TelegramResetResult,
} from '../../shared/account-records';
export { AccountIpc, registerAccountIpc } from './channels';
export { AccountFiles, pendingResetRecovery, purgeLocalAccount } from './local-data';
export type { TelegramSession } from './partners';
export { markRendererResetPending, purgeLocalAccountTables } from './reset-markers';
