/*
 * Checks the projector against a real test database: updates go in, then the stored rows and the
 * marks on the change bus are compared. Updates whose marks do not matter go straight through the
 * project helper, while changesOf gives them a bus and returns what was marked. Tests start with
 * an empty database, but the steps inside one build on each other, so their order matters.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { ManualClock } from '../../shared/concurrency';
import type { TdChangeSet } from '../../shared/events';
import { createTdChangeBus } from './change-bus';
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
} from './testing';

let db: Db;

// The helpers below read this variable when they are called, so they see the database of the
// running test.
beforeEach(() => {
  db = openTestDatabase();
});
afterEach(() => db.close());

/** Applies the updates and returns what they marked, without the empty lists. */
function changesOf(...updates: object[]): Partial<TdChangeSet> {
  // Remains empty when the bus reports nothing, which is how the tests see that an update marked
  // nothing.
  let changes: Partial<TdChangeSet> = {};
  const changeBus = createTdChangeBus((set) => {
    changes = Object.fromEntries(
      Object.entries(set).filter(([, value]) => (Array.isArray(value) ? value.length > 0 : value)),
    );
  }, new ManualClock());
  project(db, updates, { changeBus });
  // Nothing here moves the manual clock, so the marks are delivered by this call and not by a
  // timer.
  changeBus.flushNow();
  return changes;
}

/**
 * Ids are stored as text, hence the conversion. Despite the cast the result is undefined when the
 * chat has no row, and one test relies on that.
 */
const chatRow = (chatId: number | string) =>
  db.prepare('SELECT * FROM td_chats WHERE chat_id = ?').get(String(chatId)) as Record<string, unknown>;
/**
 * Needs an existing row. A row whose raw_json is null gives null, since the text "null" is parsed.
 */
const rawChat = (chatId: number) => JSON.parse(String(chatRow(chatId).raw_json));
/**
 * Rows come as arrays, such as ['5', 'main', -1]. The sort is by list kind alone, so several
 * folders would have no fixed order among themselves.
 */
const places = () =>
  db.prepare('SELECT chat_id, list_kind, folder_id FROM td_chat_positions ORDER BY list_kind').raw().all();

describe('a chat', () => {
  test('is stored whole and marked in the lists that it is in, or in the main list', () => {
    const chat = privateChat(5, {
      title: 'Ада',
      positions: [position(archiveList, '9'), position(folderList(3), '8')],
      last_message: textMessage(5, 70, 'hello', { is_outgoing: true }),
      photo: { small: { id: 44, local: { path: '/photos/44.jpg' } } },
      notification_settings: { mute_for: 60 },
      can_be_deleted_for_all_users: true,
    });
    // The main list is not marked here, because the chat names its own lists; chat 6 below names
    // none and marks main.
    expect(changesOf({ _: 'updateNewChat', chat })).toEqual({
      chatsChanged: ['5'],
      listsChanged: ['archive', 'folder:3'],
    });
    // The file id is checked by its ending, 44, as something precedes it in the column. A mute_for
    // of 60 is above zero and so gives is_muted 1.
    expect(chatRow(5)).toMatchObject({
      title: 'Ада',
      type: 'chatTypePrivate',
      avatar_small_file_id: expect.stringMatching(/:44$/),
      avatar_small_local_path: '/photos/44.jpg',
      last_message_id: '70',
      last_message_text: 'hello',
      last_message_is_outgoing: 1,
      is_muted: 1,
      access_state: 'available',
      can_be_deleted_for_all_users: 1,
      updated_at: 1_000,
      raw_json: JSON.stringify(chat),
    });
    expect(changesOf({ _: 'updateNewChat', chat: privateChat(6) })).toEqual({
      chatsChanged: ['6'],
      listsChanged: ['main'],
    });
  });

  test('keeps its last message when only its places change, and loses it when told so', () => {
    project(db, [
      { _: 'updateNewChat', chat: privateChat(5, { last_message: textMessage(5, 70, 'hello') }) },
    ]);
    // The last_message field is absent here, which means unchanged; the null in the next update
    // means that there is none any more.
    project(db, [{ _: 'updateChatLastMessage', chat_id: 5, positions: [position(mainList, '7')] }]);
    expect(chatRow(5).last_message_text).toBe('hello');
    project(db, [{ _: 'updateChatLastMessage', chat_id: 5, last_message: null, positions: [] }]);
    expect(chatRow(5)).toMatchObject({
      last_message_id: null,
      last_message_text: null,
      last_message_is_outgoing: 0,
    });
    // The empty positions of the last update did not take the chat out of the main list.
    expect(places()).toEqual([['5', 'main', -1]]);
  });

  test('does not show a message that is only scheduled as its last one', () => {
    // No updateNewChat came before: the message alone is enough to make the chat's row.
    project(db, [{ _: 'updateNewMessage', message: textMessage(5, 70, 'hello') }]);
    // Its id 80 is above 70, so judged by the id alone it would pass for the newer message.
    const message = textMessage(5, 80, 'tomorrow', {
      date: 0,
      scheduling_state: { _: 'messageSchedulingStateSendAtDate', send_date: 1_800_000_000 },
    });
    expect(changesOf({ _: 'updateNewMessage', message })).toEqual({});
    expect(chatRow(5)).toMatchObject({ last_message_text: 'hello', last_message_date: 1_700_000_070 });
  });

  test('takes the outcome of a sent message only while that is its last one', () => {
    const sending = textMessage(5, 70, 'hi', {
      sending_state: { _: 'messageSendingStatePending', sending_id: 1 },
    });
    project(db, [{ _: 'updateNewMessage', message: sending }]);
    expect(chatRow(5).last_message_sending_state_json).toContain('Pending');

    // The stored last message is 70, the same as old_message_id, so message 80 takes its place and
    // the sending state is cleared.
    const sent = { _: 'updateMessageSendSucceeded', message: textMessage(5, 80, 'hi'), old_message_id: 70 };
    expect(changesOf(sent)).toEqual({ chatsChanged: ['5'] });
    expect(chatRow(5)).toMatchObject({ last_message_id: '80', last_message_sending_state_json: null });
    // The last message is now 80, no longer 70, so the same outcome finds nothing to replace and
    // marks nothing.
    expect(changesOf(sent)).toEqual({});
  });

  test('leaves one list and stays in the others', () => {
    const positions = [position(mainList, '5'), position(folderList(2), '6')];
    project(db, [{ _: 'updateNewChat', chat: privateChat(5, { positions }) }]);
    const removal = { _: 'updateChatRemovedFromList', chat_id: 5, chat_list: folderList(2) };
    expect(changesOf(removal)).toEqual({ chatsChanged: ['5'], listsChanged: ['folder:2'] });
    expect(places()).toEqual([['5', 'main', -1]]);
    // An order of 0 means that the chat is no longer in the list, so its place is deleted rather
    // than stored with a zero.
    const moved = { _: 'updateChatPosition', chat_id: 5, position: position(mainList, '0') };
    expect(changesOf(moved)).toEqual({ chatsChanged: ['5'], listsChanged: ['main'] });
    expect(places()).toEqual([]);
  });

  test('has single fields of its stored object changed in place', () => {
    project(db, [{ _: 'updateNewChat', chat: privateChat(5, { draft_message: { date: 1 } }) }]);
    // The first update carries no draft_message, which removes the stored draft instead of leaving
    // it.
    project(db, [
      { _: 'updateChatDraftMessage', chat_id: 5 },
      { _: 'updateChatAvailableReactions', chat_id: 5, available_reactions: { max: 3 } },
      { _: 'updateChatIsMarkedAsUnread', chat_id: 5, is_marked_as_unread: true },
    ]);
    expect(rawChat(5)).toMatchObject({ available_reactions: { max: 3 }, is_marked_as_unread: true });
    expect(rawChat(5)).not.toHaveProperty('draft_message');
  });

  test.each([
    [{ _: 'updateChatReadOutbox', last_read_outbox_message_id: 70 }, { last_read_outbox_message_id: '70' }],
    [{ _: 'updateChatReadInbox', last_read_inbox_message_id: 60, unread_count: 2 }, { unread_count: 2 }],
    [
      { _: 'updateChatTitle', title: 'New' },
      { title: 'New', folded_title: 'new' },
    ],
    [{ _: 'updateChatLastMessage', last_message: textMessage(5, 80, 'hi') }, { last_message_text: 'hi' }],
    [{ _: 'updateChatUnreadMentionCount', unread_mention_count: 3 }, {}],
  ])('is changed by %j in its columns and in its stored object', (update, columns) => {
    project(db, [{ _: 'updateNewChat', chat: privateChat(5) }]);
    // What remains carries the same names as the stored object, so it can be compared with it
    // directly. Ids keep their type there: 70 stays a number in the JSON, while the column holds
    // '70'.
    const { _, ...fields } = update;
    project(db, [{ ...update, chat_id: 5 }]);
    expect(rawChat(5)).toMatchObject(fields);
    expect(chatRow(5)).toMatchObject(columns);
  });

  test('follows the settings of its kind where it has none of its own', () => {
    const scope = (kind: string, notification_settings: object) => ({
      _: 'updateScopeNotificationSettings',
      scope: { _: `notificationSettingsScope${kind}` },
      notification_settings,
    });
    // Its own mute_for of 0 must not count, as the flag hands the decision to the settings of the
    // kind.
    const byDefault = { use_default_mute_for: true, mute_for: 0, use_default_sound: true, sound_id: '5' };
    const group = (id: number, notification_settings: object) => ({
      _: 'updateNewChat',
      chat: supergroupChat(id, { notification_settings }),
    });
    const follower = supergroupChatId(1);
    // Group 1 follows the default and group 2 has its own setting. Private chat 5 also follows a
    // default, but that of another kind.
    project(db, [group(1, byDefault), group(2, { use_default_mute_for: false, mute_for: 0 })]);
    project(db, [{ _: 'updateNewChat', chat: privateChat(5, { notification_settings: byDefault }) }]);

    const muted = scope('GroupChats', { mute_for: 1_000, sound_id: '5' });
    expect(changesOf(muted)).toEqual({ chatsChanged: [String(follower)] });
    expect(chatRow(follower).is_muted).toBe(1);
    // The value in force is written into the stored object too, not just into the is_muted column.
    expect(rawChat(follower).notification_settings.mute_for).toBe(1_000);
    expect([chatRow(supergroupChatId(2)).is_muted, chatRow(5).is_muted]).toEqual([0, 0]);

    // From 1,000 to 900 the chats stay muted and the sound is the same, so the countdown alone
    // marks nothing.
    expect(changesOf(scope('GroupChats', { mute_for: 900, sound_id: '5' }))).toEqual({});
    // Group 3 arrives after the settings of its kind, which must therefore have been kept to mute
    // it on arrival.
    project(db, [group(3, byDefault)]);
    expect(chatRow(supergroupChatId(3)).is_muted).toBe(1);
    // Groups 1 and 3 follow the default and are marked; group 2 is not.
    expect(changesOf(scope('GroupChats', { mute_for: 0, sound_id: '5' })).chatsChanged).toHaveLength(2);
    expect(chatRow(follower).is_muted).toBe(0);
  });

  test('is not made up by a change of its stored object', () => {
    const marked = { _: 'updateChatIsMarkedAsUnread', chat_id: 5, is_marked_as_unread: true };
    // There is no row yet, and a change to a stored object does not create one.
    expect(changesOf(marked)).toEqual({});
    expect(chatRow(5)).toBeUndefined();
    // A title, unlike the mark, does create a row, though without a stored object. The mark then
    // reports the chat as changed while raw_json stays null.
    project(db, [{ _: 'updateChatTitle', chat_id: 5, title: 'Only a title' }]);
    expect(changesOf(marked)).toEqual({ chatsChanged: ['5'] });
    expect(chatRow(5)).toMatchObject({ title: 'Only a title', raw_json: null, access_state: null });
  });
});

describe('a forum', () => {
  const forum = (is_forum: boolean) => ({ _: 'updateSupergroup', supergroup: { id: 4, is_forum } });
  const topic = {
    _: 'updateForumTopicInfo',
    info: { chat_id: supergroupChatId(4), forum_topic_id: 2, name: 'News' },
  };
  const chatId = supergroupChatId(4);

  test('is known as one whichever comes first, the group or its chat', () => {
    // The group comes first, so its flag has to be remembered and put into the type of the chat
    // that follows. It is stored there as 1 or 0, not as a boolean.
    project(db, [forum(true), { _: 'updateNewChat', chat: supergroupChat(4) }]);
    expect(rawChat(chatId).type.is_forum).toBe(1);
    // Now the chat exists already, and the group's update has to reach into its stored object.
    project(db, [forum(false)]);
    expect(rawChat(chatId).type.is_forum).toBe(0);
  });

  test('loses its topics when it stops being one', () => {
    project(db, [{ _: 'updateNewChat', chat: supergroupChat(4) }, forum(true), topic]);
    // The supergroup is marked by its bare id 4, the topics and the chat by the chat id that is
    // derived from it.
    expect(changesOf(forum(false))).toEqual({
      supergroupsChanged: ['4'],
      forumTopicsChanged: [String(chatId)],
      chatsChanged: [String(chatId)],
    });
    expect(db.prepare('SELECT COUNT(*) FROM td_forum_topics').pluck().get()).toBe(0);
  });
});

test.each([
  [
    { _: 'updateChatFolders', chat_folders: [] },
    { foldersChanged: true, listsChanged: ['main'] },
  ],
  [{ _: 'updateUnreadChatCount', chat_list: folderList(3), unread_count: 2 }, { unreadCountsChanged: true }],
  [{ _: 'updateUser', user: { id: 9 } }, { usersChanged: ['9'] }],
  [{ _: 'updateBasicGroup', basic_group: { id: 9 } }, { basicGroupsChanged: ['9'] }],
  [
    { _: 'updateSupergroupFullInfo', supergroup_id: 9, supergroup_full_info: {} },
    { supergroupFullInfoChanged: ['9'] },
  ],
  [{ '@type': 'updateChatTitle', chat_id: 9, title: 'x' }, { chatsChanged: ['9'] }],
  [{ _: 'updateChatTitle', title: 'of no chat' }, {}],
  [{ _: 'updateOption', name: 'version' }, {}],
  [{ _: 'toString' }, {}],
])('%j marks %j', (update, changes) => {
  // The comparison covers the whole set of marks, so an extra mark fails a case just as a missing
  // one does.
  expect(changesOf(update)).toEqual(changes);
});
