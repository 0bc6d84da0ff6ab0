/*
 * Signs a client in to a generated world and checks that the updates it receives are enough to
 * rebuild the chat list. The single test builds on its own state: it loads the main list until
 * nothing is left, compares it with the answer of `getChats`, walks the update log for the order
 * of introductions, then archives, pins and empties chats and replays the log after the first two.
 */
import { afterEach, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { createTelegram } from './index';
import { connect, deviceFolder, reached, type TestClient } from './testing';

const world = generateWorld({ workspaceSizes: [40], chats: 450 });
const device = deviceFolder();
afterEach(() => device.remove());

/** The chats that a program would show: those with a position in the list, by their order. */
function shownList(client: TestClient, list: string): number[] {
  // Each call replays the whole log, so a chat's later position replaces its earlier one. Orders
  // are 64-bit integers sent as strings, which a plain number could round, hence `bigint`.
  const orders = new Map<number, bigint>();
  for (const update of client.updates) {
    const positions =
      update._ === 'updateChatPosition'
        ? [update.position]
        : update._ === 'updateChatLastMessage'
          ? (update.positions as unknown[])
          : [];
    for (const position of positions as { list: { _: string }; order: string }[]) {
      if (position.list._ !== list) continue;
      // Order '0' means that the chat has left this list.
      if (position.order === '0') orders.delete(Number(update.chat_id));
      else orders.set(Number(update.chat_id), BigInt(position.order));
    }
  }
  // Highest order first; with equal orders the higher id wins, so chats 7 and 9 come out as 9, 7.
  return [...orders]
    .sort(([one, first], [other, second]) => (first === second ? other - one : first < second ? 1 : -1))
    .map(([id]) => id);
}

it('loads a list page by page, and describes everybody before naming them', async () => {
  const client = connect(createTelegram({ world, signedIn: true }).port, device.folder);
  await reached(client, 'authorizationStateReady');
  const pages: number[] = [];
  // The loop has no exit of its own: the load after the last page is rejected, and `catch` makes
  // that error the value of `end`.
  const end = await (async () => {
    for (;;) {
      await client.send('loadChats', { limit: 200 });
      pages.push(shownList(client, 'chatListMain').length);
    }
  })().catch((error: unknown) => error);
  expect(end).toMatchObject({ code: 404, message: 'Not Found' });
  const { chat_ids } = await client.send('getChats', { limit: 1000 });
  // Although 200 are asked for, a load adds 100 chats, and the last one adds the rest.
  expect(pages).toEqual([100, 200, 300, 400, chat_ids.length]);
  expect(shownList(client, 'chatListMain')).toEqual(chat_ids);
  expect(chat_ids.slice(0, 3).map(String)).toEqual(world.telegram.pinnedChatIds);

  const described = new Set<string>();
  for (const update of client.updates) {
    const { user, supergroup, basic_group, chat } = update as Record<string, { id: number; type: object }>;
    if (user) described.add(`user ${user.id}`);
    if (supergroup) described.add(`supergroup ${supergroup.id}`);
    if (basic_group) described.add(`basic group ${basic_group.id}`);
    if (chat) {
      const type = chat.type as { user_id?: number; supergroup_id?: number; basic_group_id?: number };
      const subject = type.user_id
        ? `user ${type.user_id}`
        : type.supergroup_id
          ? `supergroup ${type.supergroup_id}`
          : `basic group ${type.basic_group_id}`;
      // Checked during the walk, so a subject described only after its chat fails here.
      expect(described).toContain(subject);
      described.add(`chat ${chat.id}`);
    } else if (update.chat_id) expect(described).toContain(`chat ${update.chat_id}`);
  }

  const moved = chat_ids[10]!;
  await client.send('addChatToList', { chat_id: moved, chat_list: { _: 'chatListArchive' } });
  expect(shownList(client, 'chatListMain')).toEqual(chat_ids.filter((id) => id !== moved));
  // Private chats have positive ids, groups negative ones. Starting at place 20 picks a chat that
  // pinning really has to move.
  const person = chat_ids.slice(20).find((id) => id > 0)!;
  await client.send('toggleChatIsPinned', { chat_id: person, is_pinned: true });
  expect(shownList(client, 'chatListMain')[0]).toBe(person);
  await client.send('deleteChatHistory', { chat_id: person, remove_from_chat_list: false });
  expect(client.updates).toContainEqual(
    expect.objectContaining({ _: 'updateChatLastMessage', chat_id: person, last_message: null }),
  );
});
