/*
 * Checks the entity search from the query to the ranked items, with a real test database as the
 * mirror and a scripted Telegram behind it. Each test stores chats through projected updates, sets
 * `answers` for the requests it expects, and compares the items as well as the names collected in
 * `asked`. Those names matter as much as the finds: several tests prove that a request was not
 * made. The table at the end tests the match reasons on their own.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import type { TelegramEntitySearchItem, TelegramEntitySearchRequest } from '../../shared/telegram-records';
import {
  archiveList,
  mainList,
  position,
  privateChat,
  project,
  supergroupChat,
  supergroupChatId,
} from '../mirror/testing';
import { checked } from '../requests';
import { runTelegramEntitySearch } from '.';
import { matchReason } from './ranking';

type Answers = Record<string, unknown>;

/**
 * Made afresh before each test. tdInvoke and search read these variables when they are called, so
 * a test may reassign them halfway.
 */
let db: Db;
let answers: Answers;
let asked: string[];

beforeEach(() => {
  db = openTestDatabase();
  answers = {};
  asked = [];
});
afterEach(() => db.close());

/** A response may be computed from the request's fields; without a response the request fails. */
const tdInvoke = checked(async (method, fields) => {
  // Noted before the answer is looked up, so failed requests are listed too.
  asked.push(method);
  const answer = answers[method];
  const made = typeof answer === 'function' ? answer(fields) : answer;
  // Any falsy result fails the request, so a computed answer can refuse a single id by returning
  // false.
  if (!made) throw new Error('Not found');
  return made;
});

async function search(request: Partial<TelegramEntitySearchRequest>) {
  const context = { db, tdInvoke, viewerId: '1' };
  return (await runTelegramEntitySearch({ query: 'ada', kind: 'both', ...request }, context)).items;
}

const idOf = (item: TelegramEntitySearchItem) =>
  item.entityType === 'chat' ? item.chatId : `@${item.userId}`;
/**
 * The date of the last message is what earns a chat its points for recency.
 */
const at = (date: number) => ({ last_message: { id: 1, date, content: { _: 'messageText' } } });
const store = (...chats: object[]) =>
  project(
    db,
    chats.map((chat) => ({ _: 'updateNewChat', chat })),
  );

describe('the search of everything', () => {
  it('puts the finds of all sources into one order, each once', async () => {
    store(
      privateChat(5, { title: 'Ada', ...at(1_000_000_000) }),
      privateChat(6, { title: 'Nevada', ...at(1_000_000_000) }),
      supergroupChat(7, { title: 'Reading' }),
    );
    project(db, [
      {
        _: 'updateSupergroup',
        supergroup: {
          id: 7,
          usernames: { active_usernames: ['ada_reads'] },
          status: { _: 'chatMemberStatusLeft' },
        },
      },
    ]);
    // Chats 5 and 7 are found here as well as in the mirror, yet must appear once and keep the
    // mirror as their source.
    answers = {
      searchChats: { chat_ids: [5, supergroupChatId(7)] },
      searchRecentlyFoundChats: { chat_ids: [9, 10, Number.NaN, 9] },
      // Chat 10 gets false and so fails to load, which must drop that one find and not the search.
      getChat: ({ chat_id }: { chat_id: number }) =>
        chat_id === 9 && privateChat(9, { title: 'Somebody', ...at(500_000_000) }),
    };
    const items = await search({ includeGlobal: false });
    // The last summand is recency: a date of 1,000,000,000 gives 10,000 points and half of it
    // 5,000. Chat 7 has no message, so its 1,080 puts it last in spite of the better match.
    expect(items.map((item) => [idOf(item), item.source, item.matchReason, item.rank])).toEqual([
      ['5', 'local_projection', 'title_prefix', 1_000 + 50 + 10_000],
      ['6', 'local_projection', 'title', 1_000 + 10_000],
      ['9', 'td_recently_found', 'recent', 775 + 30 + 5_000],
      [String(supergroupChatId(7)), 'local_projection', 'username_prefix', 1_000 + 80],
    ]);
    expect(items[3]).toMatchObject({ username: 'ada_reads', isMember: false });
    // The two getChat requests are for 9 and 10. The invalid id, the repeated 9 and the chats that
    // the mirror holds cost none, and without the global search no public one is made.
    expect(asked).toEqual(['searchChats', 'searchRecentlyFoundChats', 'getChat', 'getChat']);
  });

  it('answers strangers as people and as chats, but bots as chats only', async () => {
    answers = {
      searchPublicChats: { chat_ids: [20, 21] },
      // The answer exists for 'ada' alone, so finding chat 22 proves that the @ was taken off the
      // query.
      searchPublicChat: ({ username }: { username: string }) => username === 'ada' && privateChat(22),
      getChat: ({ chat_id }: { chat_id: number }) => privateChat(chat_id),
      getUser: ({ user_id }: { user_id: number }) => ({
        _: 'user',
        id: user_id,
        first_name: 'Ada',
        type: { _: user_id === 21 ? 'userTypeBot' : 'userTypeRegular' },
      }),
    };
    const items = await search({ query: '@ada' });
    expect(items.map((item) => [idOf(item), item.rank])).toEqual([
      ['22', 950 + 120],
      ['@22', 950 + 25],
      ['@20', 650 + 25],
      ['20', 650],
      ['21', 650],
    ]);
    asked = [];
    // A query with a space in it cannot be a username, so the exact lookup is left out.
    await search({ query: 'ada lovelace' });
    expect(asked).not.toContain('searchPublicChat');
  });

  it('asks for the exact username beside all else, unless this device knows it', async () => {
    // This answer never arrives. If the exact lookup waited for it, the poll below would time out;
    // the search itself stays pending, hence no await.
    answers = { searchPublicChats: () => new Promise(() => {}) };
    void search({});
    await expect.poll(() => asked).toContain('searchPublicChat');

    answers = {};
    asked = [];
    store(supergroupChat(7, { title: 'Reading' }));
    const supergroup = { id: 7, usernames: { active_usernames: ['ada'] } };
    project(db, [{ _: 'updateSupergroup', supergroup }]);
    expect(await search({})).toMatchObject([{ username: 'ada', matchReason: 'exact_username' }]);
    expect(asked).not.toContain('searchPublicChat');
  });

  it('still answers what the mirror knows when Telegram fails, and only the wanted kinds', async () => {
    // No answers are set, so every request fails. The secret chat 8 has a matching title too and
    // must stay out.
    store(
      privateChat(5, { title: 'Ada' }),
      supergroupChat(7, { title: 'Ada group' }),
      privateChat(8, { title: 'Ada', type: { _: 'chatTypeSecret', user_id: 5, secret_chat_id: 1 } }),
    );
    // The ids are sorted as text, which puts the supergroup's negative id before '5'.
    expect((await search({})).map(idOf).sort()).toEqual([String(supergroupChatId(7)), '5']);
    expect((await search({ kind: 'group' })).map(idOf)).toEqual([String(supergroupChatId(7))]);
    expect(await search({ query: '  ' })).toEqual([]);
  });

  it('answers three times the limit at most', async () => {
    // Forty finds are more than three times 10, so the cap and not the supply decides the length.
    const chat_ids = Array.from({ length: 40 }, (_, index) => index + 1);
    answers = {
      searchChats: { chat_ids },
      getChat: ({ chat_id }: { chat_id: number }) => privateChat(chat_id),
    };
    expect(await search({ limit: 10 })).toHaveLength(30);
  });
});

it('searches a narrowed list in the mirror alone', async () => {
  store(
    privateChat(5, { title: 'Ada', positions: [position(mainList, '1')] }),
    privateChat(6, { title: 'Ada', positions: [position(archiveList, '1')] }),
  );
  expect(await search({ listKey: 'archive' })).toMatchObject([{ chatId: '6', rank: 0 }]);
  // Both stored chats are private, so the group category leaves nothing although the titles match.
  expect(await search({ filters: { category: 'group_chats' } })).toEqual([]);
  expect(asked).toEqual([]);
});

// Where several reasons apply, the rows fix which one wins: 'ad' begins both Adam and ada, and the
// username prevails; a title's beginning beats a find inside a username. With the @, even the
// title Ada counts as a plain title match. The last row needs ß to equal ss.
it.each([
  ['@Ada', 'Someone', 'ada', 'exact_username'],
  ['ad', 'Adam', 'ada', 'username_prefix'],
  ['ada', 'Adam', 'nevada', 'title_prefix'],
  ['ada', 'Nevada', 'nevada', 'username'],
  ['@ada', 'Ada', null, 'title'],
  ['strasse', 'Straße 7', null, 'title_prefix'],
])('tells how %s finds %s', (query, title, username, reason) => {
  expect(matchReason(query, title, username)).toBe(reason);
});
