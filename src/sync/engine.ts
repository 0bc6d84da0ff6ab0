/*
 * Wires the sync parts of one account together and hands them back as one object. The account
 * database is built first because the projection writer and the avatar cache take it, and the
 * supervisor comes last because it takes all the others. Each call builds one set, so the
 * supervisor and the caller work on the same instances.
 */
import type { AccountContext } from '../core/account';
import type { FileAccessGuard } from '../core/files';
import type { Broadcasts } from '../core/ipc';
import type { Db } from '../services/sqlite';
import type { Clock } from '../shared/concurrency';
import { AccountDatabase } from './account-database';
import { AvatarCache } from './caches/avatar-cache';
import { GraphqlClient } from './graphql/client';
import { checkDatabase } from './integrity/database-check';
import { ProjectionWriter } from './projection/writer';
import type { SubscriptionState } from './realtime/status';
import type { CreateContactSync } from './supervisor/contact-sync';
import type { RestartHost } from './supervisor/database-rebuild';
import { SyncEventEmitter } from './supervisor/events';
import { type SyncReporter, silentReporter } from './supervisor/reporter';
import { SyncSupervisor } from './supervisor/supervisor';

export interface SyncEngineOptions {
  /**
   * Taken off the options object and called bare, so an implementation must not rely on `this`.
   */
  getDb(): Db;
  account: AccountContext;
  broadcasts: Broadcasts;
  files: Pick<FileAccessGuard, 'avatarCacheDir' | 'allowFile'>;
  restartHost: RestartHost;
  clock: Clock;
  /** The backend's GraphQL endpoint. */
  endpoint: string;
  reporter?: SyncReporter;
  createContactSync?: CreateContactSync;
  onSubscriptionStatus?(state: SubscriptionState): void;
}

/**
 * Inferred from the factory, so a part added to its return value or dropped from it changes this
 * type too.
 */
export type SyncEngine = ReturnType<typeof createSyncEngine>;

/** Makes everything that keeps the workspaces current. Nothing starts before `supervisor.setSession`. */
export function createSyncEngine(options: SyncEngineOptions) {
  const { getDb, account, broadcasts, files, clock, endpoint } = options;
  const database = new AccountDatabase(getDb, account);
  const writer = new ProjectionWriter(database, clock);
  const emitter = new SyncEventEmitter(broadcasts);
  const avatarCache = new AvatarCache({ account, database, clock, files });
  const gql = new GraphqlClient({ endpoint, accountLifecycle: account.accountLifecycle, clock });
  const supervisor = new SyncSupervisor({
    gql,
    account,
    database,
    writer,
    emitter,
    avatarCache,
    clock,
    restartHost: options.restartHost,
    reporter: options.reporter ?? silentReporter,
    createContactSync: options.createContactSync,
    // Calls getDb when a check runs, so the check uses the handle given at that moment, not one
    // captured during construction.
    checkDatabase: () => checkDatabase(getDb()),
    onSubscriptionStatus: options.onSubscriptionStatus ?? (() => {}),
  });
  return { database, writer, emitter, avatarCache, gql, supervisor };
}
