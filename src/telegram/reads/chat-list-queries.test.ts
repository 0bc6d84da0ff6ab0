/*
 * Runs the chat list queries on a test database that is opened before each test and closed after
 * it. Most data arrives as projected Telegram updates, so the tests cover the writing of the
 * mirror together with the reading; plain SQL sets access states that a test needs. Covered are
 * order and paging, categories, the unread count of forums, query plans, the shape of a summary,
 * and searches by title and username.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import type { ChatListCursor, ChatListRequest } from '../../shared/telegram-records';
import {
  archiveList,
  folderList,
  mainList,
  position,
  privateChat,
  project,
  supergroupChat,
  supergroupChatId,
  textMessage,
} from '../mirror/testing';
import { type ChatListQueries, createChatListQueries } from './chat-list-queries';

let db: Db;
let queries: ChatListQueries;

beforeEach(() => {
  db = openTestDatabase();
  // No viewer is given, so `viewerId` is null here.
  queries = createChatListQueries(db);
});
afterEach(() => db.close());

const newChat = (chat: object) => ({ _: 'updateNewChat', chat });
const inMain = (order: string, isPinned = false) => ({ positions: [position(mainList, order, isPinned)] });
const idsOf = (items: { chatId: string }[]) => items.map((item) => item.chatId);

/** The ids of the whole list, read in pages of the given size. */
function readAll(request: ChatListRequest, limit: number): string[] {
  const ids: string[] = [];
  let cursor: ChatListCursor | null = null;
  do {
    const page = queries.listChats({ ...request, cursor, limit });
    ids.push(...idsOf(page.items));
    // The cursor is the place of the page's last row, and the next page starts strictly after it.
    // Null ends the loop.
    cursor = page.nextCursor;
  } while (cursor);
  return ids;
}

describe('a chat list', () => {
  test('keeps orders apart that differ in the last digit only, on pages of any size', () => {
    // The three large orders differ by one, beyond what a JavaScript number can hold: as numbers
    // they would all round to the same value. They must therefore travel as text, in the cursor
    // too.
    project(db, [
      newChat(privateChat(1, inMain('9223372036854775806'))),
      newChat(privateChat(2, inMain('9223372036854775807'))),
      newChat(privateChat(3, inMain('9223372036854775805'))),
      newChat(privateChat(20, inMain('5', true))),
      newChat(privateChat(9, inMain('4'))),
      newChat(privateChat(10, inMain('4'))),
      newChat(supergroupChat(1, inMain('4'))),
    ]);
    // Chat 20 leads because it is pinned, although its order is just 5. The three chats of order 4
    // are ranked by chat id as a number, descending: 10, then 9, then the negative id of the
    // supergroup. Compared as text, 9 would come before 10.
    const expected = ['20', '2', '1', '3', '10', '9', String(supergroupChatId(1))];
    // Limit 1 puts a page break between all neighbours, including the tied ones; 7 fits the list
    // exactly, and 50 exceeds it.
    for (const limit of [1, 2, 3, 7, 50]) expect(readAll({ listKey: 'main' }, limit)).toEqual(expected);
    const filters = { category: 'direct_messages' } as const;
    // The supergroup stands last, so cutting off the final entry leaves the private chats.
    for (const limit of [1, 4])
      expect(readAll({ listKey: 'main', filters }, limit)).toEqual(expected.slice(0, -1));
    // Seven rows on a page of seven: the end must be recognised without handing out a cursor to an
    // empty page.
    expect(queries.listChats({ listKey: 'main', limit: 7 }).nextCursor).toBeNull();
    expect(queries.listChats({ listKey: 'main', limit: 1 }).nextCursor).toEqual({
      isPinned: 1,
      orderKey: '5',
      chatId: '20',
    });
  });

  test('hides what the account cannot open, and counts a place whose chat is still to come', () => {
    // Chat 3 gets a place but no `updateNewChat`, so its position row has no chat to join.
    project(db, [
      newChat(privateChat(1, inMain('3'))),
      newChat(privateChat(2, inMain('2'))),
      { _: 'updateChatPosition', chat_id: 3, position: position(mainList, '1') },
    ]);
    db.exec("UPDATE td_chats SET access_state = 'unavailable' WHERE chat_id = '1'");
    db.exec("UPDATE td_chats SET access_state = NULL WHERE chat_id = '2'");
    // With pages of one, chat 2 fills the first page and the bare place of chat 3 the second,
    // which yields no item. Chat 1 is refused and takes up no place.
    expect(readAll({ listKey: 'main' }, 1)).toEqual(['2']);
    expect(idsOf(queries.searchChats({ query: 'person' }).items)).toEqual(['2']);
    // A missing access state does not hide a chat; the summary reports it as 'unknown'.
    expect(queries.listChats({ listKey: 'main' }).items[0]?.accessState).toBe('unknown');
  });

  test('is narrowed by category', () => {
    const forum = supergroupChatId(3);
    const at = (order: number, fields = {}) => ({ ...inMain(String(order)), ...fields });
    const channel = { type: { _: 'chatTypeSupergroup', supergroup_id: 2, is_channel: true } };
    project(db, [
      { _: 'updateUser', user: { id: 2, type: { _: 'userTypeBot' } } },
      { _: 'updateSupergroup', supergroup: { id: 3, is_forum: true } },
      newChat(privateChat(1, at(9, { is_marked_as_unread: true }))),
      newChat(privateChat(2, at(8))),
      newChat(supergroupChat(1, at(7, { unread_count: 2 }))),
      newChat(supergroupChat(2, at(6, channel))),
      newChat(supergroupChat(3, at(5))),
      {
        _: 'updateForumTopic',
        chat_id: forum,
        forum_topic_id: 1,
        topic: { info: { forum_topic_id: 1 }, unread_count: 4 },
      },
      {
        _: 'updateForumTopic',
        chat_id: forum,
        forum_topic_id: 2,
        topic: { info: { forum_topic_id: 2 }, unread_count: 3 },
      },
    ]);
    const group = (id: number) => String(supergroupChatId(id));
    // Pages of two make the longer results cross a page break, so the cursor is tested together
    // with the filter.
    const narrowed = (category: never, kind?: 'group') =>
      readAll({ listKey: 'main', filters: { category }, kind }, 2);
    expect(narrowed('direct_messages' as never)).toEqual(['1', '2']);
    expect(narrowed('bots' as never)).toEqual(['2']);
    expect(narrowed('group_chats' as never)).toEqual([group(1), group(3)]);
    expect(narrowed('channels' as never)).toEqual([group(2)]);
    // The kind narrows the category further, and a channel does not pass as a group.
    expect(narrowed('channels' as never, 'group')).toEqual([]);
    // Three ways to be unread: chat 1 by its mark alone, group 1 by its own count of 2, and the
    // forum by its topics.
    expect(narrowed('unread' as never)).toEqual(['1', group(1), group(3)]);
    // The forum's count is the sum of its topics, 4 + 3 = 7.
    expect(queries.getChatSummaries({ chatIds: [forum] }).items[0]).toMatchObject({
      unreadCount: 7,
      chatTypeMeta: { supergroupId: 3, isChannel: false, isForum: true },
    });
  });

  test('counts a forum by its topics only while these know its newest message', () => {
    const forum = supergroupChatId(3);
    const topic = (unread_count: number, date: number) => ({
      _: 'updateForumTopic',
      chat_id: forum,
      forum_topic_id: 1,
      topic: { info: { forum_topic_id: 1 }, unread_count, last_message: { date } },
    });
    const shown = () => queries.getChatSummaries({ chatIds: [forum] }).items[0]?.unreadCount;
    // The topic's newest message dates from 10 and the chat's from 20, so the topics lag behind
    // and the chat's own 7 counts.
    project(db, [
      { _: 'updateSupergroup', supergroup: { id: 3, is_forum: true } },
      topic(0, 10),
      newChat(supergroupChat(3, { unread_count: 7, last_message: { id: 2, date: 20 } })),
    ]);
    expect(shown()).toBe(7);
    // Now the topic has reached date 20 as well, and its 5 replaces the chat's 7.
    project(db, [topic(5, 20)]);
    expect(shown()).toBe(5);

    const message = (id: number, topicId: number) => ({
      _: 'updateNewMessage',
      message: textMessage(forum, id, 'hi', {
        date: id * 10,
        topic_id: { _: 'messageTopicForum', forum_topic_id: topicId },
      }),
    });
    // Message 3, dated 30, reaches the known topic 1 and raises its count from 5 to 6.
    project(db, [message(3, 1)]);
    expect(shown()).toBe(6);
    const count = { _: 'updateChatReadInbox', chat_id: forum, unread_count: 9 };
    project(db, [message(4, 2), message(5, 1), count]); // topic 2 is not known yet
    // Message 5 is the newest and lies in topic 1, yet the chat's own 9 is shown: message 4 went
    // to topic 2, which a sum over the stored topics would miss.
    expect(shown()).toBe(9);
  });

  test('is read by its indexes, whatever narrows it and wherever the page begins', () => {
    const statements: string[] = [];
    // Bound before the spy is installed, so the spy can call the real method and the EXPLAIN
    // statements below are not recorded themselves.
    const prepare = db.prepare.bind(db);
    vi.spyOn(db, 'prepare').mockImplementation(((sql: string) => {
      statements.push(sql);
      return prepare(sql);
    }) as never);
    const cursor: ChatListCursor = { isPinned: 0, orderKey: '5', chatId: '5' };
    for (const category of ['all', 'direct_messages', 'group_chats', 'channels', 'bots', 'unread'] as const) {
      queries.listChats({ listKey: 'folder:3', filters: { category } });
      // For 'all', `listChats` drops the kind and the text, so that round reads the whole list
      // from the cursor on.
      queries.listChats({ listKey: 'main', filters: { category }, kind: 'group', query: 'a', cursor });
    }
    queries.listChats({ listKey: 'main', filters: { workspaceId: 'w' }, cursor });
    queries.getChatSummaries({ chatIds: [1] });
    // Guards the loop below, which would pass without checking anything if no statements had been
    // recorded.
    expect(statements.length).toBeGreaterThan(12);

    for (const sql of statements) {
      // Named and positional parameters become the literal 1, so the statement can be explained
      // without its values.
      const plan = prepare(`EXPLAIN QUERY PLAN ${sql.replace(/[@]\w+|\?/g, '1')}`).all() as {
        detail: string;
      }[];
      const steps = plan.map((step) => step.detail);
      // What a statement has put together itself, and the list of ids that it was given, is read from end to end.
      const scans = steps.filter((step) =>
        /^SCAN (?!json_each|workspace_|visible_|contact_people|person|list\b|w\b|\()/.test(step),
      );
      expect(scans, sql).toEqual([]);
      // A temporary B-tree means that SQLite sorts the rows itself. It would then have to read the
      // whole list before returning the first row, and the limit would save little.
      if (sql.includes('FROM td_chat_positions p')) expect(steps.join(), sql).not.toContain('TEMP B-TREE');
      if (sql.includes('@cursorKey') && sql.includes('FROM td_chat_positions p')) {
        // The comparison with the cursor has to appear as an index constraint: a later page then
        // starts by seeking to its place instead of walking down from the top.
        expect(steps.join()).toContain('(is_pinned,sort_key,chat_number)<');
      }
    }
  });
});

describe('a summary', () => {
  test('tells everything that a list shows', () => {
    const draft = { _: 'draftMessage', date: 3 };
    // The sending state must come back as the same nested object, which the comparison below
    // checks field by field.
    const failed = {
      _: 'messageSendingStateFailed',
      error: { _: 'error', message: 'PEER_FLOOD' },
      can_retry: true,
      retry_after: 0,
      need_another_sender: false,
      need_another_reply_quote: false,
    };
    const chat = supergroupChat(4, {
      title: 'Garden',
      positions: [position(mainList, '7', true), position(folderList(2), '6')],
      last_message: textMessage(1, 30, 'hello', { is_outgoing: true, sending_state: failed }),
      unread_count: 2,
      permissions: { can_send_polls: true },
      block_list: { _: 'blockListMain' },
      draft_message: draft,
    });
    // The membership status and `isCreator` come from the supergroup's update, not from the chat.
    project(db, [
      newChat(chat),
      { _: 'updateSupergroup', supergroup: { id: 4, status: { _: 'chatMemberStatusCreator' } } },
    ]);
    // Compares the entire record, so a field added to the summary with a value needs an entry
    // here. Positions come back with the folder before the main list, unlike the order in which
    // they were given, and just the pinned one has a `pinOrderKey`.
    expect(queries.getChatSummaries({ chatIds: [String(chat.id)] }).items).toEqual([
      {
        chatId: String(chat.id),
        title: 'Garden',
        chatType: 'chatTypeSupergroup',
        chatTypeMeta: { supergroupId: 4, isChannel: false },
        avatarSmallFileId: null,
        avatarSmallLocalPath: null,
        lastMessageId: '30',
        lastMessageText: 'hello',
        lastMessageDate: 1_700_000_030,
        lastMessageIsOutgoing: 1,
        lastMessageSendingState: failed,
        unreadCount: 2,
        isMarkedAsUnread: 0,
        lastReadOutboxMessageId: null,
        isMuted: 0,
        accessState: 'available',
        permissionsJson: '{"can_send_polls":true}',
        blockListJson: '{"_":"blockListMain"}',
        canBeDeletedForAllUsers: 0,
        draftJson: JSON.stringify(draft),
        membershipStatus: 'chatMemberStatusCreator',
        isCreator: true,
        positions: [
          { listKey: 'folder:2', isPinned: 0, orderKey: '6', pinOrderKey: null },
          { listKey: 'main', isPinned: 1, orderKey: '7', pinOrderKey: '7' },
        ],
      },
    ]);
  });

  test('comes once for each known id, in the order of the request', () => {
    project(db, [newChat(privateChat(5)), newChat(privateChat(7)), newChat(privateChat(6))]);
    // The unknown 9 is left out, and 5 and '5' count as one id. The result follows neither the
    // order of storing, 5, 7, 6, nor the size of the ids.
    expect(idsOf(queries.getChatSummaries({ chatIds: ['7', 9, 5, '5', 6] }).items)).toEqual(['7', '5', '6']);
  });
});

describe('searching', () => {
  beforeEach(() => {
    // Usernames belong to the user and the supergroup, not to the chats. Chat 4 has no position,
    // so a search within a list cannot find it, and without a last message it sorts behind dated
    // chats.
    project(db, [
      { _: 'updateUser', user: { id: 2, usernames: { active_usernames: ['ivan_the_gardener'] } } },
      { _: 'updateSupergroup', supergroup: { id: 1, usernames: { active_usernames: ['Garden_Club'] } } },
      newChat(privateChat(1, { title: 'Иван Ёлкин', ...inMain('3'), last_message: textMessage(1, 10, '') })),
      newChat(privateChat(2, { title: '100% Wool', ...inMain('4'), last_message: textMessage(2, 20, '') })),
      newChat(supergroupChat(1, { title: 'ÉTÉ', positions: [position(archiveList, '5')] })),
      newChat(privateChat(4, { title: 'snake_case and 100 more' })),
    ]);
  });
  // Computed while the tests are collected, because the tables of `test.each` need it before
  // `beforeEach` has run.
  const group = String(supergroupChatId(1));

  // Case is ignored beyond ASCII too, and `%` and `_` stand for themselves: as a wildcard, '100%'
  // would also find chat 4. Surrounding blanks are cut off, and a blank query finds nothing.
  test.each([
    ['иван', ['1']],
    ['ЁЛК', ['1']],
    ['été', [group]],
    ['100%', ['2']],
    ['e_c', ['4']],
    ['  100 ', ['2', '4']],
    [' ', []],
  ])('titles for "%s" finds %j', (query, ids) => {
    expect(idsOf(queries.searchChats({ query }).items)).toEqual(ids);
    expect(idsOf(queries.searchTelegramLocalChats({ query }))).toEqual(ids);
  });

  // A leading @ is ignored. Chat 2 comes first because it has a dated message and the group has
  // none.
  test.each([
    ['@GARDEN', ['2', group]],
    ['gardener', ['2']],
  ])('usernames for "%s" finds %j', (query, ids) => {
    expect(idsOf(queries.searchTelegramLocalChats({ query }))).toEqual(ids);
    expect(queries.searchChats({ query }).items).toEqual([]);
  });

  test('may stay within one list, in its order', () => {
    expect(idsOf(queries.searchTelegramLocalChats({ query: 'garden', listKey: 'archive' }))).toEqual([group]);
    // This is the Cyrillic letter, found in the title of chat 1. A Latin one would match the
    // username of chat 2 instead.
    expect(idsOf(queries.searchTelegramLocalChats({ query: 'а', listKey: 'main' }))).toEqual(['1']);
    expect(queries.searchChats({ query: 'wool', scope: 'archive' }).items).toEqual([]);
    // Chat 4 has a 1 in its title as well, but is in no list.
    expect(idsOf(queries.searchChats({ query: '1', scope: 'main' }).items)).toEqual(['2']);
  });
});
