import { mapBounded } from '../../shared/concurrency';
import { isRecord } from '../../shared/records';
import type { ParsedChatList } from './chat-lists';
import type { FlushResult } from './gateway';
import { typeName } from './td';

const DEFAULT_CONCURRENCY = 8;

export interface BackfillResult {
  ok: boolean;
  /** Chats that Telegram has returned. */
  backfilled: number;
  /** Chats of the snapshot that the list still lacks. */
  missing: number;
  reason:
    | null
    | 'stale'
    | 'projection-flush-failed'
    | 'projection-overflow'
    | 'resolve-failed'
    | 'projection-incomplete';
}

export interface BackfillOptions {
  /** Asked again after every wait. */
  isCurrent: () => boolean;
  listKey: ParsedChatList;
  snapshotChatIds: readonly string[];
  /** Those of the given chats that the list lacks. */
  findMissingChatIds: (list: ParsedChatList, chatIds: readonly string[]) => string[];
  /** Asks Telegram for one chat. */
  getChat: (chatId: string) => Promise<unknown>;
  projectChatsWhilePaused: (chats: readonly object[]) => FlushResult | null;
  onResolveError?: (chatId: string, error: unknown) => void;
  concurrency?: number;
}

/** Fetches and stores the chats that a list's complete snapshot names and the mirror lacks, while the gateway is paused. */
export async function backfillSnapshotChats(options: BackfillOptions): Promise<BackfillResult> {
  const { isCurrent, listKey, snapshotChatIds, findMissingChatIds, getChat, projectChatsWhilePaused } =
    options;
  if (!isCurrent()) return { ok: false, backfilled: 0, missing: 0, reason: 'stale' };

  const missing = findMissingChatIds(listKey, snapshotChatIds);
  const chats: object[] = [];
  let resolveFailed = false;
  await mapBounded(missing, options.concurrency ?? DEFAULT_CONCURRENCY, async (chatId) => {
    if (!isCurrent()) return;
    try {
      const chat = await getChat(chatId);
      if (!isCurrent()) return;
      if (isRecord(chat) && typeName(chat) === 'chat' && String(chat.id) === chatId) chats.push(chat);
      else resolveFailed = true;
    } catch (error) {
      resolveFailed = true;
      options.onResolveError?.(chatId, error);
    }
  });

  const backfilled = chats.length;
  const failed = (reason: BackfillResult['reason'], stillMissing = missing.length - backfilled) => ({
    ok: false,
    backfilled,
    missing: stillMissing,
    reason,
  });
  if (!isCurrent()) return failed('stale');
  const projected = projectChatsWhilePaused(chats);
  if (!projected?.ok) return failed('projection-flush-failed');
  if (projected.overflowed) return failed('projection-overflow');

  const stillMissing = findMissingChatIds(listKey, snapshotChatIds).length;
  if (resolveFailed) return failed('resolve-failed', stillMissing);
  if (stillMissing > 0) return failed('projection-incomplete', stillMissing);
  return { ok: true, backfilled, missing: 0, reason: null };
}
