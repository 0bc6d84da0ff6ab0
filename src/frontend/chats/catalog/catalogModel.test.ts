// The catalog against the real mirror: whatever happens in whatever order, it ends as the top of the mirror's list.
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createRandom, type Random } from '../../../../sandbox/world/random';
import type { Db } from '../../../services/sqlite';
import { openTestDatabase } from '../../../services/sqlite/testing';
import { ManualClock } from '../../../shared/concurrency';
import type { TdChangeSet } from '../../../shared/events';
import type { ChatListFilters, ChatListKey } from '../../../shared/telegram-records';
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
import { fetchChatListWindow } from '../../foundation/clients';
import { scriptBridge } from '../../foundation/testing';
import { useChatCatalogStore } from '.';

const CHATS = 600;
const ROUNDS = 25;
const STEPS_PER_ROUND = 30;
const LISTS = [mainList, archiveList, folderList(1)];
const CHAT_IDS = Array.from({ length: CHATS }, (_, at) => (at % 3 ? at + 1 : supergroupChatId(at + 1)));

const bridge = scriptBridge();
const state = useChatCatalogStore.getState;
let db: Db;
beforeEach(() => {
  db = openTestDatabase();
});
afterEach(() => db.close());

/** Neighbours that a number cannot tell apart, and so few of them that many chats share one. */
const someOrder = (random: Random) => String(2n ** 62n + BigInt(random.between(0, 400)));
const somePosition = (random: Random, list = random.pick(LISTS)) =>
  position(list, someOrder(random), random.chance(0.05));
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

/** A filled mirror whose reads are made, and answered or failed, only when the test says so. */
function createMirror(random: Random) {
  const queries = createChatListQueries(db);
  const announced: TdChangeSet[] = [];
  const changeBus = createTdChangeBus((change) => announced.push(change), new ManualClock());
  const waiting: Array<(fails: boolean) => void> = [];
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
  bridge.answer('td:getChatSummaries', (request) => later(() => queries.getChatSummaries(request)));

  const step = async (fails = false) => {
    waiting.splice(random.between(0, waiting.length - 1), 1)[0]?.(fails);
    await new Promise(setImmediate);
  };
  return {
    announced,
    step,
    announce: changeBus.flushNow,
    apply: (update: object) => project(db, [update], { changeBus }),
    async finish<Result>(work: Promise<Result>): Promise<Result> {
      do await step();
      while (waiting.length > 0);
      return work;
    },
  };
}

it.each<[ChatListKey, ChatListFilters['category'], number]>([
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
  const filters = { category };
  const list = LISTS[['main', 'archive', 'folder:1'].indexOf(listKey)];
  const unlessBusy = (error: Error) => expect(error.message).toBe('busy');
  let applying = Promise.resolve();
  const deliver = () => {
    mirror.announce();
    for (const change of mirror.announced.splice(0))
      applying = applying.then(() =>
        state().applyChangedEvent(change, random.sample(state().chatIds, 20)).catch(unlessBusy),
      );
  };
  const steps = [
    () => mirror.apply(someUpdate(random)),
    () => mirror.apply(someUpdate(random)),
    deliver,
    () => mirror.step(random.chance(0.1)),
    () => mirror.step(),
    () => random.chance(0.1) && void state().loadMore().catch(unlessBusy),
  ];

  await mirror.finish(state().loadInitial(listKey, filters));
  for (let round = 0; round < ROUNDS; round++) {
    for (let step = 0; step < STEPS_PER_ROUND; step++) await random.pick(steps)();
    // What a failed read has lost comes with the list's next change.
    mirror.apply({ _: 'updateChatPosition', chat_id: 2, position: somePosition(random, list) });
    deliver();
    await mirror.finish(applying);

    const { chatIds, chatSummaryById, nextCursor } = state();
    const { items } = await mirror.finish(fetchChatListWindow(listKey, CHATS, filters));
    expect(chatIds.map((chatId) => chatSummaryById[chatId])).toEqual(items.slice(0, chatIds.length));
    const next = nextCursor && createChatListQueries(db).listChats({ listKey, filters, cursor: nextCursor });
    expect(next?.items[0]?.chatId).toBe(items[chatIds.length]?.chatId);
  }
  expect(bridge.calls('td:listChats').filter(({ among }) => among).length).toBeGreaterThan(ROUNDS);
});

it('reads one row for one message, however many are loaded', async () => {
  const mirror = createMirror(createRandom(1));
  await mirror.finish(state().loadInitial('main'));
  while (state().nextCursor) await mirror.finish(state().loadMore());
  const [chatId, earlierReads] = [state().chatIds.at(-1), bridge.calls('td:listChats').length];

  const top = position(mainList, String(2n ** 63n - 1n), true);
  mirror.apply({ _: 'updateChatPosition', chat_id: Number(chatId), position: top });
  mirror.announce();
  await mirror.finish(state().applyChangedEvent(mirror.announced[0]!, []));
  expect(state().chatIds[0]).toBe(chatId);
  expect(bridge.calls('td:listChats').slice(earlierReads)).toMatchObject([{ among: [chatId] }]);
});
