/*
 * Checks how a workspace's chats are paged, sorted, searched and counted, against a real SQLite
 * database that is opened anew before each test. The setup projects Telegram updates into the
 * mirror tables and inserts onboarding records beside them, so a chat can have one without the
 * other. Most tests then walk the pages through `readAll` and compare chat ids; the rest look at
 * single pages or unread counts. Expected lists name groups by their small numbers, which `id`
 * turns into chat ids.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import type { OrgChatCursor, OrgChatPageRequest } from '../../shared/telegram-records';
import {
  archiveList,
  mainList,
  position,
  project,
  supergroupChat,
  supergroupChatId,
} from '../mirror/testing';
import { createOrgChatPageRepository, type OrgChatPageRepository } from './workspace-chat-pages';

let db: Db;
let pages: OrgChatPageRepository;

const id = (group: number) => String(supergroupChatId(group));

/** Onboards the group into the workspace. */
function onboard(
  group: number,
  subgroupId: string | null = null,
  status = 'active',
  recordId = `record-${group}`,
) {
  db.prepare(
    `INSERT INTO group_chats (id, organizationId, telegramChatId, subgroupId, type, status, onboardedByUserId)
     VALUES (?, 'w', ?, ?, 'shared', ?, '1')`,
  ).run(recordId, id(group), subgroupId, status);
}

/**
 * `fields` is spread last, so it can replace the main list position: group 4 ends up in the
 * archive only, and its order '0' goes unused.
 */
const known = (group: number, title: string, order: string, fields = {}) => ({
  _: 'updateNewChat',
  chat: supergroupChat(group, { title, positions: [position(mainList, order)], ...fields }),
});

beforeEach(() => {
  db = openTestDatabase();
  pages = createOrgChatPageRepository(db);
  const subgroup = db.prepare(
    "INSERT INTO subgroups (id, organizationId, name, status) VALUES (?, 'w', ?, 'active')",
  );
  // Compared by bytes, these names would sort Zebra, ÉTÉ, écoute; with case and accents folded
  // they sort écoute, ÉTÉ, Zebra, which the subgroup test expects.
  subgroup.run('s1', 'écoute');
  subgroup.run('s2', 'Zebra');
  subgroup.run('s3', 'ÉTÉ');
  // The two largest order keys differ by one and lie beyond what a JavaScript number holds
  // exactly, so a conversion to number would make groups 1 and 2 tie.
  project(db, [
    known(1, 'Сад', '9223372036854775806'),
    known(2, 'Garden', '9223372036854775807', { unread_count: 3 }),
    known(3, 'Kitchen', '5', { is_marked_as_unread: true }),
    known(4, 'Archive', '0', { positions: [position(archiveList, '8')] }),
    { _: 'updateSupergroup', supergroup: { id: 3, status: { _: 'chatMemberStatusAdministrator' } } },
  ]);
  onboard(1, 's1');
  // No subgroup row has this id, so the chat counts as being in no subgroup and comes first when
  // sorted by subgroup.
  onboard(2, 'uncategorized');
  onboard(3, 's2');
  onboard(4, 's3');
  // Group 5 has a record but no stored chat: it comes last by date, and only its id can find it.
  onboard(5, 's1');
  onboard(6, null, 'removed');
});
afterEach(() => db.close());

/**
 * Follows `nextCursor` until it is null. `cursor` and `limit` come after the spread, so a request
 * cannot override them.
 */
function readAll(request: Partial<OrgChatPageRequest>, limit = 2): string[] {
  const ids: string[] = [];
  let cursor: OrgChatCursor | null = null;
  do {
    const page = pages.getOrgChatPage({ orgId: 'w', ...request, cursor, limit });
    ids.push(...page.items.map((item) => item.chatId));
    cursor = page.nextCursor;
  } while (cursor);
  return ids;
}

describe("a workspace's chats", () => {
  test.each<[string, Partial<OrgChatPageRequest>, number[]]>([
    ['in the order of the chat list', { sortBy: 'date' }, [2, 1, 3, 4, 5]],
    ['by subgroup, whatever the letter case and accents', { sortBy: 'subgroup' }, [2, 1, 5, 4, 3]],
    ['of one subgroup', { subgroupId: 's1', sortBy: 'subgroup' }, [1, 5]],
    ['of no subgroup', { subgroupId: 'uncategorized' }, [2]],
    ['with a title in any letter case', { searchQuery: ' САД ' }, [1]],
    ['with part of an id', { searchQuery: '00005' }, [5]],
    ['that the account does not administer', { membershipFilter: 'non_admin' }, [2, 1, 4, 5]],
  ])('come %s', (_how, request, groups) => {
    // A limit of 1 resumes from a cursor after each row, while 50 fits everything on one page;
    // both must give the same order.
    for (const limit of [1, 2, 50]) expect(readAll(request, limit)).toEqual(groups.map(id));
  });

  test.each(['date', 'subgroup'] as const)('come once for each record, by %s', (sortBy) => {
    // Both records share chat, subgroup and sort key, so only the record id separates them. With a
    // limit of 1 or 2 a page ends between the two, where a cursor without it would skip or repeat
    // one.
    onboard(1, 's1', 'active', 'again');
    for (const limit of [1, 2, 3, 4]) {
      expect(readAll({ sortBy }, limit).filter((chatId) => chatId === id(1))).toHaveLength(2);
      expect(readAll({ sortBy }, limit)).toHaveLength(6);
    }
    // The record is named only where it is needed.
    expect(pages.getOrgChatPage({ orgId: 'w', limit: 1 }).nextCursor).toEqual({
      isPinned: 0,
      orderKey: '9223372036854775807',
      chatId: id(2),
    });
  });

  test('carry their record, and are listed before Telegram has described them', () => {
    const { items } = pages.getOrgChatPage({ orgId: 'w', subgroupId: 's1' });
    expect(items).toMatchObject([
      {
        title: 'Сад',
        chatTypeMeta: { supergroupId: 1, isChannel: false },
        groupChatId: 'record-1',
        groupChatType: 'shared',
        onboardedByUserId: '1',
        subgroupId: 's1',
        positions: [{ listKey: 'main', orderKey: '9223372036854775806' }],
      },
      {
        chatId: id(5),
        title: '',
        chatType: null,
        chatTypeMeta: null,
        unreadCount: null,
        accessState: 'unknown',
      },
    ]);
  });

  test('are counted by subgroup while unread', () => {
    const counts = (searchQuery?: string) =>
      pages.getOrgChatSubgroupUnreadCounts({ orgId: 'w', searchQuery }).items;
    // Chats are counted, not messages: group 2 has three unread messages and adds 1, group 3
    // counts through its unread mark, and subgroups with nothing unread are absent.
    expect(counts()).toEqual([
      { subgroupKey: 's2', unreadChatCount: 1 },
      { subgroupKey: 'uncategorized', unreadChatCount: 1 },
    ]);
    expect(counts('kitchen')).toEqual([{ subgroupKey: 's2', unreadChatCount: 1 }]);
  });
});
