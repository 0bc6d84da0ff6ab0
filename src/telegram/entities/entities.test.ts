/*
 * Drives a TelegramEntityReader through the page's entity channels and checks what it answers and
 * how many requests that costs. Canned replies in test.telegram.answers stand for Telegram,
 * store() writes updates into the mirror with an age of choice, and test.clock moves time by hand.
 * A typical test fills the mirror or sets a reply, calls ask(), then counts the requests with
 * sent(). Replies can be replaced halfway through a test, so the order of assignments and calls
 * matters.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { project, supergroupChat, supergroupChatId } from '../mirror/testing';
import type { TelegramObject } from '../port';
import {
  createTestRuntime,
  laterAnswer,
  madeChat,
  type TestRuntime,
  telegramError,
} from '../runtime/testing';
import { TelegramEntityReader } from '.';

let test: TestRuntime;
let reader: TelegramEntityReader;

// Each test gets a runtime and a reader of its own, so kept answers and request counts cannot pass
// from one test to the next, and sent() can be compared with absolute numbers.
beforeEach(async () => {
  test = await createTestRuntime();
  const { account, clock, db, registry, runtime } = test;
  reader = new TelegramEntityReader({
    runtime,
    account: account.accountStore,
    getDb: () => db,
    allowEmbeddedLocalFiles: () => {},
    // The path is built from the sticker's id, so a test can tell which sticker reached the
    // preview: 77 gives /pictures/77.webp.
    previewSticker: async (sticker) => `/pictures/${sticker.id}.webp`,
    clock,
  });
  reader.register(registry);
  // Look-ups belong to one account, so any state other than active makes the reader drop them.
  account.accountLifecycle.subscribe(({ state }) => state !== 'active' && reader.reset());
  runtime.ensureClient();
  test.activate();
  // The default reply is a bare user with the id that was asked for. Tests that need names, photos
  // or failures replace it.
  test.telegram.answers.getUser = ({ user_id }) => ({ _: 'user', id: user_id });
});
afterEach(() => test.dispose());

/**
 * Goes through the registered handlers rather than the reader's methods, so the payload's shape
 * and the channel names are tested as well.
 */
const ask = (channel: string, payload: unknown) => test.page.invoke(`entity:${channel}`, payload);
const sent = (method: string) => test.telegram.sent(method).length;

/** Telegram's answer for custom emoji, in an order of its own. */
const customEmoji = ({ custom_emoji_ids }: Record<string, unknown>) => ({
  _: 'stickers',
  stickers: (custom_emoji_ids as string[])
    .map((id) => ({ id, full_type: { _: 'stickerFullTypeCustomEmoji', custom_emoji_id: id } }))
    .reverse(),
});

/** Stores Telegram's updates as they stood this long ago. */
const store = (ageMs: number, ...updates: object[]) =>
  project(test.db, updates, { now: test.clock.now() - ageMs });

describe('people', () => {
  it('come from the mirror where it has them, each once, and null where nobody does', async () => {
    // The record is 1e9 ms old, more than eleven days, and is still used: stored people have no
    // age limit, unlike chats and groups.
    store(1e9, { _: 'updateUser', user: { _: 'user', id: 5, first_name: 'Ada' } });
    test.telegram.answers.getUser = () => {
      throw telegramError(400, 'USER_ID_INVALID');
    };
    // The repeated '5' collapses into one entry, and ids come back as the strings that were
    // passed. The failed request for '7' becomes null instead of failing the whole call.
    expect(await ask('hydrateUsers', { userIds: ['5', '5', '7'] })).toEqual([
      { userId: '5', user: { _: 'user', id: 5, first_name: 'Ada' } },
      { userId: '7', user: null },
    ]);
    // The one request is for user 7. User 5 is stored without a photo, so nothing about that
    // record needs renewing.
    expect(sent('getUser')).toBe(1);
    // One more than the 600 allowed; the length alone makes the call fail.
    const tooMany = Array.from({ length: 601 }, (_, id) => id + 1);
    await expect(ask('hydrateUsers', { userIds: tooMany })).rejects.toThrow('INVALID_USER_WINDOW');
    // The string '5' is refused here because this channel wants a real number, while hydrateUsers
    // converts its ids first.
    for (const userId of [0, -3, '5']) {
      await expect(ask('user', { userId })).rejects.toThrow('INVALID_USER_ID');
    }
  });

  it('keep the path of their photo after a restart, but not its old number, and are asked for anew', async () => {
    const photo = (id: number) => ({ small: { id, local: { path: '/ada.jpg' } }, big: { id: id + 1 } });
    const ada = { _: 'user', id: 5, first_name: 'Ada' };
    store(0, { _: 'updateUser', user: { ...ada, profile_photo: photo(70) } });
    expect(await ask('user', { userId: 5 })).toMatchObject({ profile_photo: photo(70) });

    // Turns the stored number into one of an earlier run. File numbers are valid only in the run
    // that gave them out, so the record no longer counts as current and getUser is asked.
    test.db.exec("UPDATE td_users SET avatar_small_file_id = 'earlier:70'");
    test.telegram.answers.getUser = () => {
      throw telegramError(400, 'User not found');
    };
    // With getUser failing, the stored person is still answered: the path survives, since the file
    // is on disk, and both numbers are 0 so that nobody uses the old ones.
    const unnumbered = { small: { id: 0, local: { path: '/ada.jpg' } }, big: { id: 0 } };
    expect(await ask('user', { userId: 5 })).toEqual({ ...ada, profile_photo: unnumbered });
    // The failure before must not stick. As soon as Telegram answers, its photo numbers win over
    // the stored record.
    test.telegram.answers.getUser = () => ({ ...ada, profile_photo: photo(12) });
    expect(await ask('user', { userId: 5 })).toMatchObject({ profile_photo: photo(12) });
  });

  it('are asked for twelve at a time, and no more after the session', async () => {
    // Fourteen entries make the index equal to the user id: entry 0 belongs to nobody, and users 1
    // to 13 are asked for.
    const answers = Array.from({ length: 14 }, () => laterAnswer());
    test.telegram.answers.getUser = ({ user_id }) => answers[Number(user_id)]!.promise;
    const users = answers.slice(1).map((_, index) => ask('user', { userId: index + 1 }));
    // A second call for user 1 while the first is under way shares its request, so it takes no
    // extra place among the twelve.
    const joined = ask('user', { userId: 1 });
    await test.clock.advance(0);
    // Thirteen different users are wanted, so one has to wait until an answer frees a place.
    expect(sent('getUser')).toBe(12);
    answers[1]!.give({ _: 'user', id: 1 });
    expect([await users[0], await joined]).toEqual(Array(2).fill({ _: 'user', id: 1 }));
    await test.clock.advance(0);
    expect(sent('getUser')).toBe(13);
    // The twelve remaining look-ups are cut off here. Answers that arrive afterwards must not
    // reach the callers, who belong to the former session.
    test.account.accountLifecycle.markIdentityPending();
    for (const answer of answers) answer.give({ _: 'user' });
    const outcomes = await Promise.allSettled(users.slice(1));
    // Collecting the messages in a set shows that all twelve failed for the same reason. A
    // fulfilled outcome has no reason, so reading its message would fail the test too.
    expect(new Set(outcomes.map((outcome) => (outcome as { reason: Error }).reason.message))).toEqual(
      new Set(['ACCOUNT_CHANGED']),
    );
  });
});

it('reads the mirror, and soon asks for others, while Telegram leaves a dozen look-ups unanswered', async () => {
  test.telegram.answers.getUser = () => new Promise(() => {});
  // These promises are left pending on purpose and occupy all twelve places. The catch keeps a
  // rejection during clean-up from counting as unhandled.
  for (let id = 1; id <= 12; id++) void ask('user', { userId: id }).catch(() => {});
  await test.clock.advance(0);
  store(0, { _: 'updateNewChat', chat: madeChat(5, { title: 'Known' }) });
  // A fresh mirror record is read before anything queues, so it arrives although no place is free.
  expect(await ask('read', { kind: 'chat', id: 5 })).toMatchObject({ title: 'Known' });

  const administrators = ask('administrators', { chatId: 9 });
  // A new look-up waits behind the silent ones for 2,000 ms: at 1,999 nothing has been sent, one
  // millisecond later the request goes out.
  await test.clock.advance(1_999);
  expect(sent('getChatAdministrators')).toBe(0);
  await test.clock.advance(1);
  await administrators;
});

describe('kept answers', () => {
  it('are asked for again after their time, and after the rights have changed', async () => {
    const administrators = () => ask('administrators', { chatId: 9 });
    await administrators();
    // The answer is kept for 30,000 ms. At 29,999 it is still served, and at exactly 30,000 it is
    // asked for again.
    await test.clock.advance(29_999);
    await administrators();
    expect(sent('getChatAdministrators')).toBe(1);
    await test.clock.advance(1);
    await administrators();
    expect(sent('getChatAdministrators')).toBe(2);

    reader.forgetAdministrators(9);
    // Holds the reply back, so that the rights can change while the request is open.
    const old = laterAnswer();
    test.telegram.answers.getChatAdministrators = () => old.promise;
    const before = administrators();
    await test.clock.advance(0);
    reader.forgetAdministrators(9); // the rights change while an answer is on its way
    test.telegram.answers.getChatAdministrators = () => ({ _: 'chatAdministrators', administrators: [] });
    // This call must start a request of its own; joining the open one would give it the
    // administrators from before the change.
    const after = administrators();
    old.give({ _: 'chatAdministrators', administrators: ['outdated'] });
    // The late reply arrives after the newer look-up began. The last call then proves that it has
    // not replaced the newer answer.
    await before;
    expect(await after).toMatchObject({ administrators: [] });
    expect(await administrators()).toMatchObject({ administrators: [] });
  });

  it('end when Telegram tells of the group, which may have another administrator now', async () => {
    const tell = (administrator_count: number) =>
      store(0, {
        _: 'updateSupergroupFullInfo',
        supergroup_id: 9,
        supergroup_full_info: { _: 'supergroupFullInfo', administrator_count },
      });
    store(0, { _: 'updateNewChat', chat: supergroupChat(9) });
    const chatId = supergroupChatId(9);
    tell(1);
    await ask('administrators', { chatId });
    // Gives the second update a later time than the first. As 1,000 ms is far below the 30,000 an
    // answer is kept, only the update can explain the second request.
    await test.clock.advance(1000);
    await ask('administrators', { chatId });
    expect(sent('getChatAdministrators')).toBe(1);
    tell(2);
    await ask('administrators', { chatId });
    expect(sent('getChatAdministrators')).toBe(2);
  });

  it('are no failures', async () => {
    test.telegram.answers.getCustomEmojiStickers = () => ({ _: 'stickers', stickers: [] });
    // An empty list means that the emoji is missing, which is an error. If the error were kept
    // like a sticker, the preview below would fail as well, since both channels share one look-up.
    await expect(ask('customEmoji', '77')).rejects.toThrow('EMOJI_UNAVAILABLE');
    test.telegram.answers.getCustomEmojiStickers = customEmoji;
    expect(await ask('customEmojiPreview', '77')).toBe('/pictures/77.webp');
  });

  it('are asked for together: a message full of custom emoji is one request', async () => {
    const ids = Array.from({ length: 20 }, (_, index) => String(index + 1));
    test.telegram.answers.getCustomEmojiStickers = customEmoji;
    // Twenty is more than the twelve look-ups that run at a time; under that limit the last eight
    // would miss the batch. The reply is in reverse order, so each sticker must be matched by its
    // id and not by its position.
    const stickers = await Promise.all(ids.map((id) => ask('customEmoji', id)));
    expect(stickers).toMatchObject(ids.map((id) => ({ id })));
    expect(sent('getCustomEmojiStickers')).toBe(1);
  });
});

describe('chats and groups', () => {
  it('are read from the mirror while they are fresh there, and from Telegram afterwards', async () => {
    test.telegram.answers.getChat = () => madeChat(5, { title: 'New' });
    // Moves the clock on first, so that a record dated 10,000 ms back is not older than the reader
    // itself.
    await test.clock.advance(10_000);
    store(10_000, { _: 'updateNewChat', chat: madeChat(5, { title: 'Old' }) });
    expect(await ask('read', { kind: 'chat', id: 5 })).toMatchObject({ title: 'Old' });
    // The third argument forces a refresh, which passes over the stored record though it is only
    // 10,000 ms old.
    expect(await reader.readEntity('chat', 5, true)).toMatchObject({ title: 'New' });
    // Whatever was read or stored so far is now at least 30,000 ms old, so the next read has to
    // ask Telegram.
    await test.clock.advance(30_000);
    test.telegram.answers.getChat = () => madeChat(5, { title: 'Newest' });
    expect(await ask('read', { kind: 'chat', id: 5 })).toMatchObject({ title: 'Newest' });
    expect(sent('getChat')).toBe(2);
  });

  it('show what Telegram has changed since they were stored', async () => {
    const chat_id = 5;
    const changed = {
      title: 'After',
      has_protected_content: true,
      message_auto_delete_time: 86_400,
      photo: { _: 'chatPhotoInfo', small: { id: 9 } },
      permissions: { _: 'chatPermissions', can_send_basic_messages: true },
      notification_settings: { _: 'chatNotificationSettings', mute_for: 60 },
    };
    const chat = { _: 'chat', id: chat_id, type: { _: 'chatTypePrivate', user_id: chat_id } };
    // The updates apply in this order on top of the first one. The last carries no block_list,
    // which means that the chat is no longer blocked.
    store(
      0,
      { _: 'updateNewChat', chat: { ...chat, title: 'Before', block_list: { _: 'blockListMain' } } },
      { _: 'updateChatTitle', chat_id, title: changed.title },
      { _: 'updateChatPhoto', chat_id, photo: changed.photo },
      { _: 'updateChatPermissions', chat_id, permissions: changed.permissions },
      { _: 'updateChatNotificationSettings', chat_id, notification_settings: changed.notification_settings },
      { _: 'updateChatHasProtectedContent', chat_id, has_protected_content: true },
      { _: 'updateChatMessageAutoDeleteTime', chat_id, message_auto_delete_time: 86_400 },
      { _: 'updateChatBlockList', chat_id },
    );
    // Compares the whole chat, so a block_list left over from the first update would fail here, as
    // would any field that missed its update.
    expect(await ask('read', { kind: 'chat', id: chat_id })).toEqual({ ...chat, ...changed });
  });

  it('are refused where they do not exist', async () => {
    test.telegram.answers.getChat = () => {
      throw telegramError(400, 'Chat not found');
    };
    await expect(ask('read', { kind: 'chat', id: 5 })).rejects.toThrow('CHAT_UNAVAILABLE');
    await expect(ask('read', { kind: 'chat', id: 5 })).rejects.toThrow('CHAT_UNAVAILABLE');
    // Two refusals cost a single request: the second call does not ask again for a chat just found
    // missing.
    expect(sent('getChat')).toBe(1);
    // People have a channel of their own, so 'user' is no kind here. Every plain object inherits
    // 'constructor', so a careless look-up by property name would take it for a known kind.
    for (const kind of ['user', 'constructor']) {
      await expect(ask('read', { kind, id: 5 })).rejects.toThrow('INVALID_ENTITY_KIND');
    }
    await expect(ask('read', { kind: 'chat', id: 'x' })).rejects.toThrow('INVALID_ENTITY_ID');
    // A failure on Telegram's side gives the general error, and not the one that says a chat does
    // not exist.
    test.telegram.answers.getSupergroup = () => {
      throw telegramError(500, 'Internal');
    };
    await expect(ask('read', { kind: 'supergroup', id: 5 })).rejects.toThrow('ENTITY_UNAVAILABLE');
  });
});

describe('the members of a group', () => {
  const chatId = supergroupChatId(7);
  const member = (user_id: number, more: object = {}) => ({
    member_id: { _: 'messageSenderUser', user_id },
    ...more,
  });

  it('are read page by page, until Telegram has no more', async () => {
    store(0, { _: 'updateNewChat', chat: supergroupChat(7) });
    // Exactly 200 entries: user 1 with a tag, one chat that is a member, and users 2 to 199.
    const members = [
      member(1, { tag: 'Host' }),
      { member_id: { _: 'messageSenderChat', chat_id: 8 } },
      ...Array.from({ length: 198 }, (_, index) => member(index + 2)),
    ];
    test.telegram.answers.getSupergroupMembers = () => ({ total_count: 1_000, members });
    // User 2 cannot be read. Of the 199 people on the page 198 are left, while the page still
    // counts as 200 for the offset.
    test.telegram.answers.getUser = ({ user_id }) => {
      if (user_id === 2) throw telegramError(400, 'USER_ID_INVALID');
      return { _: 'user', id: user_id };
    };
    const page = (await ask('members', { chatId, limit: 500, query: ' ada ' })) as { users: object[] };
    expect(page).toMatchObject({ tags: [[1, 'Host']], totalCount: 1_000, hasMore: true });
    expect(page.users).toHaveLength(198);
    // The limit of 500 was cut to 200, and the blanks around the query were removed.
    expect(test.telegram.sent('getSupergroupMembers')[0]).toMatchObject({
      supergroup_id: 7,
      filter: { _: 'supergroupMembersFilterSearch', query: 'ada' },
      offset: 0,
      limit: 200,
    });
    // The last page: 800 + 200 reaches the total of 1,000, so nothing follows.
    expect(await ask('members', { chatId, offset: 800 })).toMatchObject({ hasMore: false });
    members.pop(); // a deleted account leaves its page one short
    // Only 199 entries came, but 200 + 199 is below 1,000. A short page must not end the list.
    expect(await ask('members', { chatId, offset: 200 })).toMatchObject({ hasMore: true });
    // An empty page ends the list whatever the total says; otherwise the page would ask forever.
    members.length = 0;
    expect(await ask('members', { chatId, offset: 400 })).toMatchObject({ hasMore: false });
  });

  it('of a small group come all at once, and its bots bring their commands', async () => {
    const type = { _: 'chatTypeBasicGroup', basic_group_id: 3 };
    const commands = [{ _: 'botCommand', command: 'plan', description: 'Plans' }];
    const basic_group_full_info = {
      _: 'basicGroupFullInfo',
      members: [member(1), member(2)],
      bot_commands: [{ _: 'botCommands', bot_user_id: 8, commands }],
    };
    store(
      0,
      { _: 'updateNewChat', chat: madeChat(-3, { type }) },
      { _: 'updateBasicGroupFullInfo', basic_group_id: 3, basic_group_full_info },
      { _: 'updateUser', user: { _: 'user', id: 8, usernames: { active_usernames: ['planner'] } } },
    );
    // Both members come back in spite of the limit of 1. The group's record gives no separate
    // total, so the people are counted.
    expect(await ask('members', { chatId: -3, limit: 1 })).toMatchObject({
      users: [{ id: 1 }, { id: 2 }],
      totalCount: 2,
      hasMore: false,
    });
    expect(await ask('botCommands', { chatId: -3 })).toEqual([
      { ...commands[0], bot_user_id: 8, bot_username: 'planner' },
    ]);
  });
});

describe('counting and finding media', () => {
  it('counts what was sent before the group was upgraded too, as far as Telegram tells', async () => {
    const { answers } = test.telegram;
    answers.getChat = () => supergroupChat(7);
    answers.getSupergroupFullInfo = () => ({
      upgraded_from_basic_group_id: 3,
      upgraded_from_max_message_id: 90,
    });
    answers.createBasicGroupChat = () => ({ _: 'chat', id: -3 });
    const counts = new Map<unknown, number>([
      [supergroupChatId(7), 10],
      [-3, 5],
    ]);
    // A chat without an entry gives -1, which the reader refuses. Removing entries from the map is
    // how the test makes a count fail.
    answers.getChatMessageCount = ({ chat_id }) => ({ _: 'count', count: counts.get(chat_id) ?? -1 });
    const request = {
      chatId: supergroupChatId(7),
      filters: { photos: { _: 'searchMessagesFilterPhoto' } },
    };
    // 10 messages from the supergroup and 5 from the group it came from make 15.
    expect(await ask('mediaCounts', request)).toEqual({ photos: 15 });
    // When only the old group's count fails, it adds 0, and the 10 of the current chat still
    // stand.
    counts.delete(-3);
    expect(await ask('mediaCounts', request)).toEqual({ photos: 10 });
    // Without a valid count for the current chat there is nothing to show, so the whole request
    // fails.
    counts.clear();
    await expect(ask('mediaCounts', request)).rejects.toThrow('INVALID_MEDIA_COUNT');
    expect(await ask('migratedHistory', { chatId: supergroupChatId(7) })).toEqual({
      migratedFromChatId: -3,
      upgradedFromMaxMessageId: 90,
    });
    // Three counts and the migratedHistory call needed the origin, and all four used the same kept
    // answer.
    expect(sent('createBasicGroupChat')).toBe(1);
  });

  it('answers only the animations that the bot finds', async () => {
    const { answers } = test.telegram;
    const animation = { _: 'animation' };
    answers.searchPublicChat = (): TelegramObject => madeChat(40);
    answers.getInlineQueryResults = () => ({
      inline_query_id: '6',
      results: [{ _: 'inlineQueryResultArticle' }, { _: 'inlineQueryResultAnimation', id: 'a', animation }],
    });
    // The article is dropped, and a reply without a next offset becomes an empty string.
    expect(await ask('gifs', { chatId: 5, query: ' cat ', offset: '' })).toEqual({
      results: [{ queryId: '6', resultId: 'a', animation }],
      nextOffset: '',
    });
    expect(test.telegram.sent('getInlineQueryResults')[0]).toMatchObject({ bot_user_id: 40, query: 'cat' });
  });
});
