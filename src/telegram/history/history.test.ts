import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { MigratedHistory } from '../../shared/telegram-conversations';
import { createTestRuntime, laterAnswer, type TestRuntime } from '../runtime/testing';
import { ChatHistoryPager, MessageSearch } from '.';

const supergroup = -1_000_000_000_007;
const basicGroup = -7;

let test: TestRuntime;
let origin: MigratedHistory | null;
let isReadable: boolean;

beforeEach(async () => {
  test = await createTestRuntime();
  origin = null;
  isReadable = true;
  const { account, registry, runtime } = test;
  const common = {
    send: runtime.invokeWithRecovery,
    account: account.accountStore,
    allowEmbeddedLocalFiles: () => {},
  };
  const history = new ChatHistoryPager({
    ...common,
    resolveChat: async () => {
      if (!isReadable) throw new Error('CHAT_UNAVAILABLE');
      return {};
    },
    migrated: async () => origin,
  });
  for (const service of [history, new MessageSearch(common)]) {
    service.register(registry);
    account.accountLifecycle.subscribe(({ state }) => state !== 'active' && service.reset());
  }
  test.runtime.ensureClient();
  test.activate();
});
afterEach(() => test.dispose());

const read = (request: object) => test.page.invoke('entity:historyPage', request) as Promise<never>;
const idsOf = ({ messages }: { messages: Array<{ id: number }> }) => messages.map(({ id }) => id);

/** The numbers from the first one down to the last. */
const down = (first: number, last: number) => Array.from({ length: first - last + 1 }, (_, i) => first - i);

/** Makes Telegram return older messages than the named one, at most `batch` of them at once, as it does. */
function serveHistory(histories: Record<number, number[]>, batch = 20) {
  const answer = ({ chat_id, from_message_id, limit }: Record<string, unknown>) => {
    const older = (histories[chat_id as number] ?? []).filter(
      (id) => !from_message_id || id < (from_message_id as number),
    );
    const messages = older.slice(0, Math.min(batch, limit as number)).map((id) => ({ id, chat_id }));
    return { _: 'messages', messages };
  };
  test.telegram.answers.getChatHistory = answer;
  test.telegram.answers.getForumTopicHistory = answer;
}

describe('the history of a chat', () => {
  it('goes on in the basic group that the supergroup was upgraded from', async () => {
    serveHistory({ [supergroup]: down(130, 101), [basicGroup]: down(60, 1) });
    origin = { migratedFromChatId: basicGroup, upgradedFromMaxMessageId: 51 };
    const page = await read({ chatId: supergroup, limit: 50 });
    expect(idsOf(page)).toEqual([...down(130, 101), ...down(50, 31)]);
    expect(page).toMatchObject({
      cursor: 31,
      migratedFromChatId: basicGroup,
      fetchingFromMigrated: true,
      identityReady: true,
    });

    const next = await read({
      chatId: supergroup,
      fromMessageId: 31,
      sourceChatId: basicGroup,
      limit: 50,
    });
    expect(idsOf(next)).toEqual(down(30, 1));
    expect(next).toMatchObject({ migratedFromChatId: basicGroup, fetchingFromMigrated: true });
  });

  it('ends with a topic, and does not claim to know the end of a chat that cannot be looked up', async () => {
    serveHistory({ [supergroup]: [3, 2, 1], [basicGroup]: [9] });
    origin = { migratedFromChatId: basicGroup, upgradedFromMaxMessageId: 10 };
    expect(idsOf(await read({ chatId: supergroup, messageThreadId: 42, limit: 50 }))).toEqual([3, 2, 1]);
    expect(test.telegram.sent('getForumTopicHistory')[0]).toMatchObject({ forum_topic_id: 42 });
    isReadable = false;
    expect(await read({ chatId: supergroup, limit: 50 })).toMatchObject({
      cursor: 1,
      migratedFromChatId: null,
      identityReady: false,
    });
  });

  it('keeps the page size within 1 and 100, and ends where Telegram only repeats itself', async () => {
    serveHistory({ 5: down(300, 1) }, 100);
    expect(idsOf(await read({ chatId: 5, limit: 0 }))).toEqual([300]);
    expect(idsOf(await read({ chatId: 5, limit: 500 }))).toHaveLength(100);
    test.telegram.answers.getChatHistory = () => ({ messages: [null, { id: 8, chat_id: 5 }] });
    expect(idsOf(await read({ chatId: 5, limit: 10 }))).toEqual([8]);
  });

  it('shows the page that asks for it how far it is', async () => {
    serveHistory({ 5: [2, 1] }, 1);
    await read({ chatId: 5, limit: 3 });
    expect(test.page.received('entity:historyProgress')).toEqual([]);
    await read({ chatId: 5, limit: 3, progressId: 'one' });
    const progress = test.page.received('entity:historyProgress') as Array<{
      progressId: string;
      page: { stage?: string; messages: Array<{ id: number }> };
    }>;
    expect(progress.every(({ progressId }) => progressId === 'one')).toBe(true);
    expect(progress.map(({ page }) => [page.stage, page.messages.length])).toEqual([
      ['history', 0],
      [undefined, 1],
      ['history', 1],
      [undefined, 2],
      ['history', 2],
      ['migration-chat', 2],
      ['migration-lookup', 2],
    ]);
  });

  it('gives no page to another session than the one that asked', async () => {
    const answer = laterAnswer();
    test.telegram.answers.getChatHistory = () => answer.promise;
    const page = read({ chatId: 5, limit: 10 });
    test.account.accountLifecycle.markIdentityPending();
    test.activate();
    answer.give({ messages: [{ id: 1, chat_id: 5 }] });
    await expect(page).rejects.toThrow('ACCOUNT_CHANGED');
  });
});

describe('searching the messages of a chat', () => {
  /** Returns these pages one after another, each naming the next; null names none. */
  function servePages(pages: Array<[messages: object[], next: number]>) {
    test.telegram.answers.searchChatMessages = () => {
      const [messages, next_from_message_id] = pages.shift()!;
      return { _: 'foundChatMessages', messages, next_from_message_id };
    };
  }
  const photo = { content: { _: 'messagePhoto' } };
  const text = { content: { _: 'messageText' } };

  it('passes over empty pages, five at most', async () => {
    const request = { chatId: 5, filter: null, fromMessageId: 90, limit: 500 };
    servePages([
      [[], 80],
      [[], 70],
      [[], 60],
      [[], 50],
      [[photo], 40],
    ]);
    expect(await test.page.invoke('entity:searchPage', request)).toEqual({
      messages: [photo],
      nextFromMessageId: 40,
    });
    expect(test.telegram.sent('searchChatMessages').at(-1)).toMatchObject({
      from_message_id: 50,
      limit: 100,
      query: '',
    });
    servePages([
      [[], 80],
      [[], 70],
      [[], 60],
      [[], 50],
      [[], 40],
    ]);
    expect(await test.page.invoke('entity:searchPage', request)).toEqual({
      messages: [],
      nextFromMessageId: 0,
    });
    servePages([[[photo], 90]]); // where it already was
    expect(await test.page.invoke('entity:searchPage', request)).toMatchObject({ nextFromMessageId: 0 });
  });

  it('collects as much as is wanted, and only the wanted kinds', async () => {
    const collect = (options: object) =>
      test.page.invoke('entity:searchAll', { chatId: 5, filter: null, options });
    servePages([[Array(100).fill(text), 80]]);
    expect(await collect({ maxTotal: 10 })).toHaveLength(10);
    servePages([
      [[text], 80],
      [[], 70],
      [[photo, text], 60],
      [[photo], 0],
    ]);
    expect(await collect({ onlyContentKinds: ['messagePhoto'], query: 'cat' })).toEqual([photo, photo]);
    expect(test.telegram.sent('searchChatMessages').at(-1)).toMatchObject({ query: 'cat', limit: 100 });
    servePages([
      [[text], 80],
      [[text], 70],
    ]);
    expect(await collect({ maxPages: 2 })).toHaveLength(2);
  });
});
