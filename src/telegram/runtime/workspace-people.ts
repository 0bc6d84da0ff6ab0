import { type Db, prepared } from '../../services/sqlite';
import { type Clock, delay, mapBounded, SingleFlight } from '../../shared/concurrency';
import { logEvent, logFailure } from '../../shared/log-record';
import { sliceInto } from '../../shared/slices';
import { floodWaitDelayMs, isTransientTelegramError } from '../../shared/telegram-failures';
import type { Td } from '../mirror';
import type { SendRequest } from '../requests';
import { readIncompleteChatIds } from './workspace-hydrator';

const PEOPLE_PER_STEP = 32;
const PEOPLE_AT_ONCE = 4;
/** As many as Telegram gives at once. */
const MEMBERS_PER_PAGE = 200;
/** Pages read at most, plus one for each unknown person: some are in no chat at all. */
const BASE_PAGE_LIMIT = 300;
/** Between two pages of members, since whatever the user or a job does comes first. */
const MEMBER_PAGE_PAUSE_MS = 1_000;

export interface WorkspacePeopleInputs {
  getDb: () => Db;
  /** Raised whenever the projection is replaced. */
  getGeneration: () => number;
  canHydrate: () => boolean;
  send: SendRequest;
  project: (user: Td.user) => void;
  /** Called when a search for a workspace's members has ended. */
  onSearchEnded: (workspaceId: string) => void;
  clock: Clock;
}

/**
 * How far the search for a workspace's unknown members has come. It is "partial" when it has ended before all of the
 * workspace's groups were read: somebody unknown may still share one with the user.
 */
export type MemberSearch = 'running' | 'partial' | 'complete';

/** What has been asked for since the projection began: Telegram's library announces new people by itself. */
interface Session {
  generation: number;
  askedPeople: Set<string>;
  /** How many of the requested people Telegram's library has not seen. */
  unseenCount: number;
  pageCount: number;
  /** By chat: where its next page of members begins; null when all have been read. */
  memberOffsets: Map<string, number | null>;
}

export interface WorkspacePeople {
  /** Fetches the members of the workspace whom the mirror cannot name. */
  fetch(workspaceId: string): Promise<void>;
  /**
   * Returns those of the users who are members of the workspace but unknown to Telegram's library, as long as they are
   * still being looked for.
   */
  findUnseen(workspaceId: string, userIds: readonly number[]): number[];
  /** How far the search for these members has come; starts none. */
  searchOf(workspaceId: string, unknownUserIds: readonly string[]): MemberSearch;
}

/**
 * Telegram's library answers only for people whom it has seen on this device; it gets to see the others when the
 * members of the workspace's chats are read, which goes on slowly in the background.
 */
export function createWorkspacePeople(inputs: WorkspacePeopleInputs): WorkspacePeople {
  const { canHydrate, clock, getDb, getGeneration, project, send } = inputs;
  const fetches = new SingleFlight<string, void>();
  const readings = new SingleFlight<string, void>();
  let session: Session | null = null;

  async function fetchPeople(workspaceId: string): Promise<void> {
    if (!canHydrate()) return;
    if (session?.generation !== getGeneration()) {
      session = {
        generation: getGeneration(),
        askedPeople: new Set(),
        unseenCount: 0,
        pageCount: 0,
        memberOffsets: new Map(),
      };
    }
    const begun = session;
    const { askedPeople } = begun;
    const isCurrent = () => begun.generation === getGeneration() && canHydrate();
    const wanted = readUnknownMemberIds(getDb(), workspaceId).filter((userId) => !askedPeople.has(userId));
    const unseenBefore = begun.unseenCount;
    for (const userIds of sliceInto(wanted, PEOPLE_PER_STEP)) {
      await mapBounded(userIds, PEOPLE_AT_ONCE, async (userId) => {
        if (!isCurrent() || askedPeople.has(userId)) return;
        askedPeople.add(userId);
        const user = await send('getUser', { user_id: Number(userId) }).catch(() => null);
        if (!user) begun.unseenCount += 1;
        else if (isCurrent()) project(user);
      });
      await delay(clock, 0); // the user's own requests come first
    }
    const unknown = begun.unseenCount - unseenBefore;
    if (unknown > 0) logEvent('info', 'td.workspace.members_unknown', { asked: wanted.length, unknown });
    if (!isCurrent()) return;
    const search = async () => {
      const hasRead = await readChatMembers(workspaceId, begun);
      if (hasRead) await delay(clock, MEMBER_PAGE_PAUSE_MS); // until the people of the last page are in the mirror
      if (hasRead || wanted.length > 0) inputs.onSearchEnded(workspaceId);
    };
    readings.run(workspaceId, search).catch((error) => logFailure('td.workspace.members_unread', error));
  }

  /**
   * Goes on when another workspace is shown, until everybody is known or all chats have been read. Returns whether
   * it has read any.
   */
  async function readChatMembers(workspaceId: string, begun: Session): Promise<boolean> {
    const { memberOffsets } = begun;
    let hasRead = false;
    const isWanted = () =>
      begun.generation === getGeneration() &&
      canHydrate() &&
      begun.pageCount < BASE_PAGE_LIMIT + begun.unseenCount &&
      readUnknownMemberIds(getDb(), workspaceId).length > 0;
    if (!isWanted()) return hasRead;
    for (const chat of readGroups(getDb(), workspaceId)) {
      const reached = memberOffsets.get(chat.id);
      let offset = reached === undefined ? 0 : reached;
      while (offset !== null) {
        await delay(clock, MEMBER_PAGE_PAUSE_MS);
        if (!isWanted()) return hasRead;
        hasRead = true;
        begun.pageCount += 1;
        offset = await readMemberPage(chat, offset);
        memberOffsets.set(chat.id, offset);
      }
    }
    return hasRead;
  }

  /** Reads one page for the descriptions that come with it, and returns where the next one begins; null at the end. */
  async function readMemberPage(
    { supergroupId, basicGroupId }: Group,
    offset: number,
  ): Promise<number | null> {
    try {
      if (!supergroupId) {
        await send('getBasicGroupFullInfo', { basic_group_id: Number(basicGroupId) });
        return null;
      }
      const { members, total_count } = await send('getSupergroupMembers', {
        supergroup_id: Number(supergroupId),
        filter: { _: 'supergroupMembersFilterRecent' },
        offset,
        limit: MEMBERS_PER_PAGE,
      });
      const next = offset + members.length;
      return members.length > 0 && next < total_count ? next : null;
    } catch (error) {
      const waitMs = floodWaitDelayMs(error);
      if (waitMs === null && !isTransientTelegramError(error)) return null; // its members are hidden from the account
      await delay(clock, waitMs ?? 0);
      return offset;
    }
  }

  const fetch = (workspaceId: string) => fetches.run(workspaceId, () => fetchPeople(workspaceId));

  return {
    fetch,
    findUnseen(workspaceId, userIds) {
      const unseen = readUnseenMembers(getDb(), workspaceId, userIds);
      if (unseen.length === 0 || fetches.has(workspaceId) || readings.has(workspaceId)) return unseen;
      const isCurrent = session?.generation === getGeneration();
      if (isCurrent && unseen.every((userId) => session?.askedPeople.has(String(userId)))) return [];
      fetch(workspaceId).catch((error) => logFailure('td.workspace.members_unread', error));
      return unseen;
    },
    searchOf(workspaceId, unknownUserIds) {
      const isUnderWay = fetches.has(workspaceId) || readings.has(workspaceId);
      if (isUnderWay || session?.generation !== getGeneration()) return 'running';
      const { askedPeople, memberOffsets } = session;
      if (!unknownUserIds.every((userId) => askedPeople.has(userId))) return 'running';
      const isRead = ({ id }: Group) => memberOffsets.get(id) === null;
      const isWhole =
        readIncompleteChatIds(getDb(), workspaceId).length === 0 &&
        readGroups(getDb(), workspaceId).every(isRead);
      return isWhole ? 'complete' : 'partial';
    },
  };
}

function readUnseenMembers(db: Db, workspaceId: string, userIds: readonly number[]): number[] {
  return prepared<{ id: string }>(
    db,
    `SELECT value AS id FROM json_each(@userIds)
     WHERE NOT EXISTS (SELECT 1 FROM td_users WHERE user_id = value AND raw_json IS NOT NULL)
       AND EXISTS (
         SELECT 1 FROM memberships WHERE telegramUserId = value AND organizationId = @workspaceId
           AND entityType = 'organization' AND status != 'removed')`,
  )
    .all({ workspaceId, userIds: JSON.stringify(userIds.map(String)) })
    .map(({ id }) => Number(id));
}

/** The members of the workspace itself, not of its subgroups, whom the mirror cannot name. */
function readUnknownMemberIds(db: Db, workspaceId: string): string[] {
  return prepared<{ id: string }>(
    db,
    `SELECT DISTINCT m.telegramUserId AS id
     FROM memberships m LEFT JOIN td_users u ON u.user_id = m.telegramUserId
     WHERE m.organizationId = ? AND m.entityType = 'organization' AND m.entityId = m.organizationId
       AND m.status != 'removed' AND m.telegramUserId > ''
       AND (u.raw_json IS NULL
         OR TRIM(COALESCE(u.first_name, '') || COALESCE(u.last_name, '') || COALESCE(u.username, '')) = '')
     ORDER BY m.telegramUserId`,
  )
    .all(workspaceId)
    .map(({ id }) => String(id));
}

interface Group {
  id: string;
  supergroupId: string | null;
  basicGroupId: string | null;
}

/** The workspace's groups that the account is in; a channel shows its subscribers to few. */
function readGroups(db: Db, workspaceId: string): Group[] {
  return prepared<Group>(
    db,
    `SELECT DISTINCT c.chat_id AS id, c.supergroup_id AS supergroupId, c.basic_group_id AS basicGroupId
     FROM group_chats g JOIN td_chats c ON c.chat_id = g.telegramChatId
     WHERE g.organizationId = ? AND g.status = 'active' AND c.access_state = 'available'
       AND c.is_channel IS NOT 1 AND COALESCE(c.supergroup_id, c.basic_group_id) IS NOT NULL
     ORDER BY c.chat_id`,
  ).all(workspaceId);
}
