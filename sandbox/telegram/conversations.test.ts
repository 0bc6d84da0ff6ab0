/*
 * Drives a page against the sandbox's Telegram and compares what the page gets with the generated
 * world or with the sandbox's own record of requests. Most steps go through `page.ask`, the page's
 * higher-level requests; `page.invoke` calls Telegram methods directly, to set up or inspect a
 * chat's state. Where timing matters, a test holds a request back with `telegram.hold` or waits
 * for it with `telegram.arrived`. The world is generated once, while the page and its Telegram are
 * opened for each test.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type {
  ChatHistoryPage,
  ChatMembersPage,
  GifPage,
  MessageSearchPage,
  MessagingForwardResult,
  MessagingSendResult,
} from '../../src/shared/telegram-conversations';
import type { TestPage } from '../../src/telegram/gate/testing';
import { runTelegramEntitySearch } from '../../src/telegram/search';
import { generateWorld } from '../world';
import type { SandboxTelegram } from './index';
import type { Td } from './td';
import { openPage } from './testing-page';

// Tests what the page reads and sends in conversations, with the sandbox's Telegram.

const world = generateWorld({ workspaceSizes: [40], chats: 60 });

let telegram: SandboxTelegram;
let page: TestPage;
let close: () => Promise<void>;
// Tests rely on this fresh start: several use the request id 'one', and the last one counts
// `openChat` requests from zero.
beforeEach(async () => {
  ({ telegram, page, close } = await openPage(world));
});
afterEach(() => close());

/**
 * A private chat has the same id as the person, so this serves as a chat id too.
 */
const friendId = Number(world.contactIds[0]);
const text = (words: string) => ({
  _: 'inputMessageText',
  text: { _: 'formattedText', text: words, entities: [] },
  clear_draft: true,
});
/**
 * Equal arguments give equal requests, and the request id is what marks a second one as a
 * repetition.
 */
const sending = (requestId: string, words: string) => ({
  requestId,
  method: 'sendMessage',
  params: { chat_id: friendId, input_message_content: text(words) },
});
const saveDraft = (words: string) =>
  page.invoke('setChatDraftMessage', {
    chat_id: friendId,
    message_thread_id: 0,
    draft_message: { _: 'draftMessage', date: 1, input_message_text: text(words) },
  });
const friendChat = async () => (await page.invoke('getChat', { chat_id: friendId })) as Td.chat;
/**
 * Gives undefined when the chat has no draft, which is what the tests expect after a draft was
 * cleared.
 */
const draftOf = (chat: Td.chat) =>
  (chat.draft_message?.input_message_text as Td.inputMessageText | undefined)?.text.text;

describe('writing', () => {
  it('sends once for two requests of one id, and takes the draft away', async () => {
    await saveDraft('Hello th');
    const request = sending('one', 'Hello there');
    // Both requests are under way together, so the second can't simply find a finished result of
    // the first.
    const answers = await Promise.all([
      page.ask<MessagingSendResult>('messaging:send', request),
      page.ask<MessagingSendResult>('messaging:send', request),
    ]);
    expect(answers[0]).toMatchObject({ result: { _: 'message' }, draftCleanupError: null });
    expect(answers[1]).toEqual(answers[0]);
    const { messages } = await page.ask<ChatHistoryPage>('entity:historyPage', {
      chatId: friendId,
      limit: 5,
    });
    const words = messages.map(({ content }) => content._ === 'messageText' && content.text.text);
    // Equal answers alone would not rule out a second message, so the history is counted as well.
    // Content that isn't text became `false` above and drops out here.
    expect(words.filter((it) => it === 'Hello there')).toHaveLength(1);
    expect(draftOf(await friendChat())).toBeUndefined();
  });

  it('keeps the draft that was saved while a message was on its way', async () => {
    const release = telegram.hold('sendMessage');
    const sent = page.ask<MessagingSendResult>('messaging:send', sending('one', 'Hello'));
    // The draft must be saved after the send has reached Telegram and before it is released.
    // Without this wait it could be saved too early and count as the draft that the message
    // replaces.
    await telegram.arrived('sendMessage');
    await saveDraft('And by the way');
    release();
    expect(await sent).toMatchObject({ result: { _: 'message' }, draftCleanupError: null });
    expect(draftOf(await friendChat())).toBe('And by the way');
  });

  it('forwards to every chat that takes it, and names those that do not', async () => {
    const { messages } = await page.ask<ChatHistoryPage>('entity:historyPage', {
      chatId: friendId,
      limit: 1,
    });
    // The first destination is the user's own chat, the second an id that is expected to fail. One
    // failure must not reject the whole request: each destination gets an outcome, in the order
    // given.
    const { outcomes } = await page.ask<MessagingForwardResult>('messaging:forward', {
      requestId: 'one',
      fromChatId: friendId,
      messageIds: messages.map(({ id }) => id),
      destinations: [{ chatId: Number(world.userId) }, { chatId: 1 }],
    });
    expect(outcomes.map(({ error }) => error === null)).toEqual([true, false]);
  });
});

describe('reading', () => {
  // An upgraded group has its older messages in a second chat with another id. The test pages
  // backwards from the new chat into the old one.
  it('goes back across the upgrade of a group, without a gap or a repetition', async () => {
    const { chatId } = world.telegram.upgradedGroups[0]!;
    const read: Td.message[] = [];
    const limit = 100;
    let request: object = { chatId: Number(chatId), limit };
    for (;;) {
      const next = await page.ask<ChatHistoryPage>('entity:historyPage', request);
      read.push(...next.messages);
      expect(next.identityReady).toBe(true);
      // A short page counts as the end of everything. The page that reaches the start of the new
      // group therefore has to be filled up from the old one, or reading would stop at the
      // boundary.
      if (next.messages.length < limit) break;
      // The cursor is a message id, which means something only within one chat, so the chat it
      // belongs to goes along as `sourceChatId`.
      request = {
        chatId: Number(chatId),
        fromMessageId: next.cursor,
        sourceChatId: next.migratedFromChatId,
        limit,
      };
    }
    const inside = read.filter((message) => message.chat_id === Number(chatId));
    // Cutting by count works because the new group's messages are all expected before those of the
    // old one.
    const before = read.slice(inside.length);
    for (const part of [inside, before]) {
      expect(part.length).toBeGreaterThan(0);
      expect(new Set(part.map((message) => message.chat_id)).size).toBe(1);
      const ids = part.map(({ id }) => id);
      // Ids are compared within each part, since the two chats number their messages separately.
      // The set drops repetitions, so ids 9, 7, 7 would be compared with 9, 7 and fail.
      expect(ids).toEqual([...new Set(ids)].sort((a, b) => b - a));
    }

    const counted = await page.ask<Record<string, number>>('entity:mediaCounts', {
      chatId: Number(chatId),
      filters: { photos: { _: 'searchMessagesFilterPhoto' } },
    });
    // `read` spans both chats, so the count asked for under the new id must include the photos
    // from before the upgrade.
    const photos = read.filter(({ content }) => content._ === 'messagePhoto').length;
    expect(counted).toEqual({ photos });
  });

  it('finds messages of one kind, and the members of a group by name', async () => {
    const group = world.chats.find((chat) => chat.kind === 'supergroup' && chat.creatorId === world.userId)!;
    const chatId = Number(group.id);
    const found = await page.ask<MessageSearchPage>('entity:searchPage', {
      chatId,
      filter: { _: 'searchMessagesFilterPhoto' },
      fromMessageId: 0,
      limit: 5,
    });
    expect(found.messages.length).toBeGreaterThan(0);
    // Comparing sets accepts any number of results but no other kind of content among them.
    expect(new Set(found.messages.map(({ content }) => content._))).toEqual(new Set(['messagePhoto']));

    const person = world.people.find(({ id }) => id !== world.userId && group.memberIds.includes(id))!;
    const { users } = await page.ask<ChatMembersPage>('entity:members', { chatId, query: person.firstName });
    expect(users.map(({ id }) => String(id))).toContain(person.id);
    const everybody = await page.ask<ChatMembersPage>('entity:members', { chatId });
    // Without a query the total covers the whole group, not just the members on the returned page.
    expect(everybody.totalCount).toBe(group.memberIds.length);
  });

  it('finds people and groups by what is typed, strangers by their exact name', async () => {
    const find = async (query: string) => {
      const context = { db: page.db, tdInvoke: page.runtime.invokeDirect, viewerId: world.userId };
      const { items } = await runTelegramEntitySearch({ query, kind: 'both' }, context);
      // People get an '@' before their id, because a private chat and its person share one id and
      // would otherwise look the same in the results.
      return items.map((item) => (item.entityType === 'chat' ? item.chatId : `@${item.userId}`));
    };
    // A stranger here is somebody with a username who is neither a contact nor in a private chat
    // with the user, so local knowledge of these can't explain the match.
    const known = new Set([...world.telegram.privateChatIds, ...world.contactIds]);
    const stranger = world.people.find(({ id, username }) => username && !known.has(id))!;
    const found = await find(`@${stranger.username}`);
    // The exact name has to give two results: the chat with the stranger and the person.
    expect(found).toContain(stranger.id);
    expect(found).toContain(`@${stranger.id}`);
    const { chatId, username } = world.telegram.publicNames[0]!;
    expect(await find(username)).toContain(chatId);
  });

  it('finds stickers and animations, and shows a still picture of them', async () => {
    const set = await page.ask<Td.stickerSet>('entity:stickerSet', '7005');
    const emoji = set.stickers[0]!;
    expect(await page.ask('entity:customEmoji', emoji.id)).toMatchObject({ id: emoji.id });
    const path = await page.ask<string>('entity:customEmojiPreview', emoji.id);
    // A path is of use to the page only if the guard lets the page read it, so the preview's path
    // is checked against the guard.
    expect(await page.guard.isPathAllowedForPage(path)).toBe(true);
    const gifs = await page.ask<GifPage>('entity:gifs', { chatId: friendId, query: '', offset: '' });
    expect(gifs.results[0]).toMatchObject({ animation: { _: 'animation' } });
  });

  it('marks what is on screen as read, in one window or in two', async () => {
    const second = await page.shell.openPage();
    const watch = { subscriptionId: 'chat', chatId: friendId, protect: false };
    // Both windows use the same subscription id for the same chat, yet Telegram may see only one
    // `openChat`.
    await Promise.all([page.ask('view:watchChat', watch), second.contents.invoke('view:watchChat', watch)]);
    expect(telegram.requests('openChat')).toHaveLength(1);
    const { messages } = await page.ask<ChatHistoryPage>('entity:historyPage', {
      chatId: friendId,
      limit: 50,
    });
    await page.ask('view:watchMessages', {
      subscriptionId: 'rows',
      chatId: friendId,
      messageIds: messages.map(({ id }) => id),
      source: null,
    });
    // Messages come newest first, so watching all of them must move the read mark to
    // `messages[0]`.
    expect(await friendChat()).toMatchObject({
      unread_count: 0,
      last_read_inbox_message_id: messages[0]?.id,
    });
    await page.ask('view:unwatchChat', 'chat');
    // The second window still watches the chat, so it has to stay open.
    expect(telegram.requests('closeChat')).toEqual([]);
    second.close();
    // Closing a window returns nothing to wait for, so the test waits until the request arrives
    // before counting it.
    await telegram.arrived('closeChat');
    expect(telegram.requests('closeChat')).toHaveLength(1);
  });
});
