/*
 * Checks the caches, list functions and rules for messages, together with the registration of
 * visible ones. The caches and the list functions run directly on small made-up messages, while
 * requests to Telegram and watch calls go through a scripted bridge that records them. The state
 * under test lives in modules rather than in the tests, so the sign-out test clears it through the
 * registered resets.
 */
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import { runResets } from '../../../foundation/stores';
import { deferred, scriptBridge } from '../../../foundation/testing';
import { type HistoryCacheEntry, historyCacheKey, storeHistoryEntry, takeHistoryEntry } from './historyCache';
import { fetchCachedMessage, getCachedMessage } from './messageCache';
import { appendUniqueMessages, messageKey, messagesObject, upsertNewMessage } from './messageLists';
import { canDeleteMessage, canPinMessage } from './messageRules';
import { recordSentMessageId, resolveMessageId } from './sentMessageIds';
import { flushMessageWatches, unwatchVisibleMessages, watchVisibleMessages } from './visibleMessageWatches';

const bridge = scriptBridge();

/**
 * Only the two fields that identify a message are filled in, which is enough for keys and
 * ordering.
 */
const message = (id: number, chatId = 1) => ({ id, chat_id: chatId }) as Td.message;
/**
 * Ids count down to 1, so a count of 3 gives 3, 2, 1.
 */
const newestFirst = (count: number, chatId = 1) =>
  Array.from({ length: count }, (_, at) => message(count - at, chatId));
const entryOf = (list: Td.message[], fields: Partial<HistoryCacheEntry> = {}): HistoryCacheEntry => ({
  messages: messagesObject(list),
  cursor: 1,
  oldestMessageId: 1,
  hasMore: false,
  migratedFromChatId: null,
  fetchingFromMigrated: false,
  updatedAt: 0,
  ...fields,
});

describe('the history cache', () => {
  it('keeps the newest 500 messages and pages on from the oldest of them, in the chat that it belongs to', () => {
    const migrated = { migratedFromChatId: 777, fetchingFromMigrated: true };
    // Of 523 messages the first 500 stay, ids 520 down to 21. The cut removes the whole part from
    // chat 777, so the oldest one left belongs to chat 1 and paging must go on there.
    storeHistoryEntry('1:all', entryOf([...newestFirst(520), ...newestFirst(3, 777)], migrated));
    expect(takeHistoryEntry('1:all')).toMatchObject({
      messages: { total_count: 500 },
      cursor: 21,
      oldestMessageId: 21,
      hasMore: true,
      fetchingFromMigrated: false,
    });
  });

  it("files a migrated history, but not one of its topics, under the basic group's key too", () => {
    // The key is "1:4", which does not stand for a whole chat, so no second entry is made under
    // chat 777.
    storeHistoryEntry(historyCacheKey(1, 4), entryOf([], { migratedFromChatId: 777 }));
    expect(takeHistoryEntry(historyCacheKey(777))).toBeUndefined();
    storeHistoryEntry(historyCacheKey(1), entryOf([], { migratedFromChatId: 777 }));
    expect(takeHistoryEntry(historyCacheKey(777))).toMatchObject({ migratedFromChatId: 777 });
  });

  it('drops the history that was used longest ago', () => {
    for (let chatId = 1; chatId <= 25; chatId += 1) {
      storeHistoryEntry(historyCacheKey(chatId), entryOf([]));
      // Reading counts as use. Chat 1 is therefore always recent, and when the 25th history
      // exceeds the limit of 24, chat 2 is the one to go.
      takeHistoryEntry('1:all');
    }
    expect(['1:all', '2:all', '3:all'].map((key) => Boolean(takeHistoryEntry(key)))).toEqual([
      true,
      false,
      true,
    ]);
  });
});

it('merges lists without repeating a message or confusing two chats', () => {
  const keys = (list: readonly Td.message[]) => list.map(messageKey);
  const held = [message(5), message(4)];

  // Message 4 of chat 1 is already held and is skipped; message 4 of chat 2 has the same id but
  // another key, so it is appended.
  const older = appendUniqueMessages(held, [message(4), message(3), message(4, 2)]);
  expect(keys(older)).toEqual(['1:5', '1:4', '1:3', '2:4']);
  // The same key replaces the message in its place. In the next check the first held message is
  // from another chat, so the new one goes before it.
  expect(keys(upsertNewMessage(held, message(4)))).toEqual(['1:5', '1:4']);
  expect(keys(upsertNewMessage(held, message(4, 2)))).toEqual(['2:4', '1:5', '1:4']);
});

it('knows a message that was sent twice by its first id', () => {
  recordSentMessageId(1, 9, 5);
  // The ids form a chain: 12 leads to 9, and 9 leads to 5. In chat 2 nothing is recorded, so 12
  // stays 12.
  recordSentMessageId(1, 12, 9);
  expect([resolveMessageId(message(12)), resolveMessageId(message(12, 2))]).toEqual([5, 12]);
});

it('asks once for a message that two rows quote, and keeps no refusal', async () => {
  // No answer is scripted yet, so the request fails, and the failure must not stop a later
  // attempt.
  await expect(fetchCachedMessage('1:5', 1, 5)).rejects.toThrow();
  expect(getCachedMessage('1:5')).toBeNull();

  bridge.answerTelegram('getMessage', message(5));
  await Promise.all([fetchCachedMessage('1:5', 1, 5), fetchCachedMessage('1:5', 1, 5)]);
  // One call is the refused one, the other is shared by both concurrent reads.
  expect(bridge.telegramCalls('getMessage')).toHaveLength(2);
  expect(getCachedMessage('1:5')).toEqual(message(5));
});

it('keeps nothing after a sign-out, not even an answer that comes later', async () => {
  const answer = deferred<Td.message>();
  // The deferred answer keeps the request open until the caches have been reset.
  bridge.answerTelegram('getMessage', answer.promise);
  const late = fetchCachedMessage('1:5', 1, 5);
  storeHistoryEntry('1:all', entryOf([message(5)]));
  recordSentMessageId(1, 9, 5);

  runResets('cache');
  answer.resolve(message(5));
  // The late caller still gets its message; only storing it is skipped, since the session guard
  // was taken before the reset.
  await late;
  expect([getCachedMessage('1:5'), takeHistoryEntry('1:all'), resolveMessageId(message(9))]).toEqual([
    null,
    undefined,
    9,
  ]);
});

describe('visible messages', () => {
  it('stay registered until every row has let go of them', () => {
    watchVisibleMessages(1, null, [1, 2]);
    watchVisibleMessages(1, null, [2]);
    // Message 2 was registered twice and released once, so it remains, while message 1 is gone.
    // Nothing was sent before the flush, hence a single watch with only message 2.
    unwatchVisibleMessages(1, null, [1, 2]);
    flushMessageWatches();
    const [watch, ...others] = bridge.calls('view:watchMessages');
    expect([watch?.messageIds, others]).toEqual([[2], []]);

    unwatchVisibleMessages(1, null, [2]);
    flushMessageWatches();
    expect(bridge.calls('view:unwatchMessages')).toEqual([watch?.subscriptionId]);
  });

  it('are sent by themselves, at most the last 1000', async () => {
    const ids = Array.from({ length: 1200 }, (_, index) => index + 1);
    const source = { _: 'messageSourceForumTopicHistory' } as const;
    watchVisibleMessages(2, source, ids, 4);
    // There is no flush here: polling waits for the watch to be sent without one. Of 1200 ids the
    // first 200 are left out, so 201 to 1200 arrive.
    await expect
      .poll(() => bridge.calls('view:watchMessages'))
      .toMatchObject([{ chatId: 2, source, forumTopicId: 4, messageIds: ids.slice(200) }]);
  });
});

describe('what may be done with a message', () => {
  const group = { type: { _: 'chatTypeSupergroup' }, permissions: { can_pin_messages: true } } as Td.chat;
  const direct = { type: { _: 'chatTypePrivate' } } as Td.chat;
  const owner = { _: 'chatMemberStatusCreator' } as Td.ChatMemberStatus;
  // The rights do not mention pinning, so this administrator cannot pin although the group lets
  // its members do so.
  const moderator = {
    _: 'chatMemberStatusAdministrator',
    rights: { can_delete_messages: true },
  } as Td.ChatMemberStatus;
  const inThread = {
    ...message(1),
    topic_id: { _: 'messageTopicThread', message_thread_id: 3 },
  } as Td.message;

  // The last two columns are the expected answers for pinning and deleting. No message is
  // outgoing, so deletion depends on the chat and the status alone.
  it.each([
    ['in a private chat', message(1), direct, null, true, true],
    ['for a member', message(1), group, null, true, false],
    ['for an administrator, by the own rights', message(1), group, moderator, false, true],
    ['for the owner, in a thread', inThread, group, owner, false, true],
  ])('%s', (_name, subject, chat, status, canPin, canDelete) => {
    expect([canPinMessage(subject, chat, status), canDeleteMessage(subject, chat, status)]).toEqual([
      canPin,
      canDelete,
    ]);
  });
});
