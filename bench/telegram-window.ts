import type * as Sandbox from '../sandbox/launch';
import type { Td } from '../src/telegram/mirror';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const MESSAGES_PER_PAGE = 50;
const ROUNDS = 300;

/** What the page in its real window waits for while the user scrolls back in a chat. */
export async function run(): Promise<BenchResult[]> {
  const { launchApp } = await loadSandbox();
  const app = await launchApp();
  try {
    await app.signIn();
    return await measureHistoryPage(app);
  } finally {
    await app.kill();
  }
}

/**
 * A page of history through the gate, against Telegram's bare answer and one round trip over the bridge. The bare
 * answer is measured by a call of the same window for which Telegram answers the same messages to the main process,
 * and the main process an empty list to the page; the round trip once empty and once with the same messages in it.
 */
async function measureHistoryPage({ invoke, page, telegram }: Sandbox.SandboxApp): Promise<BenchResult[]> {
  const history = await findHistory(invoke);
  telegram.answer('getChatHistory', () => history);
  telegram.answer('searchChatMessages', () => ({
    ...history,
    _: 'foundChatMessages',
    next_from_message_id: 0,
  }));
  const times = await page.evaluate(
    async ([messages, chatId, limit, count]) => {
      const { api, zulvo } = window;
      const { invoke } = (window as unknown as { sandbox: { invoke(...args: unknown[]): Promise<unknown> } })
        .sandbox;
      const calls = {
        empty: () => zulvo.account.getState(),
        bare: () =>
          zulvo.chats.history.searchAll({
            chatId,
            filter: null,
            options: { limitPerPage: limit, maxPages: 1, onlyContentKinds: ['none'] },
          }),
        carrying: () => invoke('sandbox:echo'),
        whole: () => api.invoke('getChatHistory', { chat_id: chatId, from_message_id: 0, offset: 0, limit }),
      };
      const times = {
        empty: [] as number[],
        bare: [] as number[],
        carrying: [] as number[],
        whole: [] as number[],
      };
      await invoke('sandbox:echo', messages);
      for (let round = 0; round < count; round++) {
        for (const name of ['empty', 'bare', 'carrying', 'whole'] as const) {
          const begin = performance.now();
          await calls[name]();
          times[name].push(performance.now() - begin);
        }
      }
      return times;
    },
    [history, history.messages[0]!.chat_id, MESSAGES_PER_PAGE, ROUNDS] as const,
  );
  const [empty, bare, carrying, whole] = [times.empty, times.bare, times.carrying, times.whole].map(
    median,
  ) as [number, number, number, number];
  const baseline = bare - empty + carrying;
  const name = `A page of ${MESSAGES_PER_PAGE} messages in the window, against Telegram's answer and a round trip`;
  return [
    limited(`${name} with them`, whole / baseline, 'x', 1.5, baseline),
    { name: `${name} with nothing`, value: whole / bare, unit: 'x', baseline: bare, ok: true },
  ];
}

/** A whole page out of any chat of the account. */
async function findHistory(
  invoke: Sandbox.SandboxApp['invoke'],
): Promise<Td.messages & { messages: Td.message[] }> {
  const { chat_ids } = (await invoke('tdlib-invoke', {
    method: 'getChats',
    params: { chat_list: null, limit: 100 },
  })) as unknown as Td.chats;
  for (const chat_id of chat_ids) {
    const messages: Td.message[] = [];
    // Telegram returns fewer than it was asked for at first: what it holds on this device.
    for (
      let from_message_id = 0;
      messages.length < MESSAGES_PER_PAGE;
      from_message_id = messages.at(-1)!.id
    ) {
      const limit = MESSAGES_PER_PAGE - messages.length;
      const params = { chat_id, from_message_id, offset: 0, limit };
      const answer = (await invoke('tdlib-invoke', {
        method: 'getChatHistory',
        params,
      })) as unknown as Td.messages & { messages: Td.message[] };
      if (answer.messages.length === 0) break;
      messages.push(...answer.messages);
    }
    if (messages.length === MESSAGES_PER_PAGE)
      return { _: 'messages', total_count: messages.length, messages };
  }
  throw new Error('No chat has a whole page of messages');
}
