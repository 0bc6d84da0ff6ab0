// Tests the catalog with the real mirror: after any events, it matches the top of the mirror's list.
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createRandom, type Random } from '../../../../sandbox/world/random';
import type { Db } from '../../../services/sqlite';
import { openTestDatabase } from '../../../services/sqlite/testing';
import { ManualClock } from '../../../shared/concurrency';
import type { ChatCategory, ChatListKey, ChatSummary } from '../../../shared/telegram-records';
import { createTdChangeBus } from '../../../telegram/mirror';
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
} from '../../../telegram/mirror/testing';
import { createChatListQueries } from '../../../telegram/reads/chat-list-queries';
import { scriptBridge } from '../../foundation/testing';
import { ChatCatalog } from './chatCatalog';

const CHATS = 600;
const ROUNDS = 25;
const STEPS_PER_ROUND = 30;
const LISTS = [mainList, archiveList, folderList(1)];
/**
 * Every third chat, from the first on, is a supergroup, and the others are private with the id `at
 * + 1`: supergroup 1, private 2 and 3, supergroup 4. Chat 2, which is moved at the end of each
 * round, is thus a private one.
 */
const CHAT_IDS = Array.from({ length: CHATS }, (_, at) => (at % 3 ? at + 1 : supergroupChatId(at + 1)));

const bridge = scriptBridge();
let db: Db;
beforeEach(() => {
  db = openTestDatabase();
});
afterEach(() => db.close());

/** Too close together for a number to tell them apart, and few enough that many chats share one. */
const someOrder = (random: Random) => String(2n ** 62n + BigInt(random.between(0, 400)));
const somePosition = (random: Random, list = random.pick(LISTS)) =>
  position(list, someOrder(random), random.chance(0.05));
/**
 * A private chat shares its user's id, so a new user type can bring the chat into the bots or take
 * it out of them.
 */
const someUser = (random: Random, id: number) => ({
  _: 'updateUser',
  user: { _: 'user', id, type: { _: random.chance(0.7) ? 'userTypeBot' : 'userTypeRegular' } },
});

function someChat(random: Random, id: number) {
  const positions = LISTS.filter(() => random.chance(0.8)).map((list) => somePosition(random, list));
  const fields = { positions, unread_count: random.between(0, 2) };
  const chat = id > 0 ? privateChat(id, fields) : supergroupChat(supergroupChatId(0) - id, fields);
  return { _: 'updateNewChat', chat };
}

function someUpdate(random: Random): object {
  const chat_id = random.pick(CHAT_IDS);
  const last_message = textMessage(chat_id, random.between(1, 10_000), 'News');
  return random.pick([
    { _: 'updateChatLastMessage', chat_id, last_message, positions: [somePosition(random)] },
    { _: 'updateChatPosition', chat_id, position: somePosition(random) },
    { _: 'updateChatPosition', chat_id, position: position(random.pick(LISTS), '0') },
    { _: 'updateChatRemovedFromList', chat_id, chat_list: random.pick(LISTS) },
    { _: 'updateChatReadInbox', chat_id, unread_count: random.between(0, 1) },
    { _: 'updateChatTitle', chat_id, title: `Title ${last_message.id}` },
    someChat(random, chat_id),
    someUser(random, Math.abs(chat_id)),
  ]);
}

/** A filled mirror whose reads run, and succeed or fail, only when the test says so. */
function createMirror(random: Random) {
  const queries = createChatListQueries(db);
  const clock = new ManualClock();
  const changeBus = createTdChangeBus((change) => bridge.emit('td:changed', change), clock);
  const waiting: Array<(fails: boolean) => void> = [];
  // Splits a read into two waiting steps: the first takes the answer from the database, the second
  // delivers it or fails. Updates can come in between, so an answer may be outdated when it
  // arrives, and the catalog must make up for that from the announced changes.
  const later = <Answer>(read: () => Answer) =>
    new Promise<Answer>((resolve, reject) =>
      waiting.push(() => {
        const answer = read();
        waiting.push((fails) => (fails ? reject(new Error('busy')) : resolve(answer)));
      }),
    );
  project(
    db,
    CHAT_IDS.flatMap((id) => [someChat(random, id), someUser(random, Math.abs(id))]),
  );
  bridge.answer('td:listChats', (request) => later(() => queries.listChats(request)));

  // Takes a waiting step at random, so reads that run together can end in any order. `fails`
  // matters only to a delivery. The immediate lets pending promise callbacks run, which may queue
  // further reads.
  const step = async (fails = false) => {
    waiting.splice(random.between(0, waiting.length - 1), 1)[0]?.(fails);
    await new Promise(setImmediate);
  };
  const readAll = (listKey: ChatListKey, category: ChatCategory) => {
    const items: ChatSummary[] = [];
    let cursor = null;
    do {
      const page = queries.listChats({ listKey, filters: { category }, cursor, limit: 200 });
      items.push(...page.items);
      cursor = page.nextCursor;
    } while (cursor);
    return items;
  };
  return {
    clock,
    readAll,
    step,
    apply: (update: object) => project(db, [update], { changeBus }),
    announce: () => clock.advance(1000),
    async finish(): Promise<void> {
      // Runs one step even with nothing waiting, so that a read just asked for can still be
      // queued, then goes on until the reads, and those they cause, are delivered.
      do await step();
      while (waiting.length > 0);
    },
  };
}

const rowsOf = (catalog: ChatCatalog) => catalog.list.getState().rows;
const idsOf = (catalog: ChatCatalog) => rowsOf(catalog).map(({ chatId }) => chatId);

it.each<[ChatListKey, ChatCategory, number]>([
  ['main', 'all', 1],
  ['main', 'all', 2],
  ['main', 'unread', 3],
  ['main', 'bots', 4],
  ['main', 'group_chats', 5],
  ['archive', 'all', 6],
  ['folder:1', 'all', 7],
])('keeps %s (%s) as a new read would give it, seed %i', async (listKey, category, seed) => {
  const random = createRandom(seed);
  const mirror = createMirror(random);
  const list = LISTS[['main', 'archive', 'folder:1'].indexOf(listKey)];
  const catalog = new ChatCatalog(listKey, category, mirror.clock);
  // Updates and read steps are listed twice to be picked more often. `loadMore` is not awaited,
  // since its read goes on only through later steps, and its rejection after a failed read is
  // expected.
  const steps = [
    () => mirror.apply(someUpdate(random)),
    () => mirror.apply(someUpdate(random)),
    mirror.announce,
    () => mirror.step(random.chance(0.1)),
    () => mirror.step(),
    () => random.chance(0.1) && void catalog.loadMore().catch(() => {}),
    () => catalog.setInView(random.sample(idsOf(catalog), 20)),
  ];

  const leave = catalog.follow();
  await mirror.finish();
  for (let round = 0; round < ROUNDS; round++) {
    for (let step = 0; step < STEPS_PER_ROUND; step++) await random.pick(steps)();
    // Changes missed by a failed read are loaded with the list's next change.
    mirror.apply({ _: 'updateChatPosition', chat_id: 2, position: somePosition(random, list) });
    // The change just applied counts as one of the list itself, so the catalog reads again the
    // chats still marked, in view or not, or the top of the list after a failure.
    await mirror.announce();
    await mirror.finish();

    const all = mirror.readAll(listKey, category);
    // Compares whole summaries, so an outdated title or unread count fails as much as a wrong
    // place.
    expect(rowsOf(catalog)).toEqual(all.slice(0, rowsOf(catalog).length));
    // Fewer rows are right only while more can be loaded.
    expect(catalog.list.getState().hasMore || rowsOf(catalog).length === all.length).toBe(true);
  }
  // Makes sure that reads of named chats took place, more than one per round on average, and not
  // just reads of pages.
  expect(bridge.calls('td:listChats').filter(({ among }) => among).length).toBeGreaterThan(ROUNDS);
  leave();
});

it('reads one row for one message, however many are loaded', async () => {
  const mirror = createMirror(createRandom(1));
  const catalog = new ChatCatalog('main', 'all', mirror.clock);
  const leave = catalog.follow();
  await mirror.finish();
  while (catalog.list.getState().hasMore) {
    // Awaiting it here would never end, because `finish` is what lets its read run.
    void catalog.loadMore();
    await mirror.finish();
  }
  const [chatId, earlierReads] = [idsOf(catalog).at(-1), bridge.calls('td:listChats').length];

  // The greatest signed 64-bit order, far above the random ones, which start at 2^62 and add 400
  // at most.
  const top = position(mainList, String(2n ** 63n - 1n), true);
  mirror.apply({ _: 'updateChatPosition', chat_id: Number(chatId), position: top });
  await mirror.announce();
  await mirror.finish();
  expect(idsOf(catalog)[0]).toBe(chatId);
  // The array must match in length too, so a page read besides the one for this chat would fail.
  expect(bridge.calls('td:listChats').slice(earlierReads)).toMatchObject([{ among: [chatId] }]);
  leave();
});

it('keeps the open chat among the unread ones until another is opened', async () => {
  const mirror = createMirror(createRandom(1));
  const catalog = new ChatCatalog('main', 'unread', mirror.clock);
  const leave = catalog.follow();
  await mirror.finish();
  const before = idsOf(catalog);
  const [, read, next] = before;

  catalog.setOpenChat(read);
  // A chat can be unread by its count or by a mark, so both are cleared; the object carries the
  // fields of either update.
  for (const _ of ['updateChatReadInbox', 'updateChatIsMarkedAsUnread'])
    mirror.apply({ _, chat_id: Number(read), unread_count: 0, is_marked_as_unread: false });
  await mirror.announce();
  await mirror.finish();
  expect([idsOf(catalog), rowsOf(catalog)[1]?.unreadCount]).toEqual([before, 0]);

  // Opening another chat reads the former one again at once, so no change is announced here.
  catalog.setOpenChat(next);
  await mirror.finish();
  expect(idsOf(catalog)).toEqual(before.filter((chatId) => chatId !== read));
  leave();
});
