/*
 * Tests the gateway that collects updates from a client and writes them to the mirror's tables in
 * batches. Updates go in through emit and are flushed by the manual clock or by a direct call; the
 * tests then read the tables and the returned counts. Covered are pausing, overflow, a change of
 * binding, stopping and what is kept or dropped when a flush fails. The last part checks that
 * batching does not change the result, first with chosen sequences and then with random ones
 * compared against a second database.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createRandom, type Random } from '../../../sandbox/world/random';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { codedError } from '../../shared/coded-error';
import { ManualClock } from '../../shared/concurrency';
import { createForumTopicsRepository, type ForumTopic } from './forum-topics-repository';
import { createProjectionGateway, type ProjectionGateway, type ProjectionGatewayOptions } from './gateway';
import {
  archiveList,
  dumpMirror,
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
let clock: ManualClock;
let emit: (update: object) => void;
let gateway: ProjectionGateway;

function start(options: Partial<ProjectionGatewayOptions> = {}) {
  // The listeners belong to one start. A test that starts again with other options replaces emit
  // as well, so the gateway made before each test hears nothing more and cannot write the same
  // updates a second time.
  const listeners = new Set<(update: unknown) => void>();
  emit = (update) => {
    for (const listener of listeners) listener(update);
  };
  const client = {
    onUpdate(listener: (update: unknown) => void) {
      listeners.add(listener);
      // The gateway gets its way to unsubscribe from here; the test of stopping depends on it.
      return () => listeners.delete(listener);
    },
  };
  gateway = createProjectionGateway({ client, db, clock, ...options });
}

beforeEach(() => {
  // The database and the clock must exist before the start, which hands both to the gateway.
  db = openTestDatabase();
  clock = new ManualClock(1_000);
  start();
});
afterEach(() => db.close());

/**
 * A title alone is enough to create the row of an unknown chat, so the tests can use titles as a
 * trace of which updates were written.
 */
const setTitle = (chat_id: number, title: string) => ({ _: 'updateChatTitle', chat_id, title });
const titles = () => db.prepare('SELECT title FROM td_chats ORDER BY chat_id').pluck().all();

describe('the gateway', () => {
  test('tells which forum topics have lost their last message', () => {
    const onForumTopicActivity = vi.fn();
    start({ onForumTopicActivity });
    const topics = createForumTopicsRepository(db);
    // Topic 1 ends with message 10 and topic 2 with message 20. Of the deleted messages 5 and 20,
    // only 20 is a last message, so topic 2 alone is reported.
    for (const id of [1, 2]) {
      topics.upsertFromForumTopic(
        '-1',
        { info: { forum_topic_id: id }, last_message: { id: 10 * id } } as ForumTopic,
        1,
      );
    }
    const deleted = { _: 'updateDeleteMessages', chat_id: -1, message_ids: [5, 20] };
    // A removal from the cache leaves the message in the chat and must not be reported. The
    // permanent one is reported at once, without a flush.
    emit({ ...deleted, is_permanent: false, from_cache: true });
    emit({ ...deleted, is_permanent: true });
    expect(onForumTopicActivity.mock.calls).toEqual([
      [{ chatId: '-1', topicId: '2', source: 'updateDeleteMessages' }],
    ]);
  });

  test('applies what has come 100 ms after the first update', async () => {
    emit(setTitle(1, 'One'));
    // The wait is counted from the first update and a later one does not extend it: nothing is
    // written at 99 ms, and both titles are there at 100.
    await clock.advance(90);
    emit(setTitle(2, 'Two'));
    await clock.advance(9);
    expect(titles()).toEqual([]);
    await clock.advance(1);
    expect(titles()).toEqual(['One', 'Two']);
    expect(gateway.flushNow()).toEqual({ ok: true, flushed: 0, overflowed: false });
  });

  test('holds updates back while paused, and writes only what it is given', async () => {
    emit(setTitle(1, 'before'));
    // Outside a pause this call is refused and its updates are not queued either: the title never
    // shows up in the results below.
    expect(gateway.projectUpdatesWhilePaused([setTitle(9, 'too early')]).ok).toBe(false);
    expect(gateway.pauseAndFlush()).toEqual({ ok: true, flushed: 1, overflowed: false });

    emit(setTitle(2, 'during'));
    await clock.advance(1_000);
    expect(gateway.flushNow()).toEqual({ ok: false, flushed: 0, overflowed: false });
    // The given update is written past the queue. The one that came during the pause stays queued
    // until the gateway resumes, and neither the timer nor a direct flush gets it out before.
    expect(gateway.projectUpdatesWhilePaused([setTitle(3, 'given')]).flushed).toBe(1);
    expect(titles()).toEqual(['before', 'given']);

    expect(gateway.resumeAndFlush().flushed).toBe(1);
    expect(titles()).toEqual(['before', 'during', 'given']);
  });

  test('loses nothing of a burst that it can apply', () => {
    // The number lies above the 5,000 that a paused gateway holds, which shows that the limit does
    // not apply while updates can be flushed.
    for (let id = 1; id <= 6_000; id++) emit(setTitle(id, 'x'));
    expect(gateway.flushNow()).toEqual({ ok: true, flushed: 6_000, overflowed: false });
    expect(titles()).toHaveLength(6_000);
  });

  test('applies a backlog of more updates than a function can take as arguments', () => {
    emit(setTitle(1, 'first'));
    const unhandled = { _: 'updateOption' };
    // Spreading an array of this size into a call, as in push(...batch), would exceed the engine's
    // limit for arguments. Updates that the mirror does not handle still count as flushed.
    for (let count = 0; count < 600_000; count++) emit(unhandled);
    expect(gateway.flushNow()).toEqual({ ok: true, flushed: 600_001, overflowed: false });
    expect(titles()).toEqual(['first']);
  });

  test('loses the oldest update beyond 5,000 while paused, and never forgets that', () => {
    gateway.pauseAndFlush();
    for (let id = 1; id <= 5_001; id++) emit(setTitle(id, 'x'));
    expect(gateway.hasOverflowed()).toBe(true);
    // The mark of the overflow stays after the backlog is written, since the lost update does not
    // come back: a later flush of an empty queue still reports it.
    expect(gateway.resumeAndFlush()).toEqual({ ok: true, flushed: 5_000, overflowed: true });
    // Chat 1 was the oldest and is gone, so the smallest id is 2. The cast compares ids as
    // numbers; as text, 1000 would come before 2.
    expect(db.prepare('SELECT MIN(CAST(chat_id AS INTEGER)) FROM td_chats').pluck().get()).toBe(2);
    expect(gateway.flushNow().overflowed).toBe(true);
  });

  test('lets the program answer in between while it works off a large backlog', async () => {
    for (let id = 1; id <= 2_500; id++) emit(setTitle(id, 'x'));
    const sizes: unknown[] = [];
    // This timer is due at the same moment as the flush but was set after it, so it runs once the
    // first slice of 250 is written. The other slices follow within the same advance.
    clock.after(100, () => sizes.push(titles().length));
    await clock.advance(100);
    expect(sizes).toEqual([250]);
    expect(titles()).toHaveLength(2_500);
  });

  test('drops everything once another binding has taken over', () => {
    let isCurrent = true;
    start({ isCurrent: () => isCurrent });
    emit(setTitle(1, 'late'));
    isCurrent = false;
    // One update is queued before the change and one arrives after it. Neither may be written,
    // even when the binding becomes current again, so the queue has to be emptied and not just
    // held.
    emit(setTitle(2, 'later'));
    expect(gateway.flushNow().ok).toBe(false);
    isCurrent = true;
    expect(gateway.flushNow()).toEqual({ ok: true, flushed: 0, overflowed: false });
    expect(titles()).toEqual([]);
  });

  test('applies the rest when it stops, and hears nothing afterwards', () => {
    emit(setTitle(1, 'last'));
    // The stop flushes what is queued and then ends the subscription. The second title is
    // therefore never queued, and the later flush finds nothing.
    gateway.stop();
    emit(setTitle(2, 'unheard'));
    expect(gateway.flushNow().flushed).toBe(0);
    expect(titles()).toEqual(['last']);
  });
});

describe('a failing flush', () => {
  // Makes the database itself reject one title, so that a flush fails in the midst of its writes.
  // The title is put into the SQL text because a trigger cannot take bound parameters.
  const refuse = (title: string) =>
    db.exec(`CREATE TRIGGER refuse BEFORE INSERT ON td_chats WHEN NEW.title = '${title}'
      BEGIN SELECT RAISE(ABORT, 'refused'); END`);

  test('writes nothing the first time and keeps every update', () => {
    refuse('bad');
    emit(setTitle(1, 'good'));
    emit(setTitle(2, 'bad'));
    expect(gateway.flushNow()).toEqual({ ok: false, flushed: 0, overflowed: false });
    // The good title came first and is missing too: the failed batch is undone as a whole, so it
    // can be repeated without leaving half of it behind.
    expect(titles()).toEqual([]);
    db.exec('DROP TRIGGER refuse');
    expect(gateway.flushNow().flushed).toBe(2);
    expect(titles()).toEqual(['good', 'bad']);
  });

  test('drops the one update at fault when it fails again', () => {
    const errors = vi.spyOn(console, 'error');
    refuse('bad');
    emit(setTitle(1, 'one'));
    emit(setTitle(2, 'bad'));
    emit(setTitle(3, 'two'));
    // The first failure keeps all three updates. The second attempt finds the one at fault, logs
    // it and writes the others; the dropped one is included in the count of 3.
    gateway.flushNow();
    expect(gateway.flushNow()).toEqual({ ok: true, flushed: 3, overflowed: false });
    expect(titles()).toEqual(['one', 'two']);
    expect(errors).toHaveBeenCalledWith(expect.stringContaining('update dropped'), expect.anything());
  });

  // These faults have nothing to do with the content of an update. Dropping updates for them would
  // empty the queue for no gain, so they must be told apart from a rejected write by their codes.
  test.each([
    ['the account', codedError('ACCOUNT_IDENTITY_PENDING')],
    ['the disk', Object.assign(new Error('disk full'), { code: 'SQLITE_FULL' })],
  ])('drops nothing for a fault of %s', (_who, failure) => {
    let fails = true;
    start({
      assertCurrent: () => {
        if (fails) throw failure;
      },
    });
    emit(setTitle(1, 'kept'));
    // Four attempts are more than the two after which an update at fault would be dropped.
    for (let attempt = 0; attempt < 4; attempt++) expect(gateway.flushNow().ok).toBe(false);
    fails = false;
    expect(gateway.flushNow().flushed).toBe(1);
    expect(titles()).toEqual(['kept']);
  });

  test('is not repeated for ever for the sake of its follow-up', () => {
    // The follow-up fails on each call, though the update itself can be written. After two failed
    // flushes the queue is empty and the title is stored, so the third has nothing left to repeat.
    start({
      onFlushComplete: () => {
        throw new Error('no such table');
      },
    });
    emit(setTitle(1, 'written'));
    expect(gateway.flushNow().ok).toBe(false);
    expect(gateway.flushNow().ok).toBe(false);
    expect(gateway.flushNow()).toEqual({ ok: true, flushed: 0, overflowed: false });
    expect(titles()).toEqual(['written']);
  });
});

describe('the order of a batch', () => {
  // Each row comes as an array of list and order, with the order as text. Sorting by list puts
  // archive before main in the expected results.
  const orders = () =>
    db
      .prepare('SELECT list_kind, CAST(order_key AS TEXT) FROM td_chat_positions ORDER BY list_kind')
      .raw()
      .all();

  // The updates of a case go into one batch, and their order decides the result. In the first
  // case, applying the removal last would leave no row. In the second, the draft sets main to 5
  // and archive to 6, then main moves to 7; the other way round main would end at 5. In the third,
  // order 0 means that the chat is not in the list, so its row goes.
  test.each([
    [
      'a removal before the chat comes back',
      [
        { _: 'updateChatRemovedFromList', chat_id: 1, chat_list: mainList },
        { _: 'updateChatPosition', chat_id: 1, position: position(mainList, '7') },
      ],
      [['main', '7']],
    ],
    [
      'a draft before a newer place',
      [
        {
          _: 'updateChatDraftMessage',
          chat_id: 1,
          positions: [position(mainList, '5'), position(archiveList, '6')],
        },
        { _: 'updateChatPosition', chat_id: 1, position: position(mainList, '7') },
      ],
      [
        ['archive', '6'],
        ['main', '7'],
      ],
    ],
    [
      'a last message that takes the chat out of the list',
      [
        { _: 'updateChatPosition', chat_id: 1, position: position(mainList, '5') },
        { _: 'updateChatLastMessage', chat_id: 1, positions: [position(mainList, '0')] },
      ],
      [],
    ],
  ])('keeps %s', (_name, updates, expected) => {
    for (const update of updates) emit(update);
    gateway.flushNow();
    expect(orders()).toEqual(expected);
  });

  test('random updates give the same mirror as applied one by one', () => {
    // Both sides get the same function, so a difference between the two mirrors cannot come from
    // here.
    const hydrationGenerationForList = (list: { _: string }) => `generation of ${list._}`;
    for (let seed = 1; seed <= 30; seed++) {
      const random = createRandom(seed);
      const updates = Array.from({ length: 120 }, () => randomUpdate(random));
      const plain = openTestDatabase();
      project(plain, updates, { hydrationGenerationForList });

      // Each seed needs an empty mirror. The database of the round before is closed first, and the
      // last one is left for the cleanup after the test.
      db.close();
      db = openTestDatabase();
      start({ hydrationGenerationForList });
      for (const update of updates) {
        emit(update);
        // The flushes fall at random points, on average once in 50 updates, so batches of varied
        // length are tried. The clock stands still, so no timer adds a flush. The points come from
        // the same seeded source as the updates, which makes a failing seed repeatable.
        if (random.chance(0.02)) gateway.flushNow();
      }
      gateway.flushNow();
      expect(dumpMirror(db), `seed ${seed}`).toEqual(dumpMirror(plain));
      plain.close();
    }
  });
});

/** Any update that the mirror handles, about a few chats, lists and people, so that they meet often. */
function randomUpdate(random: Random): object {
  const supergroup = random.between(1, 2);
  // Drawn once for each update, so that its parts agree on the chat. The supergroup is drawn
  // separately, so the two may name different chats.
  const chat_id = random.pick([1, 2, supergroupChatId(1), supergroupChatId(2)]);
  const list = () => random.pick([mainList, archiveList, folderList(1)]);
  // Orders run from 0 to 3, so equal orders are frequent, and so is 0, which takes a chat out of a
  // list.
  const place = () => position(list(), String(random.between(0, 3)), random.chance(0.3));
  // There may be no place at all, or two for the same list, where the later one has to win in both
  // mirrors alike.
  const positions = () => Array.from({ length: random.between(0, 2) }, place);
  const word = () => random.pick(['a', 'b', 'c', 'd', 'e']);
  const number = () => random.between(0, 4);
  const topicInfo = () => ({
    chat_id: supergroupChatId(supergroup),
    forum_topic_id: random.between(1, 2),
    name: word(),
  });
  // Only four ids are in use, so messages often meet an id that the chat has already seen. About
  // half of them belong to a forum topic.
  const message = (id = random.between(1, 4)) =>
    textMessage(chat_id, id, word(), {
      topic_id: random.chance(0.5)
        ? { _: 'messageTopicForum', forum_topic_id: random.between(1, 2) }
        : undefined,
    });
  const chatFields = () => ({
    title: word(),
    positions: positions(),
    unread_count: number(),
    last_message: message(),
  });

  // Picks one builder and calls it, so the others draw no random numbers. The update of a single
  // place is listed twice, which gives it two chances to be picked. Among the topic updates one
  // carries only some fields and may name a topic that is not stored, while another brings the
  // whole topic. The last builder makes an object without a kind, which both ways of applying must
  // treat alike. A new kind of update that the mirror handles needs a builder here to be compared.
  return random.pick<() => object>([
    () => ({
      _: 'updateNewChat',
      chat: random.chance(0.5)
        ? privateChat(random.between(1, 2), chatFields())
        : supergroupChat(supergroup, chatFields()),
    }),
    () => ({ _: 'updateChatTitle', chat_id, title: word() }),
    () => ({
      _: 'updateChatLastMessage',
      chat_id,
      last_message: random.pick([message(), null]),
      positions: positions(),
    }),
    () => ({ _: 'updateChatLastMessage', chat_id, positions: positions() }),
    () => ({ _: 'updateChatPosition', chat_id, position: place() }),
    () => ({ _: 'updateChatPosition', chat_id, position: place() }),
    () => ({ _: 'updateChatRemovedFromList', chat_id, chat_list: list() }),
    () => ({ _: 'updateChatAddedToList', chat_id, chat_list: list() }),
    () => ({
      _: 'updateChatDraftMessage',
      chat_id,
      draft_message: random.pick([{ text: word() }, null]),
      positions: positions(),
    }),
    () => ({ _: 'updateChatReadInbox', chat_id, unread_count: number() }),
    () => ({ _: 'updateChatReadOutbox', chat_id, last_read_outbox_message_id: number() }),
    () => ({ _: 'updateChatIsMarkedAsUnread', chat_id, is_marked_as_unread: random.chance(0.5) }),
    () => ({ _: 'updateChatPhoto', chat_id, photo: random.pick([null, { small: { id: number() } }]) }),
    () => ({ _: 'updateChatPermissions', chat_id, permissions: { can_send_polls: random.chance(0.5) } }),
    () => ({ _: 'updateChatAvailableReactions', chat_id, available_reactions: { max: number() } }),
    () => ({ _: 'updateChatNotificationSettings', chat_id, notification_settings: { mute_for: number() } }),
    () => ({ _: 'updateChatBlockList', chat_id, block_list: random.pick([null, { _: 'blockListMain' }]) }),
    () => ({ _: 'updateNewMessage', message: message() }),
    () => ({ _: 'updateMessageSendSucceeded', message: message(), old_message_id: random.between(1, 4) }),
    () => ({ _: 'updateMessageSendFailed', message: message(), old_message_id: random.between(1, 4) }),
    () => ({
      _: 'updateChatFolders',
      chat_folders: [{ id: random.between(1, 3), name: { text: { text: word() } } }],
    }),
    () => ({
      _: 'updateUser',
      user: { id: random.between(1, 2), first_name: word(), status: { _: word() } },
    }),
    () => ({ _: 'updateUserStatus', user_id: random.between(1, 2), status: { _: word() } }),
    () => ({ _: 'updateBasicGroup', basic_group: { id: 1, member_count: number() } }),
    () => ({
      _: 'updateBasicGroupFullInfo',
      basic_group_id: 1,
      basic_group_full_info: { description: word() },
    }),
    () => ({ _: 'updateSupergroup', supergroup: { id: supergroup, is_forum: random.chance(0.5) } }),
    () => ({
      _: 'updateSupergroupFullInfo',
      supergroup_id: supergroup,
      supergroup_full_info: { description: word() },
    }),
    () => ({ _: 'updateForumTopicInfo', info: topicInfo() }),
    () => ({
      _: 'updateForumTopic',
      chat_id,
      forum_topic_id: 1,
      is_pinned: random.chance(0.5),
      unread_mention_count: number(),
    }),
    () => ({
      _: 'updateForumTopic',
      chat_id: supergroupChatId(supergroup),
      forum_topic_id: 1,
      topic: { info: topicInfo(), order: '5' },
    }),
    () => ({ _: 'updateUnreadChatCount', chat_list: list(), unread_count: number() }),
    () => ({ chat_id, title: 'of no kind' }),
  ])();
}
