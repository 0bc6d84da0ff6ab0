/*
 * Tests how chats named by a snapshot but absent from the stored list are fetched, stored and
 * checked again. Each test starts from working options and replaces the one or two functions that
 * should fail, then compares the reported reason and counts.
 */
import { expect, test, vi } from 'vitest';
import { type BackfillOptions, backfillSnapshotChats } from './snapshot-backfill';

/** A list that holds chat 1, and a Telegram that knows every chat. */
function makeOptions(changes: Partial<BackfillOptions> = {}): BackfillOptions {
  // Shared by the lookup and the storing function below, so chats stored during a run are no
  // longer missing when the list is asked again.
  const stored = new Set(['1']);
  return {
    isCurrent: () => true,
    listKey: { listKind: 'main', folderId: null },
    snapshotChatIds: ['1', '2', '3'],
    findMissingChatIds: (_list, ids) => ids.filter((id) => !stored.has(id)),
    getChat: async (chatId) => ({ _: 'chat', id: Number(chatId) }),
    projectChatsWhilePaused: (chats) => {
      for (const chat of chats) stored.add(String((chat as { id: number }).id));
      return { ok: true, flushed: chats.length, overflowed: false };
    },
    ...changes,
  };
}

test('fetches and stores what the list lacks', async () => {
  const result = await backfillSnapshotChats(makeOptions());
  expect(result).toEqual({ ok: true, backfilled: 2, missing: 0, reason: null });
});

// The last case leaves the shared set untouched: both chats are flushed without error, yet the
// list still lacks them, so they count as backfilled and as missing. A wrong answer for chat 2
// spoils only that chat, and chat 3 is still stored.
test.each<[string, Partial<BackfillOptions>, object]>([
  ['another binding has taken over', { isCurrent: () => false }, { reason: 'stale', missing: 0 }],
  [
    'the answer is another chat',
    { getChat: async (id) => ({ _: 'chat', id: id === '2' ? 9 : Number(id) }) },
    { reason: 'resolve-failed', backfilled: 1, missing: 1 },
  ],
  [
    'the gateway is not paused',
    { projectChatsWhilePaused: () => null },
    { reason: 'projection-flush-failed' },
  ],
  [
    'updates were lost',
    { projectChatsWhilePaused: () => ({ ok: true, flushed: 2, overflowed: true }) },
    { reason: 'projection-overflow', missing: 0 },
  ],
  [
    'the chats are stored outside the list',
    { projectChatsWhilePaused: () => ({ ok: true, flushed: 2, overflowed: false }) },
    { reason: 'projection-incomplete', backfilled: 2, missing: 2 },
  ],
])('says so when %s', async (_when, changes, expected) => {
  expect(await backfillSnapshotChats(makeOptions(changes))).toMatchObject({ ok: false, ...expected });
});

test('reports chats that Telegram refuses and ends when the binding does', async () => {
  const onResolveError = vi.fn();
  const refused = new Error('CHANNEL_PRIVATE');
  const getChat = async () => {
    throw refused;
  };
  await backfillSnapshotChats(makeOptions({ getChat, onResolveError }));
  // Chat 1 is already stored, so it is never requested. The failure for chat 2 does not stop the
  // request for chat 3.
  expect(onResolveError.mock.calls).toEqual([
    ['2', refused],
    ['3', refused],
  ]);

  let isCurrent = true;
  const asked: string[] = [];
  const project = vi.fn();
  const result = await backfillSnapshotChats(
    makeOptions({
      // The binding ends during the first request. With one request at a time, chat 3 is never
      // asked for, and the answer for chat 2 must be thrown away without being stored, so both
      // still count as missing.
      isCurrent: () => isCurrent,
      concurrency: 1,
      getChat: async (chatId) => {
        asked.push(chatId);
        isCurrent = false;
        return { _: 'chat', id: Number(chatId) };
      },
      projectChatsWhilePaused: project,
    }),
  );
  expect(result).toEqual({ ok: false, backfilled: 0, missing: 2, reason: 'stale' });
  expect(asked).toEqual(['2']);
  expect(project).not.toHaveBeenCalled();
});
