/*
 * Checks the workspace's chat list against a second, plain implementation of its rules. Each round
 * makes a random workspace from a seed, stores it as SQL rows and projected Telegram updates, and
 * sends random requests to the queries, while expectedView works out the answer from the objects
 * in memory. The paged list, the unpaged search and the subgroup counts must all agree with it, so
 * a rule changed in the view has to be changed in expectedView too. A last test covers a chat that
 * has no projected data.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createRandom, type Random } from '../../../sandbox/world/random';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { foldText } from '../../shared/fold';
import type {
  ChatListCursor,
  ChatListRequest,
  TelegramEntitySearchItem,
} from '../../shared/telegram-records';
import {
  archiveList,
  mainList,
  position,
  privateChat,
  project,
  supergroupChat,
  supergroupChatId,
} from '../mirror/testing';
import { createChatListQueries } from './chat-list-queries';

const workspaceId = 'w';
/**
 * Lies within the range of the made user ids, so the viewer can also turn up as a member or a
 * contact, whom the view must leave out.
 */
const viewerId = '1';

interface MadeWorkspace {
  subgroups: { id: string; status: string }[];
  groupChats: { chatId: string; subgroupId: string | null; type: string; status: string }[];
  members: { userId: string; status: string; invitationStatus: string }[];
  contacts: {
    id: string;
    userId: string;
    name: string | null;
    username: string | null;
    canView: number;
    status: string;
    granted: number;
    subgroupId: string | null;
  }[];
  chats: {
    id: string;
    title: string;
    isPrivate: boolean;
    unread: number;
    date: number;
    isAvailable: boolean;
  }[];
  places: { chatId: string; listKey: string; order: number; isPinned: boolean }[];
  users: { id: string; firstName: string; username: string | null }[];
}

/**
 * The random test replaces it for each seed, so afterEach closes whichever database is open at the
 * end.
 */
let db: Db;
beforeEach(() => {
  db = openTestDatabase();
});
afterEach(() => db.close());

/** A small random workspace with few ids, so that the same chats and people occur in many roles. */
function makeWorkspace(random: Random): MadeWorkspace {
  const userId = () => String(random.between(1, 14));
  const groupId = () => String(supergroupChatId(random.between(1, 8)));
  // No subgroup is stored under 'uncategorized', so it must act like null.
  const subgroupId = () => random.pick([null, 'uncategorized', 's1', 's2', 's3']);
  const name = () => random.pick(['Ada', 'Иван', 'Öykü', '']);
  const many = <T>(count: number, make: (index: number) => T) =>
    Array.from({ length: count }, (_, index) => make(index));
  // For a repeated key the Map keeps the first position and the last value: a1, b, a2 gives a2, b.
  const distinct = <T>(items: T[], keyOf: (item: T) => string) => [
    ...new Map(items.map((item) => [keyOf(item), item])).values(),
  ];
  const chats = distinct(
    many(14, () => {
      const isPrivate = random.chance(0.6);
      return {
        id: isPrivate ? userId() : groupId(),
        title: name(),
        isPrivate,
        unread: random.between(0, 1),
        date: random.between(1, 5),
        isAvailable: random.chance(0.9),
      };
    }),
    (chat) => chat.id,
  );
  // Group chats and contacts keep their duplicates, so one chat may be in two records with
  // different subgroups, and one person may be two contacts. Both are drawn independently of the
  // chats, so some have no stored chat.
  return {
    subgroups: ['s1', 's2', 's3'].map((id) => ({ id, status: random.pick(['active', 'active', 'removed']) })),
    groupChats: many(8, () => ({
      chatId: groupId(),
      subgroupId: subgroupId(),
      type: random.pick(['internal', 'external', 'shared']),
      status: random.pick(['active', 'active', 'removed']),
    })),
    members: distinct(
      many(6, () => ({
        userId: userId(),
        status: random.pick(['active', 'active', 'removed']),
        invitationStatus: random.pick(['accepted', 'pending', 'ignored']),
      })),
      (member) => member.userId,
    ),
    contacts: many(8, (index) => ({
      id: `c${index}`,
      userId: userId(),
      name: random.pick([null, name()]),
      username: random.pick([null, 'ada_l']),
      canView: random.between(0, 1),
      status: random.pick(['active', 'active', 'deleted']),
      granted: random.between(0, 1),
      subgroupId: random.pick(['s1', 's2', null]),
    })),
    chats,
    places: distinct(
      many(12, () => ({
        chatId: random.pick(chats).id,
        listKey: random.pick(['main', 'main', 'archive']),
        order: random.between(1, 9),
        isPinned: random.chance(0.2),
      })),
      (place) => place.chatId + place.listKey,
    ),
    users: distinct(
      many(12, () => ({ id: userId(), firstName: name(), username: random.pick([null, 'Ada_L']) })),
      (user) => user.id,
    ),
  };
}

function store(workspace: MadeWorkspace): void {
  for (const { id, status } of workspace.subgroups) {
    db.prepare('INSERT INTO subgroups (id, organizationId, name, status) VALUES (?, ?, ?, ?)').run(
      id,
      workspaceId,
      id,
      status,
    );
  }
  for (const [index, chat] of workspace.groupChats.entries()) {
    db.prepare(
      'INSERT INTO group_chats (id, organizationId, telegramChatId, subgroupId, type, status) VALUES (?, ?, ?, ?, ?, ?)',
    ).run(`g${index}`, workspaceId, chat.chatId, chat.subgroupId, chat.type, chat.status);
  }
  for (const member of workspace.members) {
    db.prepare(
      `INSERT INTO memberships (id, organizationId, entityId, entityType, telegramUserId, status, invitationStatus)
       VALUES (?, ?, ?, 'organization', ?, ?, ?)`,
    ).run(
      `m${member.userId}`,
      workspaceId,
      workspaceId,
      member.userId,
      member.status,
      member.invitationStatus,
    );
  }
  for (const contact of workspace.contacts) {
    // The array fills the first three placeholders of each statement, and the further arguments
    // fill the rest.
    const key = [viewerId, workspaceId, contact.id];
    db.prepare(
      'INSERT INTO workspace_contact_lifecycle (viewer_id, organization_id, contact_id, status) VALUES (?, ?, ?, ?)',
    ).run(key, contact.status);
    db.prepare(
      `INSERT INTO workspace_contacts
         (viewer_id, organization_id, contact_id, telegram_user_id, name, username, capabilities_json)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      key,
      contact.userId,
      contact.name,
      contact.username,
      JSON.stringify({ canView: contact.canView === 1 }),
    );
    db.prepare(
      'INSERT INTO workspace_contact_access_paths (viewer_id, organization_id, contact_id, viewer_granted) VALUES (?, ?, ?, ?)',
    ).run(key, contact.granted);
    if (contact.subgroupId) {
      db.prepare(
        'INSERT INTO workspace_contact_subgroups (viewer_id, organization_id, contact_id, subgroup_id) VALUES (?, ?, ?, ?)',
      ).run(key, contact.subgroupId);
    }
  }
  project(db, [
    ...workspace.users.map((user) => ({
      _: 'updateUser',
      user: { id: Number(user.id), first_name: user.firstName, username: user.username },
    })),
    ...workspace.chats.map((chat) => {
      const fields = {
        title: chat.title,
        unread_count: chat.unread,
        last_message: { id: 1, date: chat.date },
      };
      const id = Number(chat.id);
      // Turns the chat id back into the supergroup's own id: -1000000000003 gives 3.
      const made = chat.isPrivate ? privateChat(id, fields) : supergroupChat(-1_000_000_000_000 - id, fields);
      return { _: 'updateNewChat', chat: made };
    }),
    ...workspace.places.map(({ chatId, listKey, order, isPinned }) => ({
      _: 'updateChatPosition',
      chat_id: Number(chatId),
      position: position(listKey === 'main' ? mainList : archiveList, String(order), isPinned),
    })),
  ]);
  // Has to follow the projection, which makes the rows that this updates.
  for (const chat of workspace.chats) {
    if (!chat.isAvailable)
      db.prepare("UPDATE td_chats SET access_state = 'unavailable' WHERE chat_id = ?").run(chat.id);
  }
}

/** The view as a reader of its rules would put it together by hand. */
function expectedView(
  workspace: MadeWorkspace,
  { listKey, filters = {}, kind, query = '' }: ChatListRequest,
) {
  // A removed or unknown subgroup counts as none, so its chats are found under null.
  const activeSubgroup = (id: string | null) =>
    workspace.subgroups.some((subgroup) => subgroup.id === id && subgroup.status === 'active') ? id : null;
  const members = workspace.members.filter(
    (member) => member.status === 'active' && member.invitationStatus !== 'ignored',
  );
  // One contact stands for each user. The ids run from c0 to c7 in array order, so keeping the
  // first visible one matches the view's choice of the smallest id: a hidden c0 gives way to a
  // visible c3 of the same user.
  const contacts = new Map<string, MadeWorkspace['contacts'][number]>();
  for (const contact of workspace.contacts) {
    const isVisible = contact.canView && contact.granted && contact.status === 'active';
    const isMember = members.some((member) => member.userId === contact.userId);
    if (isVisible && !isMember && !contacts.has(contact.userId)) contacts.set(contact.userId, contact);
  }
  // Null asks for what is in no subgroup, while undefined does not ask about subgroups at all. A
  // request for null still leaves the members out, because only contacts and group chats are
  // sorted into subgroups.
  const bySubgroup = filters.subgroupId !== undefined;
  const people = [
    ...(bySubgroup
      ? []
      : members.map(({ userId }) => ({ userId, subgroup: null, classification: 'internal', contact: null }))),
    ...[...contacts.values()].map((contact) => ({
      userId: contact.userId,
      subgroup: bySubgroup ? activeSubgroup(contact.subgroupId) : null,
      classification: 'external',
      contact,
    })),
  ];
  // A person with a stored chat becomes a row for that chat; only one without is marked as a
  // person.
  const rows = [
    ...workspace.groupChats
      .filter((chat) => chat.status === 'active')
      .map(({ chatId, subgroupId, type }) => ({
        id: chatId,
        subgroup: activeSubgroup(subgroupId),
        classification: type,
        contact: null,
        isPerson: false,
      })),
    ...people
      .filter((person) => person.userId !== viewerId)
      .map(({ userId, ...person }) => ({
        ...person,
        id: userId,
        isPerson: !workspace.chats.some((chat) => chat.id === userId),
      })),
  ];
  const finds = (text: string | null | undefined) =>
    Boolean(text) && foldText(text ?? '').includes(foldText(query));
  const findsUsername = (text: string | null | undefined) =>
    Boolean(text) && String(text).toLowerCase().includes(query.replace(/^@+/, '').toLowerCase());

  const shown = rows.flatMap((row) => {
    const chat = row.isPerson ? undefined : workspace.chats.find((other) => other.id === row.id);
    const place = workspace.places.find((other) => other.chatId === row.id && other.listKey === listKey);
    const user = workspace.users.find((other) => other.id === row.id);
    const isPrivate = row.isPerson || chat?.isPrivate === true;
    const names = [user?.firstName, user?.username, row.contact?.name, row.contact?.username];
    // A group chat without stored data passes the availability check, but with no unread count and
    // no type it fails the 'unread' and 'direct_messages' categories and the 'group' kind. A
    // person needs a stored user and at least one name that is not empty.
    const isShown =
      chat?.isAvailable !== false &&
      (listKey === 'main' || place !== undefined) &&
      (!row.isPerson || (user !== undefined && names.some(Boolean))) &&
      (!bySubgroup || row.subgroup === filters.subgroupId) &&
      (!filters.classification || row.classification === filters.classification) &&
      (filters.category !== 'unread' || (chat?.unread ?? 0) > 0) &&
      (filters.category !== 'direct_messages' || isPrivate) &&
      (kind !== 'group' || chat?.isPrivate === false) &&
      (query === '' ||
        finds(chat?.title) ||
        finds(user?.firstName) ||
        finds(row.contact?.name) ||
        findsUsername(user?.username) ||
        findsUsername(row.contact?.username));
    // With a place of order 4 and a last message dated 2 the key is 4, without the place it is 2,
    // and without a stored chat 0. People get -1 and so come after the chats.
    const key = row.isPerson ? -1 : (place?.order ?? chat?.date ?? 0);
    return isShown ? [{ ...row, key, isPinned: !row.isPerson && place?.isPinned === true }] : [];
  });
  // Merging comes after the filters, so a chat in two records is shown if either one meets the
  // request.
  const distinct = [...new Map(shown.map((row) => [row.id, row])).values()];
  // Ids are compared as numbers. Group ids are negative, so at an equal key a private chat comes
  // first.
  distinct.sort(
    (a, b) => Number(b.isPinned) - Number(a.isPinned) || b.key - a.key || Number(b.id) - Number(a.id),
  );
  return distinct.map((row) => ({
    id: row.id,
    isPerson: row.isPerson,
    contact:
      row.isPerson && row.contact ? { name: row.contact.name, username: row.contact.username } : undefined,
  }));
}

/**
 * Brings an item to the shape that expectedView returns. A member has no contactDisplay, and
 * toEqual treats an undefined property as absent.
 */
const seen = (item: TelegramEntitySearchItem) =>
  item.entityType === 'user'
    ? { id: item.userId, isPerson: true, contact: item.contactDisplay }
    : { id: item.chatId, isPerson: false, contact: undefined };

describe("a workspace's view", () => {
  test('agrees with its rules on any workspace, on pages of any size', () => {
    // Fixed seeds make each run the same, and the context passed to expect names the seed and
    // request that failed.
    for (let seed = 1; seed <= 40; seed++) {
      const random = createRandom(seed);
      const workspace = makeWorkspace(random);
      db.close();
      db = openTestDatabase();
      store(workspace);
      const queries = createChatListQueries(db, viewerId);

      for (let attempt = 0; attempt < 6; attempt++) {
        // 'constructor' is not a category but a property that plain objects inherit, so a plain
        // lookup by name would find something. The expected view filters nothing for it.
        const request: ChatListRequest = {
          listKey: random.pick(['main', 'main', 'archive']),
          kind: random.pick([undefined, undefined, 'group', 'both']),
          query: random.pick([undefined, undefined, 'АН', '@ada', 'öy']),
          filters: {
            workspaceId,
            category: random.pick([undefined, 'all', 'unread', 'direct_messages', 'constructor' as 'all']),
            classification: random.pick([undefined, undefined, 'internal', 'external']),
            ...(random.chance(0.4) && { subgroupId: random.pick([null, 's1', 's2']) }),
          },
        };
        const limit = random.between(1, 9);
        const items: TelegramEntitySearchItem[] = [];
        let cursor: ChatListCursor | null = null;
        // Follows the cursor to the end. Small random limits put the page breaks at many points,
        // so a repeated, skipped or misplaced row shows in the comparison.
        do {
          const page = queries.listChats({ ...request, cursor, limit });
          items.push(...(page.workspaceItems ?? []));
          cursor = page.nextCursor;
        } while (cursor);
        const context = `seed ${seed}: ${JSON.stringify(request)}`;
        const expected = expectedView(workspace, request);
        expect(items.map(seen), context).toEqual(expected);
        // The same request without a cursor or limit must give the whole list at once.
        expect(queries.searchWorkspaceItems(request).map(seen), context).toEqual(expected);
      }
      const counts = queries.getWorkspaceSubgroupCounts({ listKey: 'main', filters: { workspaceId } }).items;
      for (const subgroupId of [null, 's1', 's2', 's3']) {
        const expected = expectedView(workspace, {
          listKey: 'main',
          filters: { workspaceId, subgroupId },
        }).length;
        // A subgroup without rows is missing from the counts, which stands for 0. A removed one
        // expects 0 as well, its chats being counted under null.
        const count = counts.find((item) => item.subgroupId === subgroupId)?.count ?? 0;
        expect(count, `seed ${seed}: ${subgroupId}`).toBe(expected);
      }
    }
  });

  test('shows a chat that Telegram has not described yet, and says of what it counts', () => {
    const queries = createChatListQueries(db, viewerId);
    // Stores only the workspace's record, with no projected chat behind it, so the title and
    // access state expected below are placeholders.
    db.prepare(
      "INSERT INTO group_chats (id, organizationId, telegramChatId, type, status) VALUES ('g', 'w', '-5', 'shared', 'active')",
    ).run();
    const page = queries.listChats({ listKey: 'main', filters: { workspaceId } });
    expect(page.items).toMatchObject([
      { chatId: '-5', title: 'Loading chat…', accessState: 'unknown', positions: [] },
    ]);
    expect(page.workspaceItems).toMatchObject([{ entityType: 'chat', chatSubtype: 'group', rank: 0 }]);
    expect(() => queries.getWorkspaceSubgroupCounts({ listKey: 'main' })).toThrow('Workspace is required');
  });
});
