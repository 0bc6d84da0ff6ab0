/*
 * Sends requests through the test core's page to the read handlers and checks both the answer and
 * the background work that it starts. A new core with one known chat and its user is set up before
 * each test. Mocks stand in for hydration, chat lookup and file access, and they are shared
 * between tests, so their calls must be cleared first.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { InvokeChannel, PayloadOf } from '../../core/bridge/contract';
import { createTestCore, type TestCore } from '../../core/testing';
import { createForumTopicsRepository } from '../mirror';
import { mainList, position, privateChat, project } from '../mirror/testing';
import { normalizeUserIdList, registerProjectionReadIpc } from './channels';

let core: TestCore;
const hydrateWorkspaceChats = vi.fn();
/**
 * Has to return a promise, because the handler chains `catch` on the result. Clearing the mocks
 * forgets their calls but keeps this implementation.
 */
const ensureChatSummaries = vi.fn(async (_request: { chatIds: string[] }) => {});
const allowEmbeddedLocalFiles = vi.fn();

beforeEach(async () => {
  vi.clearAllMocks();
  core = await createTestCore();
  core.activate('1');
  registerProjectionReadIpc({
    registry: core.registry,
    getDb: () => core.db,
    getViewerId: () => core.account.accountLifecycle.getActiveTelegramUserId(),
    runtime: { isListLoaded: (key) => key === 'archive', hydrateWorkspaceChats, ensureChatSummaries },
    allowEmbeddedLocalFiles,
  });
  const chat = privateChat(5, { positions: [position(mainList, '3')] });
  project(core.db, [
    { _: 'updateNewChat', chat },
    { _: 'updateUser', user: { id: 5, first_name: 'Ada' } },
  ]);
});
afterEach(() => core.dispose());

test('tells a list that Telegram has yet to send from one without chats', async () => {
  // The runtime stub reports just the archive as loaded, so an empty folder is marked as loading
  // while an empty archive is final.
  expect(await ask('td:listChats', { listKey: 'folder:3' })).toMatchObject({ items: [], isLoading: true });
  expect(await ask('td:listChats', { listKey: 'archive' })).toEqual({ items: [], nextCursor: null });
});

/**
 * Stands below a test that uses it, which works because test bodies run after the whole module has
 * been evaluated.
 */
const ask = <C extends InvokeChannel>(channel: C, payload?: PayloadOf<C>) =>
  core.page.invoke(channel, payload);

test('a chat list is answered at once, and the workspace shown with it is filled in', async () => {
  const page = await ask('td:listChats', { listKey: 'main' });
  expect(page).toMatchObject({ items: [{ chatId: '5' }], nextCursor: null });
  expect(hydrateWorkspaceChats).toHaveBeenLastCalledWith(undefined);
  expect(allowEmbeddedLocalFiles).toHaveBeenCalledWith(page);
  await ask('td:getWorkspaceSubgroupCounts', { listKey: 'main', filters: { workspaceId: 'w' } });
  expect(hydrateWorkspaceChats).toHaveBeenLastCalledWith('w');
  // Drops the earlier call with 'w'. The handler counts before it hydrates, so a request refused
  // for want of a workspace must leave the mock untouched.
  hydrateWorkspaceChats.mockClear();
  await expect(ask('td:getWorkspaceSubgroupCounts', { listKey: 'main' })).rejects.toThrow(
    'Workspace is required',
  );
  expect(hydrateWorkspaceChats).not.toHaveBeenCalled();
});

describe('chats of which too little is known', () => {
  test('are looked up in the background, unless Telegram has refused them', async () => {
    core.db.exec(
      `INSERT INTO td_chats (chat_id, access_state) VALUES ('6', 'unavailable'), ('7', 'unknown')`,
    );
    expect(await ask('td:getChatSummaries', { chatIds: [5, 6, '7', '8'] })).toMatchObject({
      items: [{ chatId: '5' }, { chatId: '6' }, { chatId: '7' }],
    });
    // Chat 5 is complete and 6 is refused. Chat 7 has a row without title or type, and 8 has no
    // row, so these two are asked for, as text.
    expect(ensureChatSummaries).toHaveBeenCalledExactlyOnceWith({ chatIds: ['7', '8'] });

    core.db.exec(
      `INSERT INTO group_chats (id, organizationId, telegramChatId, status) VALUES ('g', 'w', '-9', 'active')`,
    );
    await ask('td:getOrgChatPage', { orgId: 'w' });
    expect(ensureChatSummaries).toHaveBeenLastCalledWith({ chatIds: ['-9'] });
  });

  test('do not spoil the answer when that fails', async () => {
    const warn = vi.spyOn(console, 'warn');
    ensureChatSummaries.mockRejectedValueOnce(new Error('offline'));
    // The handler does not wait for the lookup, so its rejection reaches the log and not the page.
    expect(await ask('td:getChatSummaries', { chatIds: ['8'] })).toEqual({ items: [] });
    expect(warn).toHaveBeenCalledWith('[td:catalog] targeted chat resolution failed', expect.any(Error));
    warn.mockRestore();
  });
});

test('single records are answered, or null', async () => {
  expect(await ask('td:getUser', { userId: 5 })).toMatchObject({ userId: '5', firstName: 'Ada' });
  expect(await ask('td:getUser')).toBeNull();
  expect(await ask('td:getSupergroup', { supergroupId: '9' })).toBeNull();
  expect(await ask('td:listForumTopics', { chatId: '5' })).toEqual({ items: [] });
});

test('whoever holds topics is sent only what has changed', async () => {
  const topic = (id: number, name: string) => ({ info: { forum_topic_id: id, name } });
  const topics = createForumTopicsRepository(core.db);
  topics.replaceAllForChat('5', [topic(1, 'News'), topic(2, 'Rides'), topic(3, 'Old')], 100);
  // Maps each topic to the update time that the page holds. Topic 1 still has 100 and is left out,
  // topic 2 now has 200 and is sent again, and topic 3 is gone.
  const known = { 1: 100, 2: 100, 3: 100 };
  topics.upsertFromForumTopic('5', topic(2, 'Trips'), 200);
  topics.deleteByKey('5', '3');
  const answer = await ask('td:listForumTopics', { chatId: '5', known });
  expect(answer).toMatchObject({ items: [{ name: 'Trips' }], order: expect.arrayContaining(['1', '2']) });
  // `arrayContaining` tolerates extra entries, so the lengths are pinned separately. A deleted
  // topic shows by its absence from `order`.
  expect(answer).toMatchObject({ items: { length: 1 }, order: { length: 2 } });
});

test('folders are listed and forgotten', async () => {
  project(core.db, [
    { _: 'updateChatFolders', chat_folders: [{ id: 4 }, { id: 2, name: { text: { text: 'Work' } } }] },
  ]);
  await ask('td:deleteFolder', { folderId: 4 });
  // The remaining folder keeps index 1; deleting its neighbour does not renumber it.
  expect(await ask('td:listFolders')).toEqual({
    items: [{ folderId: 2, title: 'Work', iconName: null, orderIndex: 1 }],
  });
});

test('nothing is answered while the account is locked', async () => {
  core.account.accountLifecycle.markIdentityPending();
  await expect(ask('td:getUnreadCounts')).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
});

test('a list of users is cleaned and cut', () => {
  expect(normalizeUserIdList([7, ' 7 ', '', 8])).toEqual(['7', '8']);
  expect(normalizeUserIdList('7')).toEqual([]);
  // Ids 0 to 699 are distinct, and 0 survives the filter because it is already the text '0' by
  // then.
  expect(normalizeUserIdList(Array.from({ length: 700 }, (_, index) => index))).toHaveLength(600);
});
