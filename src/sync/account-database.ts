import type { AccountContext } from '../core/account';
import type { Db } from '../services/sqlite';

/** The database as account data may be touched: only while the account is active, else the call fails. */
export class AccountDatabase {
  constructor(
    private readonly getDb: () => Db,
    private readonly account: Pick<AccountContext, 'accountStore'>,
  ) {}

  read<T>(work: (db: Db) => T): T {
    return this.account.accountStore.read(this.getDb(), work);
  }

  /** One transaction, committed whole or not at all; inside another it becomes a savepoint. */
  commit<T>(work: (db: Db) => T): T {
    return this.account.accountStore.commit(this.getDb(), work);
  }
}
