import { type Db, prepared, transaction } from '../../services/sqlite';
import { type ParsedChatList, parseChatList, storedFolderId } from './chat-lists';
import type { Loose, Td } from './td';

/** Names the primer's run that last loaded a list; null while none is known. */
export type HydrationGenerationOf = (list: Td.ChatList) => string | null;

/** One row for each chat and list that the chat is in. */
export interface ChatPositionsRepository {
  /** Stores the chat's place in one list; order 0 takes it out. A null generation leaves the stored one. */
  upsertPosition(
    chatId: string,
    position: Loose<Td.chatPosition>,
    now: number,
    hydrationGeneration: string | null,
  ): void;
  upsertMany(
    chatId: string,
    positions: readonly Loose<Td.chatPosition>[] | undefined,
    now: number,
    hydrationGenerationOf?: HydrationGenerationOf,
  ): void;
  deletePosition(chatId: string, list: unknown, now: number): void;
  /** The given chats, in their order, that the list does not hold. */
  findMissingSnapshotChatIds(list: ParsedChatList, chatIds: readonly string[]): string[];
  /**
   * Takes every chat out of the list that Telegram's complete snapshot of it does not name, and returns their
   * ids. `assertCurrent` may refuse the whole by throwing.
   */
  reconcileAuthoritativeSnapshot(
    list: ParsedChatList,
    snapshotChatIds: readonly string[],
    hydrationGeneration: string,
    assertCurrent?: () => void,
  ): string[];
}

export function createChatPositionsRepository(db: Db): ChatPositionsRepository {
  db.exec(
    'CREATE TEMP TABLE IF NOT EXISTS td_chat_reconcile_ids (chat_id TEXT PRIMARY KEY NOT NULL) WITHOUT ROWID',
  );
  const write = prepared(
    db,
    `INSERT INTO td_chat_positions
       (list_kind, folder_id, chat_id, is_pinned, order_key, pin_order_key, updated_at, hydration_generation)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (list_kind, folder_id, chat_id) DO UPDATE SET
       is_pinned = excluded.is_pinned, order_key = excluded.order_key, pin_order_key = excluded.pin_order_key,
       updated_at = excluded.updated_at, json_payload = NULL,
       hydration_generation = COALESCE(excluded.hydration_generation, hydration_generation)`,
  );
  const remove = prepared(
    db,
    'DELETE FROM td_chat_positions WHERE list_kind = ? AND folder_id = ? AND chat_id = ?',
  );
  const chatsOfList = prepared<{ chat_id: string }>(
    db,
    'SELECT chat_id FROM td_chat_positions WHERE list_kind = ? AND folder_id = ?',
  );
  const forgetSnapshot = prepared(db, 'DELETE FROM td_chat_reconcile_ids');
  const rememberSnapshot = prepared(
    db,
    'INSERT OR IGNORE INTO td_chat_reconcile_ids SELECT value FROM json_each(?)',
  );
  const confirm = prepared(
    db,
    `UPDATE td_chat_positions SET hydration_generation = ?
     WHERE list_kind = ? AND folder_id = ? AND chat_id IN (SELECT chat_id FROM td_chat_reconcile_ids)`,
  );
  const prune = prepared<{ chat_id: string }>(
    db,
    `DELETE FROM td_chat_positions
     WHERE list_kind = ? AND folder_id = ? AND chat_id NOT IN (SELECT chat_id FROM td_chat_reconcile_ids)
     RETURNING chat_id`,
  );

  const upsertPosition: ChatPositionsRepository['upsertPosition'] = (
    chatId,
    position,
    now,
    hydrationGeneration,
  ) => {
    const list = parseChatList(position.list);
    if (!list) return;
    const order = orderToInteger(position.order);
    if (order === 0n) {
      remove.run(list.listKind, storedFolderId(list), chatId);
      return;
    }
    write.run(
      list.listKind,
      storedFolderId(list),
      chatId,
      position.is_pinned ? 1 : 0,
      order,
      position.is_pinned ? order : null,
      now,
      hydrationGeneration,
    );
  };

  return {
    upsertPosition,
    upsertMany(chatId, positions, now, hydrationGenerationOf) {
      for (const position of positions ?? []) {
        const generation = position.list && hydrationGenerationOf?.(position.list);
        upsertPosition(chatId, position, now, generation ?? null);
      }
    },
    deletePosition(chatId, chatList) {
      const list = parseChatList(chatList);
      if (list) remove.run(list.listKind, storedFolderId(list), chatId);
    },
    findMissingSnapshotChatIds(list, chatIds) {
      if (chatIds.length === 0) return [];
      const known = new Set(
        chatsOfList.all(list.listKind, storedFolderId(list)).map(({ chat_id }) => chat_id),
      );
      return chatIds.filter((chatId) => !known.has(chatId));
    },
    reconcileAuthoritativeSnapshot(list, snapshotChatIds, hydrationGeneration, assertCurrent) {
      return transaction(db, () => {
        assertCurrent?.();
        const folderId = storedFolderId(list);
        forgetSnapshot.run();
        rememberSnapshot.run(JSON.stringify(snapshotChatIds));
        confirm.run(hydrationGeneration, list.listKind, folderId);
        const pruned = prune.all(list.listKind, folderId);
        forgetSnapshot.run();
        return pruned.map(({ chat_id }) => chat_id);
      });
    },
  };
}

/** Telegram's 64-bit order, which comes as text because a JavaScript number cannot hold it; 0 when unreadable. */
export function orderToInteger(order: unknown): bigint {
  if (typeof order === 'bigint') return inRange(order);
  if (typeof order === 'number') return Number.isFinite(order) ? inRange(BigInt(Math.trunc(order))) : 0n;
  if (typeof order !== 'string') return 0n;
  return /^\s*[+-]?\d+\s*$/.test(order) ? inRange(BigInt(order)) : 0n;
}

/** SQLite refuses to bind what does not fit its integers. */
function inRange(value: bigint): bigint {
  return BigInt.asIntN(64, value) === value ? value : 0n;
}
