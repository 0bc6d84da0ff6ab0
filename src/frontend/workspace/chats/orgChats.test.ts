/*
 * Runs the chat list controller against a fake service and the real organizations store.
 * `setChats` changes both the fake's data and the store's records, which is how a workspace change
 * reaches the controller, while `announce` delivers a Telegram change. The fake logs its page
 * requests, so the tests can check which sections were read as well as what they hold. Object
 * identity is checked with `toBe`, because unchanged rows have to stay the same objects.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TdChangeSet } from '../../../shared/events';
import type { ChatSummary, OrgChatCursor, OrgChatPageRequest } from '../../../shared/telegram-records';
import type { GroupChat, Subgroup } from '../../../shared/workspace-records';
import { useOrganizationsStore } from '../../foundation/stores';
import { type OrgChatPageItem, toOrgChatCardModel } from './orgChatItems';
import { OrgChatsController, type OrgChatsQuery } from './orgChats';

const chat = (chatId: string, fields: Partial<OrgChatPageItem> = {}) =>
  ({
    chatId,
    title: `Chat ${chatId}`,
    accessState: 'available',
    groupChatType: 'internal',
    subgroupId: null,
    positions: [],
    ...fields,
  }) as OrgChatPageItem;

let chats: OrgChatPageItem[];
let requests: OrgChatPageRequest[];
let announce: (change: TdChangeSet) => void;
let stop = () => {};

/**
 * The fake's list is replaced before the store is updated, so that a read started by the store
 * change already finds the new chats.
 */
function setChats(next: OrgChatPageItem[]): void {
  chats = next;
  const groupChats = next.map(
    ({ chatId, subgroupId }) =>
      ({
        organizationId: 'w',
        telegramChatId: chatId,
        subgroupId,
        type: 'internal',
        status: 'active',
      }) as GroupChat,
  );
  useOrganizationsStore.setState({ groupChats });
}

async function open(query: Partial<OrgChatsQuery>) {
  // The previous controller is stopped first; otherwise it would go on reacting to the store and
  // add its requests to the new log.
  stop();
  requests = [];
  const controller = new OrgChatsController(
    { orgId: 'w', sortMode: 'position', ...query },
    {
      async getOrgChatPage(request) {
        requests.push(request);
        const { subgroupId, cursor, limit = 0 } = request;
        // Without a subgroup the whole list is paged; chats that have none are listed under
        // 'uncategorized'.
        const listed = chats.filter(
          (item) => !subgroupId || (item.subgroupId ?? 'uncategorized') === subgroupId,
        );
        // Without a cursor nothing is found, and -1 + 1 starts at 0. A cursor on the 50th chat,
        // index 49, starts the next page at 50.
        const start = listed.findIndex(({ chatId }) => chatId === cursor?.chatId) + 1;
        const items = listed.slice(start, start + limit);
        return {
          items,
          nextCursor:
            start + limit < listed.length ? ({ chatId: items.at(-1)?.chatId } as OrgChatCursor) : null,
        };
      },
      getOrgChatSubgroupUnreadCounts: async () => ({ items: [{ subgroupKey: 'b', unreadChatCount: 2 }] }),
      // Summaries carry only the id and a text, so all other fields of a merged row must come from
      // the row itself.
      getChatSummaries: async ({ chatIds }) => ({
        items: chatIds.map((chatId) => ({ chatId, lastMessageText: 'News' }) as ChatSummary),
      }),
      onProjectionChanged(listener) {
        announce = listener;
        return () => {};
      },
    },
  );
  stop = controller.start();
  // Waits until no section is pending, so that the rows can be compared without depending on
  // timing.
  const settled = async () => {
    await vi.waitFor(() => expect(controller.getSections().filter(({ pending }) => pending)).toEqual([]));
    return controller.getSections();
  };
  await settled();
  return {
    controller,
    settled,
    // Empties the log, so each call reports only the requests since the last one. Sorted, because
    // sections may be requested in any order.
    asked: () =>
      requests
        .splice(0)
        .map(({ subgroupId }) => subgroupId)
        .sort(),
  };
}

beforeEach(() => {
  localStorage.clear();
  // Listed as b, a on purpose of the order check: the sections are expected as a, b.
  const subgroups = ['b', 'a'].map(
    (id) => ({ id, name: id, organizationId: 'w', status: 'active' }) as Subgroup,
  );
  useOrganizationsStore.setState({ subgroups });
  // Chats 1 to 3 are in subgroup a and the other 117 in none, which is more than two pages of 50.
  setChats(
    Array.from({ length: 120 }, (_, index) =>
      chat(String(index + 1), { subgroupId: index < 3 ? 'a' : null }),
    ),
  );
});
afterEach(() => stop());

test('a new chat takes its place without pushing a loaded one out, and the others keep their objects', async () => {
  const { controller, settled } = await open({});
  const before = controller.getSections()[0]?.rows;
  setChats([chat('999'), ...chats]);
  const rows = (await settled())[0]?.rows;
  // The 50 loaded chats plus the new one; the former last row moves from index 49 to 50 as the
  // same object.
  expect(rows).toHaveLength(51);
  expect(rows?.[50]).toBe(before?.[49]);
});

test('a message changes its chat alone, and keeps the workspace fields', async () => {
  const { controller } = await open({});
  const before = controller.getSections()[0]?.rows;
  // Chat 110 lies beyond the loaded page of 50, so the change also names a chat without a row.
  announce({ listsChanged: [], chatsChanged: ['2', '110'] } as unknown as TdChangeSet);
  await vi.waitFor(() =>
    expect(controller.getSections()[0]?.rows[1]).toMatchObject({
      lastMessageText: 'News',
      groupChatType: 'internal',
      subgroupId: 'a',
    }),
  );
  expect(controller.getSections()[0]?.rows[0]).toBe(before?.[0]);
});

test('a moved chat reloads exactly its two sections, and equal records none', async () => {
  const { settled, asked } = await open({ sortMode: 'subgroup' });
  expect(asked()).toEqual(['a', 'b', 'uncategorized']);
  setChats([...chats]);
  expect(asked()).toEqual([]);
  // Chat 1 moves from a to b, leaving two rows in a and one in b. The unread count of 2 for b is
  // the fake's fixed answer.
  setChats([chat('1', { subgroupId: 'b' }), ...chats.slice(1)]);
  expect((await settled()).map(({ label, rows, unreadCount }) => [label, rows.length, unreadCount])).toEqual([
    ['Uncategorized', 50, 0],
    ['a', 2, 0],
    ['b', 1, 2],
  ]);
  expect(asked()).toEqual(['a', 'b']);
});

test('a collapsed section is remembered, and read only for a search', async () => {
  // Each `open` creates a new controller, so the second can know of the collapsed section only
  // from what the first one stored.
  (await open({ sortMode: 'subgroup' })).controller.toggleSubgroupExpanded('a');
  expect((await open({ sortMode: 'subgroup' })).asked()).toEqual(['b', 'uncategorized']);
  expect((await open({ sortMode: 'subgroup', searchQuery: 'chat' })).asked()).toContain('a');
});

// The cases are an untitled chat of unknown access, a chat that was left but keeps its title, and
// one the viewer created.
test.each([
  [{ title: '', accessState: 'unknown' }, 'Not a member', false],
  [{ membershipStatus: 'chatMemberStatusLeft' }, 'Chat 1', false],
  [{ membershipStatus: 'chatMemberStatusCreator' }, 'Chat 1', true],
] as const)('the card of %o', (fields, title, hasAccess) => {
  expect(toOrgChatCardModel(chat('1', fields))).toMatchObject({ chat: { title }, hasAccess });
});
