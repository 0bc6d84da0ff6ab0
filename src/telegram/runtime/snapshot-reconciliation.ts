/*
 * Brings the stored rows of one chat list into line with a snapshot of ids in two phases: an
 * awaited backfill, then a synchronous commit that prunes. The returned boolean tells the caller
 * whether both went through; on false nothing has been pruned, though the backfill may already
 * have projected some chats. Changes are announced after the commit has returned, so a commit that
 * throws announces nothing.
 */
import type { AccountStoreGuard } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { errorName } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import {
  backfillSnapshotChats,
  createChatPositionsRepository,
  formatChatListKey,
  type ProjectionGateway,
  parseChatList,
  type TdChangeBus,
} from '../mirror';
import type { SendRequest } from '../requests';
import type { SnapshotReconciler } from './list-primer';

export interface SnapshotReconcilerOptions {
  db: Db;
  accountStore: AccountStoreGuard;
  send: SendRequest;
  changeBus: TdChangeBus;
  /** The gateway of this binding; null once it has been given up. */
  gateway: () => ProjectionGateway | null;
  /** Asked again after every wait. */
  isCurrent: () => boolean;
}

/**
 * Makes a stored chat list equal to Telegram's complete snapshot of it, while the gateway is paused: first the chats
 * that the mirror lacks are fetched, then the chats that have left the list are taken out.
 */
export function createSnapshotReconciler(options: SnapshotReconcilerOptions): SnapshotReconciler {
  const { db, accountStore, send, changeBus, gateway, isCurrent } = options;

  return async (chatList, hydrationGeneration, snapshotChatIds, batchCount) => {
    // A gateway that has been given up yields undefined here, so comparing with false turns away
    // that case as well as an overflow.
    if (!isCurrent() || gateway()?.hasOverflowed() !== false) return false;
    const listKey = parseChatList(chatList);
    if (!listKey) return false;
    const list = formatChatListKey(listKey.listKind, listKey.folderId);
    const positions = createChatPositionsRepository(db);
    const counts = { list, batch_count: batchCount, snapshot_count: snapshotChatIds.length };

    const backfill = await backfillSnapshotChats({
      isCurrent,
      listKey,
      snapshotChatIds,
      findMissingChatIds: positions.findMissingSnapshotChatIds,
      getChat: (chatId) => send('getChat', { chat_id: Number(chatId) }),
      // The gateway is looked up on every call, since it may be given up while a request is
      // awaited; null then reports that nothing could be projected.
      projectChatsWhilePaused: (chats) =>
        gateway()?.projectUpdatesWhilePaused(chats.map((chat) => ({ _: 'updateNewChat', chat }))) ?? null,
      onResolveError: (_chatId, error) =>
        logEvent('warn', 'td.snapshot_backfill.failed', { list, errorName: errorName(error) }),
    });
    if (!backfill.ok) {
      console.info('[td:catalog] reconciliation deferred', {
        event: 'tdlib.catalog.reconciliation_deferred',
        ...counts,
        backfilled_count: backfill.backfilled,
        missing_count: backfill.missing,
        reason: backfill.reason,
      });
      return false;
    }

    // Nothing is awaited from here on, so no other task can run between the pruning and its
    // announcement.
    const prunedIds = accountStore.commit(db, () =>
      positions.reconcileAuthoritativeSnapshot(listKey, snapshotChatIds, hydrationGeneration, () =>
        accountStore.assertActive(),
      ),
    );
    for (const chatId of prunedIds) changeBus.markChatChanged(chatId);
    if (prunedIds.length > 0) changeBus.markListChanged(list);
    // With 100 ids in the snapshot, 3 chats fetched and 2 pruned, projected_count is 100: it
    // counts the snapshot, not the fetches.
    console.info('[td:catalog] reconciliation complete', {
      event: 'tdlib.catalog.reconciliation_complete',
      ...counts,
      projected_count: snapshotChatIds.length,
      backfilled_count: backfill.backfilled,
      pruned_count: prunedIds.length,
    });
    return true;
  };
}
