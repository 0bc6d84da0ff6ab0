import type { AccountStoreGuard } from '../../core/account';
import { type Db, prepared } from '../../services/sqlite';
import { codedError } from '../../shared/coded-error';
import type { Clock } from '../../shared/concurrency';
import { parseRecord } from '../../shared/records';
import { createChatsRepository } from '../mirror';
import type { SendRequest } from '../requests';
import type { EntityFetcher } from '../runtime';

/** How long a stored entity counts as fresh. */
const FRESH_MS = 30_000;

/** What fetches entities from Telegram into the mirror. */
export type EntitySource = Pick<
  EntityFetcher,
  'primeChat' | 'primeBasicGroup' | 'primeBasicGroupFullInfo' | 'primeSupergroup' | 'primeSupergroupFullInfo'
>;

interface StoredEntity {
  raw_json: string | null;
  updated_at: number;
}

interface ProjectedKind {
  select: string;
  /** Fetches the entity; null when Telegram did not give it. */
  prime(source: EntitySource, id: number): Promise<unknown>;
}

const selectFrom = (table: string, key: string) =>
  `SELECT raw_json, updated_at FROM ${table} WHERE ${key} = ?`;

const projectedKinds = new Map<string, ProjectedKind>([
  [
    'chat',
    {
      select: selectFrom('td_chats', 'chat_id'),
      async prime(source, chatId) {
        const primed = await source.primeChat({ chatId });
        if (!primed.ok) throw codedError('CHAT_UNAVAILABLE');
        return primed.chat;
      },
    },
  ],
  [
    'basicGroup',
    {
      select: selectFrom('td_basic_groups', 'basic_group_id'),
      prime: (source, basicGroupId) => source.primeBasicGroup({ basicGroupId }),
    },
  ],
  [
    'basicGroupFullInfo',
    {
      select: selectFrom('td_basic_group_full_info', 'basic_group_id'),
      prime: (source, basicGroupId) => source.primeBasicGroupFullInfo({ basicGroupId }),
    },
  ],
  [
    'supergroup',
    {
      select: selectFrom('td_supergroups', 'supergroup_id'),
      prime: (source, supergroupId) => source.primeSupergroup({ supergroupId }),
    },
  ],
  [
    'supergroupFullInfo',
    {
      select: selectFrom('td_supergroup_full_info', 'supergroup_id'),
      prime: (source, supergroupId) => source.primeSupergroupFullInfo({ supergroupId }),
    },
  ],
]);

export interface EntityLoaderOptions {
  /** Sends a request in the account's name. */
  send: SendRequest;
  source: EntitySource;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  getDb: () => Db;
  clock: Clock;
  /** When this process began: entities stored earlier hold file numbers that are no longer valid. */
  startedAt: number;
}

const readStored = (db: Db, kind: ProjectedKind, id: number) =>
  prepared<StoredEntity>(db, kind.select).get(String(id));

/** The entity as the mirror has it while that is fresh, else null. Fails for a chat that the account cannot open. */
export function readFreshEntity(
  {
    account,
    clock,
    getDb,
    startedAt,
  }: Pick<EntityLoaderOptions, 'account' | 'clock' | 'getDb' | 'startedAt'>,
  kind: string,
  id: number,
): unknown {
  account.assertActive();
  if (!Number.isSafeInteger(id)) throw codedError('INVALID_ENTITY_ID');
  const projected = projectedKinds.get(kind);
  if (!projected) return null;
  const db = getDb();
  if (kind === 'chat' && createChatsRepository(db).getAccessState(String(id)).accessState === 'unavailable') {
    throw codedError('CHAT_UNAVAILABLE');
  }
  const stored = readStored(db, projected, id);
  const isFresh = stored && stored.updated_at >= Math.max(startedAt, clock.now() - FRESH_MS + 1);
  return isFresh ? parseRecord(stored.raw_json) : null;
}

/**
 * When Telegram last sent an update about the chat's supergroup, such as after a promotion; null for one that
 * is not stored.
 */
export function supergroupToldAt(db: Db, chatId: number): number | null {
  const row = prepared<{ told_at: number | null }>(
    db,
    `SELECT max(coalesce(groups.updated_at, 0), coalesce(infos.updated_at, 0)) AS told_at FROM td_chats AS chats
     LEFT JOIN td_supergroups AS groups USING (supergroup_id)
     LEFT JOIN td_supergroup_full_info AS infos USING (supergroup_id)
     WHERE chats.chat_id = ?`,
  ).get(String(chatId));
  return row?.told_at ?? null;
}

/** Fetches the entity from Telegram, groups and chats through the mirror. */
export async function fetchEntity(
  { getDb, send, source }: Pick<EntityLoaderOptions, 'getDb' | 'send' | 'source'>,
  kind: string,
  id: number,
): Promise<unknown> {
  if (kind === 'userFullInfo') return send('getUserFullInfo', { user_id: id });
  const projected = projectedKinds.get(kind);
  if (!projected) throw codedError('INVALID_ENTITY_KIND');
  const primed = await projected.prime(source, id);
  const entity = parseRecord(readStored(getDb(), projected, id)?.raw_json) ?? primed;
  if (!entity) throw codedError('ENTITY_UNAVAILABLE');
  return entity;
}
