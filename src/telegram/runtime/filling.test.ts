/*
 * Tests how the runtime fills its mirror: with single entities on request, with the user's
 * contacts, and with the chats and members of a workspace. Each test gets a fresh runtime with a
 * manual clock and a Telegram whose answers are plain functions that it may replace at any time. A
 * test establishes the session, calls the runtime, and advances the clock to let queued work and
 * pauses pass. It then judges the result by the requests that were sent, the rows in the database
 * and the events that the page received.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import {
  createTestRuntime,
  laterAnswer,
  madeChat,
  serveChats,
  type TestRuntime,
  telegramError,
} from './testing';

let test: TestRuntime;

beforeEach(async () => {
  test = await createTestRuntime();
});
afterEach(() => test.dispose());

/**
 * Gives the bare column value, or undefined when the chat has no row, so 'unknown' in the tests
 * below proves that a row was made.
 */
const accessState = (chatId: string) =>
  test.db.prepare('SELECT access_state FROM td_chats WHERE chat_id = ?').pluck().get(chatId);

describe('fetching single entities', () => {
  it('stores a chat and its places, and announces both', async () => {
    test.establish();
    await test.clock.advance(1_000);
    // The first order is larger than a JavaScript number can hold exactly, which is why orders
    // travel as text.
    const positions = [
      { list: { _: 'chatListMain' }, order: '9223372036854775807' },
      { list: { _: 'chatListFolder', chat_folder_id: 3 }, order: '5' },
    ];
    test.telegram.answers.getChat = () => madeChat(5, { positions });
    expect(await test.runtime.entities.primeChat({ chatId: '5' })).toMatchObject({
      ok: true,
      chat: { id: 5 },
    });
    // primeChat only marks what has changed. The event for the page goes out later, so the clock
    // has to move first.
    await test.clock.advance(100);
    expect(test.page.received('td:changed').at(-1)).toMatchObject({
      chatsChanged: ['5'],
      listsChanged: ['main', 'folder:3'],
    });
    expect(accessState('5')).toBe('available');
  });

  it('asks no more for a chat that Telegram does not find, and again for one that it could not tell', async () => {
    const { runtime, telegram } = test;
    test.establish();
    telegram.answers.getChat = ({ chat_id }) => {
      throw chat_id === 1 ? telegramError(400, 'Chat not found') : telegramError(500, 'Internal');
    };
    expect(await runtime.entities.primeChat({ chatId: 1 })).toMatchObject({ error: 'chat_not_found' });
    expect(await runtime.entities.primeChat({ chatId: 1 })).toMatchObject({ skipped: true });
    expect(await runtime.entities.primeChat({ chatId: 2 })).toMatchObject({ error: 'tdlib_error' });
    // Three calls so far have led to two requests: one for chat 1, none for its second call, which
    // was skipped, and one for chat 2.
    expect(telegram.sent('getChat')).toHaveLength(2);
    expect([accessState('1'), accessState('2')]).toEqual(['unavailable', 'unknown']);
    expect(await runtime.entities.primeChat({ chatId: '' })).toMatchObject({ error: 'tdlib_error' });
  });

  it('drops what comes after the projection has been stopped', async () => {
    test.establish();
    const answer = laterAnswer();
    test.telegram.answers.getChat = () => answer.promise;
    const primed = test.runtime.entities.primeChat({ chatId: 1 });
    // Lets the request go out before the projection stops, so that the answer is really under way
    // when its hold lapses.
    await test.clock.advance(0);
    test.runtime.stopAccountProjection();
    answer.give(madeChat(1));
    expect(await primed).toMatchObject({ error: 'stale_client' });
    // The row dates from before the request; the late answer would have made it 'available'.
    expect(accessState('1')).toBe('unknown');
  });

  it('answers summaries after asking once for each chat that lacks one, and for no more than 16 at a time', async () => {
    const { runtime, telegram } = test;
    test.establish();
    await test.clock.advance(1_000);
    let underWay = 0;
    let most = 0;
    telegram.answers.getChat = async ({ chat_id }) => {
      underWay += 1;
      most = Math.max(most, underWay);
      // Keeps each answer open for one more turn. Without it, no two requests would overlap and
      // the highest count would stay at 1.
      await Promise.resolve();
      underWay -= 1;
      return madeChat(Number(chat_id));
    };
    const chatIds = Array.from({ length: 40 }, (_, index) => index + 1);
    // The list names 40 chats, plus a second 5 and an empty id, which both drop out. The second
    // call wants chat 5 while the first is fetching it and joins that request, so 40 are sent and
    // not 41. The wish for 100 workers is cut to 16.
    const [first, second] = await Promise.all([
      runtime.entities.ensureChatSummaries({ chatIds: [...chatIds, '5', ''], concurrency: 100 }),
      runtime.entities.ensureChatSummaries({ chatIds: [5] }),
    ]);
    expect(first.items.map(({ chatId }) => chatId)).toEqual(chatIds.map(String));
    expect(second.items).toMatchObject([{ chatId: '5', title: 'Chat 5' }]);
    expect(telegram.sent('getChat')).toHaveLength(40);
    expect(most).toBe(16);
    // From here the identity of the account is open, so the call must reject rather than answer
    // with summaries.
    test.account.accountLifecycle.markIdentityPending();
    await expect(runtime.entities.ensureChatSummaries({ chatIds: [99] })).rejects.toThrow(
      'ACCOUNT_IDENTITY_PENDING',
    );
  });

  it('stores groups under the id that was asked for, and answers null for those it cannot get', async () => {
    const { runtime, telegram, db } = test;
    test.establish();
    // The answer has no id, as in Telegram's own records, so the 7 in the row can only come from
    // the request.
    telegram.answers.getSupergroupFullInfo = () => ({ _: 'supergroupFullInfo', description: 'About' });
    telegram.answers.getBasicGroup = () => {
      throw telegramError(400, 'Group not found');
    };
    expect(await runtime.entities.primeSupergroupFullInfo({ supergroupId: 7 })).toMatchObject({
      description: 'About',
    });
    expect(db.prepare('SELECT supergroup_id, description FROM td_supergroup_full_info').get()).toEqual({
      supergroup_id: '7',
      description: 'About',
    });
    expect(await runtime.entities.primeBasicGroup({ basicGroupId: 7 })).toBeNull();
  });

  it('replaces a forum’s topics by all that Telegram has, be it none', async () => {
    const { runtime, telegram, db } = test;
    test.establish();
    const topic = { info: { forum_topic_id: 2, name: 'News' }, order: '1' };
    telegram.answers.getForumTopics = () => ({ topics: [topic] });
    expect(await runtime.entities.primeForumTopics({ chatId: 1 })).toEqual({
      ok: true,
      count: 1,
      fullyLoaded: true,
    });
    // An empty answer is a success too: the topic stored a moment ago must go, and must not be
    // kept as if the fetch had failed.
    telegram.answers.getForumTopics = () => ({ topics: [] });
    expect(await runtime.entities.primeForumTopics({ chatId: 1 })).toEqual({
      ok: true,
      count: 0,
      fullyLoaded: true,
    });
    expect(db.prepare('SELECT count(*) FROM td_forum_topics').pluck().get()).toBe(0);
  });
});

describe('the people catalog', () => {
  // Read anew at each getContacts, so a test can change who is a contact. It is shared by the
  // tests of this block, and whoever alters it has to restore it.
  const contacts = new Set([1, 2, 3]);

  beforeEach(() => {
    serveChats(test.telegram, { main: [madeChat(9)] });
    test.telegram.answers.getContacts = () => ({ _: 'users', user_ids: [...contacts] });
    test.telegram.answers.getUser = ({ user_id }) => ({
      _: 'user',
      id: user_id,
      first_name: `User ${user_id}`,
    });
  });

  const storedContacts = () =>
    test.db.prepare('SELECT user_id FROM td_users WHERE is_contact = 1 ORDER BY user_id').pluck().all();

  it('is ready once people and chat lists are complete, and follows a contact that is given up', async () => {
    const { runtime, clock, telegram, db } = test;
    expect(runtime.ensurePeopleProjection()).toBe('loading');
    test.establish();
    expect(runtime.ensurePeopleProjection()).toBe('loading');
    await clock.advance(1_000);
    expect(runtime.ensurePeopleProjection()).toBe('ready');
    await clock.advance(0);
    expect(telegram.sent('getContacts')).toHaveLength(2); // once more, because the lists are complete now
    expect(storedContacts()).toEqual(['1', '2', '3']);
    // User 9 is known through the chat list but is not among the contacts, so the row exists with
    // the mark off.
    expect(db.prepare('SELECT is_contact FROM td_users WHERE user_id = 9').pluck().get()).toBe(0);

    contacts.delete(3);
    // Empties the record of requests, so the count below covers only the forced refresh.
    telegram.requests.length = 0;
    // Passing true reads the contacts again although they are complete, and the state stays
    // 'ready' meanwhile. The second call falls into the running refresh and adds no request.
    expect(runtime.ensurePeopleProjection(true)).toBe('ready');
    runtime.ensurePeopleProjection(true);
    await clock.advance(100);
    // Puts the contact back for the next test, after the refresh has already read the shorter
    // list.
    contacts.add(3);
    expect(telegram.sent('getContacts')).toHaveLength(1);
    expect(storedContacts()).toEqual(['1', '2']);
    expect(test.page.received('td:changed').at(-1)).toMatchObject({
      peopleChanged: true,
      usersChanged: expect.arrayContaining(['3']),
    });
  });

  it('is partial while somebody is missing, and tried again after a growing pause', async () => {
    const { runtime, clock, telegram } = test;
    test.establish();
    await clock.advance(1_000);
    // One refused user is enough to make the catalog partial, even though the others are stored.
    telegram.answers.getUser = ({ user_id }) =>
      user_id === 2 ? Promise.reject(telegramError(500, 'Internal')) : { _: 'user', id: user_id };
    runtime.ensurePeopleProjection();
    await clock.advance(0);
    expect(runtime.ensurePeopleProjection()).toBe('partial');
    // At 1,900 ms the first pause still holds and the call sends nothing; 100 ms later, at 2,000,
    // the same call starts a new attempt.
    await clock.advance(1_900);
    runtime.ensurePeopleProjection();
    expect(telegram.sent('getContacts')).toHaveLength(1);
    await clock.advance(100);
    runtime.ensurePeopleProjection();
    await clock.advance(0);
    expect(telegram.sent('getContacts')).toHaveLength(2);
  });
});

describe('a workspace’s chats and members', () => {
  // Adds active chats with consecutive ids: from 100 with a count of 70 gives 100 to 169.
  const addChats = (workspaceId: string, from: number, count: number) => {
    const insert = test.db.prepare(
      "INSERT INTO group_chats (id, organizationId, telegramChatId, status) VALUES (?, ?, ?, 'active')",
    );
    for (let id = from; id < from + count; id++) insert.run(`chat-${id}`, workspaceId, String(id));
  };
  const askedChats = () => test.telegram.sent('getChat').map(({ chat_id }) => chat_id);

  it('are fetched where the mirror lacks them, once now and once more when asked again meanwhile', async () => {
    const { runtime, clock, telegram, db } = test;
    addChats('a', 100, 70);
    // User 501 belongs only to a subgroup, so the plain round of fetching must leave that user out
    // and ask for 500 alone.
    db.exec(`INSERT INTO memberships (id, organizationId, entityType, entityId, status, invitationStatus, telegramUserId)
             VALUES ('m', 'a', 'organization', 'a', 'active', 'accepted', '500'),
                    ('s', 'a', 'subgroup', 'x', 'active', 'accepted', '501')`);
    telegram.answers.getChat = ({ chat_id }) =>
      chat_id === 100 ? Promise.reject(telegramError(500, 'Internal')) : madeChat(Number(chat_id));
    telegram.answers.getUser = ({ user_id }) => ({ _: 'user', id: user_id, first_name: 'Member' });
    test.establish();
    await clock.advance(1_000);
    // The second call arrives while the first is at work. It must neither double the requests nor
    // be lost, but lead to one more round.
    runtime.hydrateWorkspaceChats('a');
    runtime.hydrateWorkspaceChats('a');
    await clock.advance(500);
    expect(askedChats()).toHaveLength(70);
    expect(telegram.sent('getUser')).toEqual([{ _: 'getUser', user_id: 500 }]);
    expect(db.prepare('SELECT first_name FROM td_users').pluck().all()).toEqual(['Member']);
    await clock.advance(5_000);
    // The second round asks only for chat 100, the one that failed; the other 69 are in the mirror
    // by now.
    expect(askedChats().slice(70)).toEqual([100]);
    await clock.advance(60_000);
    // Chat 100 has failed again, yet without a new call nobody tries a third time: 70 and 1 make
    // 71.
    expect(askedChats()).toHaveLength(71);
  });

  it('include people whom Telegram has not seen on this device, each asked for once', async () => {
    const { runtime, clock, telegram, db } = test;
    addChats('a', 100, 2);
    const insert = db.prepare(`INSERT INTO memberships
      (id, organizationId, entityType, entityId, status, invitationStatus, telegramUserId)
      VALUES (?, 'a', 'organization', 'a', 'active', ?, ?)`);
    // Ids 500 to 799, with odd ones accepted and even ones pending, so both kinds of membership
    // are covered.
    const members = Array.from({ length: 300 }, (_, index) => 500 + index);
    for (const id of members) insert.run(`m${id}`, id % 2 ? 'accepted' : 'pending', String(id));
    const group = (id: unknown) => ({ _: 'chatTypeSupergroup', supergroup_id: id, is_channel: false });
    telegram.answers.getChat = ({ chat_id }) => madeChat(Number(chat_id), { type: group(chat_id) });
    const seen = new Set<unknown>();
    telegram.answers.getUser = ({ user_id }) => {
      if (!seen.has(user_id)) throw telegramError(400, 'User not found');
      return { _: 'user', id: user_id, first_name: 'Seen' };
    };
    telegram.answers.getSupergroupMembers = ({ supergroup_id, offset }) => {
      // The first group refuses for good and must be left at once, whereas the timeout on the
      // second request is passing and must be tried again.
      if (supergroup_id === 100) throw telegramError(400, 'CHAT_ADMIN_REQUIRED');
      if (telegram.sent('getSupergroupMembers').length === 2) throw telegramError(500, 'Request timeout');
      // Shorter than asked for, as Telegram's pages may be.
      const page = members.slice(0, 299).slice(Number(offset), Number(offset) + 199);
      // The reply holds bare ids; names reach the mirror through these updates, which come before
      // it.
      for (const id of page) telegram.emit({ _: 'updateUser', user: { _: 'user', id, first_name: 'Seen' } });
      return { members: page.map((id) => ({ id })), total_count: 299 };
    };
    test.establish();
    await clock.advance(1_000);
    const { findUnseen, searchOf } = runtime.workspacePeople;
    expect(searchOf('a', ['799'])).toBe('running');
    // Leaving and returning to the workspace must not restart the search or ask for anybody twice.
    for (const shown of ['a', null, 'a', null]) {
      runtime.hydrateWorkspaceChats(shown);
      await clock.advance(1);
    }
    // User 4 is no member of the workspace, so nobody is looking for that id and it is not
    // reported as unseen.
    expect(findUnseen('a', [500, 799, 4])).toEqual([500, 799]);
    expect(searchOf('a', ['799'])).toBe('running');
    expect(test.page.received('db:changed')).toEqual([]);
    await clock.advance(60_000);
    expect(findUnseen('a', [500, 799, 4])).toEqual([]); // nobody is looked for any more
    expect(searchOf('a', ['799'])).toBe('complete');
    expect(searchOf('a', ['799', '900'])).toBe('running'); // somebody new
    // One event for the whole search, sent at its end, not one for each person found.
    expect(test.page.received('db:changed')).toMatchObject([{ orgId: 'a', tables: ['memberships'] }]);
    const known = () => db.prepare("SELECT count(*) FROM td_users WHERE first_name = 'Seen'").pluck().get();
    // The groups list 500 to 798. User 799 is in none of them, so 299 of the 300 members get a
    // name.
    expect(known()).toBe(299);
    runtime.hydrateWorkspaceChats('a');
    await clock.advance(60_000);
    expect(telegram.sent('getUser')).toHaveLength(300);
    // Offset 0 is asked of group 100 and refused, then of group 101, which times out, then of 101
    // again. That page brings 199 members, so the next starts at 199 and brings the last 100.
    expect(telegram.sent('getSupergroupMembers').map(({ offset }) => offset)).toEqual([0, 0, 0, 199]);
    addChats('a', 102, 1);
    // A chat that has not been searched may hold the missing person, so the finished search counts
    // as partial again.
    expect(searchOf('a', ['799'])).toBe('partial');
  });

  it.each([
    ['the chat list is read before their turn', 2_000, () => test.runtime.hydrateWorkspaceChats(null)],
    ['an earlier search ends meanwhile', 1_100, () => test.runtime.workspacePeople.fetch('a')],
  ])('never leave a list waiting for somebody new when %s', async (_, joinedAfterMs, interfere) => {
    const { runtime, clock, telegram, db } = test;
    const members: string[] = [];
    // Extends the list that readList passes on, so the next reading asks about the new member as
    // well.
    const join = (userId: string) => {
      members.push(userId);
      db.prepare(`INSERT INTO memberships
        (id, organizationId, entityType, entityId, status, invitationStatus, telegramUserId)
        VALUES (@userId, 'a', 'organization', 'a', 'active', 'pending', @userId)`).run({ userId });
    };
    addChats('a', 100, 1);
    telegram.answers.getChat = () =>
      madeChat(100, { type: { _: 'chatTypeSupergroup', supergroup_id: 100, is_channel: false } });
    telegram.answers.getUser = () => Promise.reject(telegramError(400, 'User not found'));
    telegram.answers.getSupergroupMembers = () => ({ members: [{ id: 1 }], total_count: 1 });
    test.establish();
    await clock.advance(1_000);

    let search = '';
    // Acts as the page does: it reads the state of the search, then asks for the workspace to be
    // filled.
    const readList = () => {
      search = runtime.workspacePeople.searchOf('a', members);
      runtime.hydrateWorkspaceChats('a');
    };
    // Reads the list again only when the page has been told of a change. If the runtime failed to
    // send that event, search would keep its old value and the test would fail.
    const follow = async (ms: number) => {
      for (const end = clock.now() + ms; clock.now() < end; ) {
        const told = test.page.received('db:changed').length;
        await clock.advance(50);
        if (test.page.received('db:changed').length > told) readList();
      }
    };
    join('500');
    readList();
    await follow(joinedAfterMs);
    join('501');
    readList();
    // Not awaited, so the disturbance runs while the search for the new member is still due.
    void interfere();
    await follow(10_000);
    expect(search).toBe('complete');
  });

  it('are searched first, and quickly, for people whom the page shows without a name, even former members', async () => {
    const { runtime, clock, telegram, db } = test;
    addChats('a', 100, 4);
    // Chat 102 belongs to the subgroup of users 700 and 701, and chat 103 was brought in by 701.
    // These ties decide the order expected at the end.
    db.exec(`UPDATE group_chats SET subgroupId = 's' WHERE telegramChatId = '102';
             UPDATE group_chats SET onboardedByUserId = '701' WHERE telegramChatId = '103';
             INSERT INTO memberships (id, organizationId, entityType, entityId, status, invitationStatus, telegramUserId)
             VALUES ('o', 'a', 'organization', 'a', 'active', 'accepted', '500'),
                    ('s', 'a', 'subgroup', 's', 'removed', 'accepted', '700'),
                    ('t', 'a', 'subgroup', 's', 'active', 'accepted', '701')`);
    const group = (id: unknown) => ({ _: 'chatTypeSupergroup', supergroup_id: id, is_channel: false });
    telegram.answers.getChat = ({ chat_id }) => madeChat(Number(chat_id), { type: group(chat_id) });
    telegram.answers.getUser = ({ user_id }) => {
      if (user_id !== 500) throw telegramError(400, 'User not found');
      return { _: 'user', id: 500, first_name: 'Known' };
    };
    // The one member listed is none of those sought, so the search cannot stop early and has to
    // visit all four groups.
    telegram.answers.getSupergroupMembers = () => ({ members: [{ id: 1 }], total_count: 2 });
    test.establish();
    await clock.advance(1_000);
    runtime.hydrateWorkspaceChats('a');
    await clock.advance(5_000);
    expect(telegram.sent('getSupergroupMembers')).toEqual([]); // everybody is known
    // User 700 has been removed from the subgroup but may still be shown without a name, so a
    // former member has to be searched for too.
    for (const userId of ['700', '701']) runtime.workspacePeople.lookFor(userId);
    await clock.advance(900);
    const groups = telegram.sent('getSupergroupMembers').map(({ supergroup_id }) => supergroup_id);
    // The subgroup's chat comes first, then the one that 701 brought in, then the others in their
    // stored order.
    expect(groups).toEqual([102, 103, 100, 101]);
  });

  it('give way to another workspace at once', async () => {
    const { runtime, clock, telegram } = test;
    addChats('a', 100, 70);
    addChats('b', 300, 1);
    test.establish();
    await clock.advance(1_000);
    const answer = laterAnswer();
    // Requests for the first workspace stay open until the test refuses them, which shows whether
    // the second has to wait for them.
    telegram.answers.getChat = ({ chat_id }) => (chat_id === 300 ? madeChat(300) : answer.promise);
    runtime.hydrateWorkspaceChats('a');
    runtime.hydrateWorkspaceChats('b');
    await clock.advance(0);
    // Four chats of the first workspace are under way, and chat 300 is asked for beside them
    // without waiting for a free place.
    expect(askedChats()).toEqual([100, 101, 102, 103, 300]);
    telegram.answers.getChat = ({ chat_id }) => madeChat(Number(chat_id));
    answer.refuse(telegramError(500, 'Internal'));
    await clock.advance(10_000);
    // The first workspace reaches 32 of its 70 chats, and chat 300 makes 33; the remaining 38 are
    // not asked for once the other workspace is shown.
    expect(askedChats()).toHaveLength(33); // the page that had been begun
  });
});
