/*
 * Gathers the account's modules behind one import and builds the objects that services share. The
 * store guard receives the very lifecycle that the context exposes, so a lock set there also
 * governs writes made through the guard. The drain receives only the clock and is not tied to the
 * lifecycle here.
 */
import { type Clock, systemClock } from '../../shared/concurrency';
import { AccountLifecycle } from './lifecycle';
import { AccountStoreGuard } from './store';
import { TaskDrainController } from './task-drain';

export type { AccountLifecycleState } from '../../shared/account-records';
export { accountFolders } from './folders';
export {
  AccountLifecycle,
  identityPendingError,
  switchRequiresLogoutError,
} from './lifecycle';
export * from './owner';
export { AccountStoreGuard } from './store';
export {
  accountTelegramTables,
  accountWorkspaceTables,
  contactCacheTables,
  contactTables,
} from './tables';
export { TaskDrainController } from './task-drain';

/** The account's session as every service sees it: made once at start-up and handed on. */
export interface AccountContext {
  accountLifecycle: AccountLifecycle;
  accountStore: AccountStoreGuard;
  taskDrain: TaskDrainController;
}

/**
 * Each call makes a separate session that starts locked, so services with different contexts would
 * not see each other's locks.
 */
export function createAccountContext(clock: Clock = systemClock): AccountContext {
  const accountLifecycle = new AccountLifecycle();
  return {
    accountLifecycle,
    accountStore: new AccountStoreGuard(accountLifecycle),
    taskDrain: new TaskDrainController(clock),
  };
}
