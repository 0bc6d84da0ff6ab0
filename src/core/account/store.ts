import type { Db } from '../../services/sqlite';
import type { AccountLifecycle } from './lifecycle';

/** Reads and writes of account data that only happen while the account is active. */
export class AccountStoreGuard {
  constructor(private readonly lifecycle: AccountLifecycle) {}

  assertActive(): void {
    this.lifecycle.assertActive();
  }

  read<T>(db: Db, fn: (db: Db) => T): T {
    this.lifecycle.assertActive();
    return fn(db);
  }

  /** One transaction in which the account is active from the check to the commit. */
  commit<T>(db: Db, fn: (db: Db) => T): T {
    return this.lifecycle.transaction(db, fn);
  }
}
