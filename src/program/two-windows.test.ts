/*
 * Runs one staged program in which two windows watch the same chat, and reads from the recorded
 * Telegram requests how often the chat was opened and closed. `stage` holds the world and
 * `program` runs in it, so the end goes in reverse: quit, wait until the program has ended, then
 * close the stage.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { createStage, type Stage, type StagedProgram } from '../../sandbox/in-process';
import type { ChatListPage } from '../shared/telegram-records';

const MAX_TEST_MS = 60_000;
let stage: Stage;
let program: StagedProgram;

beforeAll(async () => {
  stage = await createStage({ world: { workspaceSizes: [12] } });
  program = await stage.start(stage.newProfile());
  await program.establish();
}, MAX_TEST_MS);
afterAll(async () => {
  program.shell.app.quit();
  await program.ended;
  await stage.close();
});

it(
  'a chat that two windows show is opened once, and closed when the last of them has left it',
  async () => {
    const { page, shell } = program;
    const { telegram } = stage;
    const second = await shell.openPage({ page: shell.windows.all()[0]!.options.page });
    const chatId = await vi.waitFor(async () => {
      const { items } = (await page.invoke('td:listChats', { listKey: 'main' })) as ChatListPage;
      expect(items).not.toEqual([]);
      return Number(items[0]!.chatId);
    }, MAX_TEST_MS);
    // Both windows use the same subscription id, so a watch has to be told apart by its window as
    // well.
    const view = { subscriptionId: 'chat', chatId, protect: false };
    await Promise.all([page.invoke('view:watchChat', view), second.contents.invoke('view:watchChat', view)]);
    expect(telegram.requests('openChat')).toEqual([{ _: 'openChat', chat_id: chatId }]);

    await page.invoke('view:unwatchChat', view.subscriptionId);
    await page.invoke('view:visibility', true); // answered after all events about the chat
    expect(telegram.requests('closeChat')).toEqual([]);
    // This window goes without unwatching; its closing must release the chat.
    second.close();
    await telegram.arrived('closeChat');
    expect(telegram.requests('openChat')).toHaveLength(1);
  },
  MAX_TEST_MS,
);
