import { expect, it } from 'vitest';
import type { BulkMembershipRequest } from '../../../shared/bulk-membership';
import type { ChatSummary } from '../../../shared/telegram-records';
import { scriptBridge } from '../testing';
import { chatProjectionClient, fetchChatListWindow, mergeChatSummaries } from '.';

const bridge = scriptBridge();

it.each([
  [10, 1000, [50]],
  [450, 1000, [200, 200, 50]],
  [450, 230, [200, 200]],
])('re-reads %i rows of a list of %i in pages of %j', async (count, size, limits) => {
  bridge.answer('td:listChats', ({ cursor, limit = 0 }) => {
    const start = Number(cursor?.chatId ?? 0);
    const end = Math.min(size, start + limit);
    const items = Array.from({ length: end - start }, (_, at) => ({ chatId: String(start + at) }));
    return { items, nextCursor: end < size ? { chatId: String(end) } : null };
  });
  const { items } = await fetchChatListWindow('main', count, { subgroupId: null });
  expect(bridge.calls('td:listChats').map(({ limit }) => limit)).toEqual(limits);
  expect(bridge.calls('td:listChats')[0]).not.toHaveProperty('filters');
  expect(new Set(items.map(({ chatId }) => chatId)).size).toBe(Math.min(size, Math.max(50, count)));
});

it('replaces only the summaries that differ', () => {
  const summary = (chatId: string, orderKey: string) =>
    ({ chatId, chatTypeMeta: null, positions: [{ listKey: 'main', orderKey }] }) as ChatSummary;
  const held = { 1: summary('1', '10'), 2: summary('2', '20') };
  expect(mergeChatSummaries(held, [{ ...summary('1', '10'), chatTypeMeta: {} }])).toBe(held);
  const moved = summary('2', '30');
  const merged = mergeChatSummaries(held, [summary('1', '10'), moved]);
  expect(merged[1]).toBe(held[1]);
  expect(merged[2]).toBe(moved);
});

it('reads many users in slices that the main process accepts', async () => {
  bridge.answer('td:getUsers', ({ userIds }) => userIds.map((id) => ({ userId: String(id) })));
  const userIds = Array.from({ length: 1300 }, (_, id) => String(id));
  const users = await chatProjectionClient.getUsers({ userIds });
  expect(users.map(({ userId }) => userId)).toEqual(userIds);
  expect(bridge.calls('td:getUsers').map((call) => call.userIds.length)).toEqual([600, 600, 100]);
});

it('fails when an addition of members was refused', async () => {
  bridge.answer('td:bulkAddUsersToChats', { error: 'Telegram is not ready' });
  await expect(chatProjectionClient.bulkAddUsersToChats({} as BulkMembershipRequest)).rejects.toThrow(
    'not ready',
  );
});
