/*
 * Checks the mirror's repositories and list helpers against a test database that is opened anew
 * for each test. Data goes in through the repository methods and is read back through other
 * methods or plain SQL, so that both the stored columns and the raw JSON are covered. The small
 * numbers passed last to many writes are times, which increase from step to step. Most cases deal
 * with what must survive: digits of large orders, fields that a partial update leaves out, and
 * rows of other lists.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { chatListKeyOf, chatListObject, parseChatList, parseChatListKey } from './chat-lists';
import { createChatPositionsRepository, orderToInteger } from './chat-positions-repository';
import { createChatsRepository } from './chats-repository';
import { createFoldersRepository } from './folders-repository';
import { createForumTopicsRepository, type ForumTopic } from './forum-topics-repository';
import { createSupergroupFullInfoRepository, createSupergroupsRepository } from './group-repositories';
import { describeLastMessage } from './last-message';
import { archiveList, folderList, mainList, position } from './testing';
import { createTdUsersRepository } from './users-repository';

let db: Db;
// Each test starts with its own database, so row counts and order never depend on the tests before
// it.
beforeEach(() => {
  db = openTestDatabase();
});
afterEach(() => db.close());

test('a chat list has one name in every form', () => {
  for (const list of [mainList, archiveList, folderList(12)]) {
    // Goes from object to key and back. String is there because the key can be null, and a null
    // would then fail the comparison instead of the type check.
    expect(chatListObject(String(chatListKeyOf(list)))).toEqual(list);
  }
  expect(parseChatList({ '@type': 'chatListFolder', chatFolderId: 3 })).toEqual({
    listKind: 'folder',
    folderId: 3,
  });
  // The two parsers treat bad input differently: an object without a folder id is refused with
  // null, while a key always yields a list. An unreadable folder number becomes folder 0, and an
  // unknown word becomes 'main' with folder id -1.
  expect(parseChatList({ _: 'chatListFolder' })).toBeNull();
  expect(parseChatListKey('folder:abc')).toEqual({ listKind: 'folder', folderId: 0 });
  expect(parseChatListKey('elsewhere')).toEqual({ listKind: 'main', folderId: -1 });
});

// The first order is the largest signed 64-bit integer and stays exact. One more would not fit the
// column, so it becomes 0 and does not wrap round; a fraction is cut off, and text or a missing
// order is also 0.
test.each([
  ['9223372036854775807', 9223372036854775807n],
  ['9223372036854775808', 0n],
  [7.9, 7n],
  ['soon', 0n],
  [undefined, 0n],
])('the order %s is the integer %s', (order, integer) => {
  expect(orderToInteger(order)).toBe(integer);
});

describe('chat positions', () => {
  const main = { listKind: 'main', folderId: null } as const;
  // Reads the keys as text because a JavaScript number is exact only up to 2^53, which would hide
  // lost digits. Sorting still uses the integer column, lowest order first.
  const keysOf = (listKind: string) =>
    db
      .prepare(
        'SELECT chat_id, CAST(order_key AS TEXT), CAST(pin_order_key AS TEXT), hydration_generation FROM td_chat_positions WHERE list_kind = ? ORDER BY order_key',
      )
      .raw()
      .all(listKind);

  test('keep 64-bit orders to the last digit, and the pin order while pinned', () => {
    const positions = createChatPositionsRepository(db);
    positions.upsertPosition('1', position(mainList, '9223372036854775807', true), 1, 'g1');
    positions.upsertPosition('2', position(mainList, '9223372036854775806', true), 1, null);
    // The same chat comes again, now unpinned and without a generation. Its pin order must go back
    // to null, while 'g1' must stay, since a null generation means there is nothing new to say.
    positions.upsertPosition('1', position(mainList, '9223372036854775807'), 2, null);
    expect(keysOf('main')).toEqual([
      ['2', '9223372036854775806', '9223372036854775806', null],
      ['1', '9223372036854775807', null, 'g1'],
    ]);
  });

  test('are pruned to a complete snapshot of their list alone', () => {
    const positions = createChatPositionsRepository(db);
    for (const id of ['1', '2', '3']) positions.upsertPosition(id, position(mainList, id), 1, 'old');
    positions.upsertPosition('2', position(archiveList, '2'), 1, 'old');
    // Chat 1 is already in the list, so only 4 and 5 are reported, in the order they were asked
    // for.
    expect(positions.findMissingSnapshotChatIds(main, ['4', '1', '5'])).toEqual(['4', '5']);

    // Stands for a check that fails while the snapshot is being applied.
    const refuse = () => {
      throw new Error('account changed');
    };
    expect(() => positions.reconcileAuthoritativeSnapshot(main, [], 'new', refuse)).toThrow(
      'account changed',
    );
    // An empty snapshot would have removed all three rows, so finding three proves that the
    // refused call left nothing behind.
    expect(keysOf('main')).toHaveLength(3);
    // Returns the ids that were removed. Chat 3 is named twice but handled once, and the rows that
    // remain take the new generation and keep their own orders, 1 and 3.
    expect(positions.reconcileAuthoritativeSnapshot(main, ['3', '1', '3'], 'new')).toEqual(['2']);
    expect(keysOf('main')).toEqual([
      ['1', '1', null, 'new'],
      ['3', '3', null, 'new'],
    ]);
    // A complete snapshot that is empty clears the list. The result is sorted so that the test
    // does not rely on the order of removal.
    expect(positions.reconcileAuthoritativeSnapshot(main, [], 'newer').sort()).toEqual(['1', '3']);
    // Chat 2 was also in the archive, and pruning 'main' twice must not have touched that row.
    expect(keysOf('archive')).toHaveLength(1);
  });
});

test('a chat is open to the account until Telegram says otherwise', () => {
  const chats = createChatsRepository(db);
  expect(chats.getAccessState('1')).toEqual({ accessState: 'unknown' });
  chats.ensureChatRow('1', 1);
  chats.markAccessUnavailable('1', 2);
  // Making sure that the row exists must not reopen the chat: only clearAccessUnavailable takes
  // the mark away.
  chats.ensureChatRow('1', 3);
  expect(chats.getAccessState('1')).toEqual({ accessState: 'unavailable' });
  chats.clearAccessUnavailable('1', 4);
  expect(chats.getAccessState('1')).toEqual({ accessState: 'unknown' });
  // An empty id creates no row, so chat 1 remains the only one.
  chats.ensureChatRow('', 5);
  expect(db.prepare('SELECT COUNT(*) FROM td_chats').pluck().get()).toBe(1);
});

// Text comes first, then a caption, then the content type in brackets. An empty caption counts as
// none, and a file name has its line breaks and spaces collapsed; a blank one leaves only the
// bracketed type.
test.each([
  [null, null],
  [{ _: 'messageText', text: { text: 'hi' } }, 'hi'],
  [{ _: 'messagePhoto', caption: { text: 'the sea' } }, 'the sea'],
  [{ _: 'messagePhoto', caption: { text: '' } }, '[messagePhoto]'],
  [
    { _: 'messageDocument', document: { file_name: ' annual \n report.pdf ' } },
    '[messageDocument] annual report.pdf',
  ],
  [{ _: 'messageDocument', document: { file_name: '  ' } }, '[messageDocument]'],
])('the message content %j is shown as %j', (content, text) => {
  // A null content passes null in place of the whole message, which covers a chat without a last
  // message.
  expect(describeLastMessage(content && ({ content } as never))).toBe(text);
});

describe('users', () => {
  test('are addressed by their first real username, and keep their status in step', () => {
    const users = createTdUsersRepository(db);
    // The first active username is blank, so the second one is used.
    users.upsertFromUpdate(
      { id: 7, first_name: 'Ada', usernames: { active_usernames: [' ', 'ada'] } } as never,
      5,
    );
    users.updateStatus('7', { _: 'userStatusOnline', expires: 9 }, 6);
    // User 8 was never stored. The status must not create a row for it, which is why the list
    // below holds only user 7.
    users.updateStatus('8', { _: 'userStatusOnline', expires: 9 }, 6);
    expect(users.listByIds(['8', '7'])).toMatchObject([
      { userId: '7', username: 'ada', isContact: 0, updatedAt: 6 },
    ]);
    // The status must reach the raw JSON as well as the row, or readers of the two would disagree.
    expect(JSON.parse(users.getById('7')?.rawJson ?? '').status).toEqual({
      _: 'userStatusOnline',
      expires: 9,
    });
  });
});

describe('groups', () => {
  test('are read back as they were described', () => {
    const supergroups = createSupergroupsRepository(db);
    supergroups.upsertFromUpdate(
      { id: 7, is_channel: true, status: { _: 'chatMemberStatusLeft' } } as never,
      5,
    );
    expect(supergroups.getById('7')).toMatchObject({
      supergroupId: '7',
      username: null,
      isChannel: 1,
      statusRaw: '{"_":"chatMemberStatusLeft"}',
    });
    const infos = createSupergroupFullInfoRepository(db);
    // Full info without a supergroup id has nowhere to go and is dropped; the lookup with an empty
    // id at the end confirms that no row was made for it.
    infos.upsertFromUpdate({ description: 'of no group' }, 5);
    infos.upsertFromUpdate({ supergroup_id: 7, invite_link: { invite_link: 'https://t.me/+x' } as never }, 5);
    // Absent values differ by type: a missing number is stored as null, a missing flag as 0.
    expect(infos.getById('7')).toMatchObject({
      inviteLink: 'https://t.me/+x',
      slowModeDelay: null,
      canGetMembers: 0,
    });
    expect(infos.getById('')).toBeUndefined();
  });
});

test('folders are replaced as a whole and listed in their order', () => {
  const folders = createFoldersRepository(db);
  folders.upsertFolders([{ id: 1, name: { text: { text: 'Old' } } } as never], 1);
  folders.upsertFolders(
    [{ id: 9, name: { text: { text: 'Work' } }, icon: { name: 'Work' } } as never, { id: 3 }],
    2,
  );
  // An undefined list is not an empty one: the folders of the second call stay, while folder 1 of
  // the first call is already gone. The order index follows the place in the array, so folder 9
  // comes before folder 3.
  folders.upsertFolders(undefined, 3);
  expect(folders.listFolders()).toEqual([
    { folderId: 9, title: 'Work', iconName: 'Work', orderIndex: 0 },
    { folderId: 3, title: '', iconName: null, orderIndex: 1 },
  ]);
});

describe('forum topics', () => {
  const info = (id: number, fields = {}) => ({ forum_topic_id: id, name: `Topic ${id}`, ...fields });
  // Gives each topic an order equal to its id unless a test overrides it.
  const topic = (id: number, fields = {}): ForumTopic =>
    ({ info: info(id), order: String(id), ...fields }) as never;

  test('show the pinned ones first, then the latest', () => {
    const topics = createForumTopicsRepository(db);
    // The pinned orders lie above 2^53, where plain numbers lose digits. The last entry has no
    // info, so it names no topic and must be skipped.
    topics.replaceAllForChat(
      '-1',
      [
        topic(1, { last_message: { id: 5, date: 50 }, unread_count: 1 }),
        topic(2, { last_message: { date: 90 } }),
        topic(3, { is_pinned: true, order: '9007199254740993' }),
        topic(4, { is_pinned: true, order: '9007199254740994' }),
        { order: '7' } as never,
      ],
      1,
    );
    // The date 100 lifts topic 1 above topic 2 with 90, although its order is lower. The unread
    // count goes from 1 to 2, and the repeated call for message 6 does not raise it to 3.
    topics.addMessage('-1', '1', { id: 6, date: 100 }, 2);
    topics.addMessage('-1', '1', { id: 6, date: 100 }, 2);
    expect(topics.listByChatId('-1').map((row) => [row.messageThreadId, row.unreadCount])).toEqual([
      ['4', 0],
      ['3', 0],
      ['1', 2],
      ['2', 0],
    ]);
    // Message 6 is the newest in the topic, so reading up to it leaves nothing unread, even though
    // the update gives no count.
    topics.applyForumTopicUpdate('-1', { forum_topic_id: 1, last_read_inbox_message_id: 6 }, 3);
    expect(topics.listByChatId('-1')[2]?.unreadCount).toBe(0);
  });

  test('lose the draft that was deleted on another device', () => {
    const topics = createForumTopicsRepository(db);
    const draft = () => JSON.parse(topics.listByChatId('-1')[0]?.rawJson ?? '').draft_message;
    topics.upsertFromForumTopic('-1', topic(1), 1);
    topics.applyForumTopicUpdate('-1', { forum_topic_id: 1, draft_message: { date: 1 } as never }, 2);
    expect(draft()).toEqual({ date: 1 });
    // The update says nothing about a draft, and for this field silence means that it is gone.
    // Other fields, such as the unread count in the next test, are kept when they are absent.
    topics.applyForumTopicUpdate('-1', { forum_topic_id: 1, is_pinned: false }, 3);
    expect(draft()).toBeUndefined();
  });

  test('keep what a partial update does not tell', () => {
    const topics = createForumTopicsRepository(db);
    // A custom emoji id of '0' means no emoji and is stored as null.
    const icon = { color: 5, custom_emoji_id: '0' };
    topics.upsertFromForumTopic('-1', topic(1, { unread_count: 3, is_pinned: true }), 1);
    topics.upsertFromInfo('-1', info(1, { name: 'Renamed', icon }) as never, 2);
    // Only the mention count is given, so the new name, the unread count of 3 and the pin from the
    // earlier writes must all remain, both in the columns and in the raw JSON.
    topics.applyForumTopicUpdate('-1', { forum_topic_id: 1, unread_mention_count: 2 }, 3);
    const [row] = topics.listByChatId('-1');
    expect(row).toMatchObject({
      name: 'Renamed',
      iconColor: 5,
      iconCustomEmojiId: null,
      unreadCount: 3,
      isPinned: 1,
    });
    expect(JSON.parse(row?.rawJson ?? '')).toMatchObject({
      info: { name: 'Renamed' },
      unread_count: 3,
      unread_mention_count: 2,
    });
  });

  test('wrap a bare info once more is known', () => {
    const topics = createForumTopicsRepository(db);
    // First only the info is known and stored. The next update adds a field that belongs to the
    // topic around it, so the stored JSON must become a topic with that info inside.
    topics.upsertFromInfo('-1', info(1) as never, 1);
    topics.applyForumTopicUpdate('-1', { forum_topic_id: 1, is_pinned: true }, 2);
    const [row] = topics.listByChatId('-1');
    expect(row?.isPinned).toBe(1);
    expect(JSON.parse(row?.rawJson ?? '')).toEqual({ info: info(1), is_pinned: true });
  });
});
