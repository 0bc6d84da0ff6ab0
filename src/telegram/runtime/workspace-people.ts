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
/** While the user waits for a name, the first pages come as fast as when one scrolls through a list of members. */
const QUICK_PAGES = 60;
const QUICK_PAGE_PAUSE_MS = 250;
/** How long it takes until somebody whom Telegram has described is in the mirror. */
const MIRROR_DELAY_MS = 200;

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
  /** The workspace that was asked for last. */
  workspaceId: string | null;
  askedPeople: Set<string>;
  /** Whom the page has shown although Telegram's library did not know them. */
  shownPeople: Set<string>;
  /** How many of the requested people Telegram's library has not seen. */
  unseenCount: number;
  pageCount: number;
  /** By chat: where its next page of members begins; null when all have been read. */
  memberOffsets: Map<string, number | null>;
  /** The workspaces for which something has been found out that their lists have not been told. */
  news: Set<string>;
}

export interface WorkspacePeople {
  /** Fetches the members of the workspace whom the mirror cannot name. */
  fetch(workspaceId: string): Promise<void>;
  /**
   * Looks for somebody whom the page shows and Telegram's library does not know, before it looks for anybody else.
   */
  lookFor(userId: string): void;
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

  function currentSession(): Session {
    if (session?.generation !== getGeneration()) {
      session = {
        generation: getGeneration(),
        workspaceId: null,
        askedPeople: new Set(),
        shownPeople: new Set(),
        unseenCount: 0,
        pageCount: 0,
        memberOffsets: new Map(),
        news: new Set(),
      };
    }
    return session;
  }

  const isUsable = ({ generation }: Session) => generation === getGeneration() && canHydrate();

  async function fetchPeople(workspaceId: string): Promise<void> {
    if (!canHydrate()) return;
    const begun = currentSession();
    const { askedPeople } = begun;
    begun.workspaceId = workspaceId;
    const wanted = readUnknownMemberIds(getDb(), workspaceId).filter((userId) => !askedPeople.has(userId));
    const unseenBefore = begun.unseenCount;
    for (const userIds of sliceInto(wanted, PEOPLE_PER_STEP)) {
      await mapBounded(userIds, PEOPLE_AT_ONCE, async (userId) => {
        if (!isUsable(begun) || askedPeople.has(userId)) return;
        askedPeople.add(userId);
        const user = await send('getUser', { user_id: Number(userId) }).catch(() => null);
        if (!user) begun.unseenCount += 1;
        else if (isUsable(begun)) project(user);
      });
      await delay(clock, 0); // the user's own requests come first
    }
    const unknown = begun.unseenCount - unseenBefore;
    if (unknown > 0) logEvent('info', 'td.workspace.members_unknown', { asked: wanted.length, unknown });
    if (wanted.length > 0) {
      await delay(clock, MIRROR_DELAY_MS);
      begun.news.add(workspaceId); // a search that ended during the pause would have told it too early
    }
    if (isUsable(begun)) search(workspaceId, begun);
  }

  /** Goes on when another workspace is shown, until everybody is known or all chats have been read. */
  function search(workspaceId: string, begun: Session): void {
    readings
      .run(workspaceId, () => readChatMembers(workspaceId, begun))
      .catch((error) => logFailure('td.workspace.members_unread', error));
  }

  async function readChatMembers(workspaceId: string, begun: Session): Promise<void> {
    const { memberOffsets, news } = begun;
    for (let group = nextGroup(workspaceId, begun); group; group = nextGroup(workspaceId, begun)) {
      begun.pageCount += 1;
      memberOffsets.set(group.id, await readMemberPage(group, memberOffsets.get(group.id) ?? 0));
      news.add(workspaceId);
      const isQuick = begun.pageCount <= QUICK_PAGES && findShown(begun).length > 0;
      await delay(clock, isQuick ? QUICK_PAGE_PAUSE_MS : MEMBER_PAGE_PAUSE_MS);
    }
    if (news.delete(workspaceId)) inputs.onSearchEnded(workspaceId);
  }

  /** The people on the screen who are still missing. */
  const findShown = ({ shownPeople }: Session) => readUndescribed(getDb(), [...shownPeople]);

  /**
   * The group of which to read a page while somebody is missing. The beginning of each comes first, since Telegram
   * names the recently active there; among them, those where people on the screen are likely to be.
   */
  function nextGroup(workspaceId: string, begun: Session): Group | undefined {
    const { askedPeople, memberOffsets, pageCount, unseenCount } = begun;
    if (!isUsable(begun) || pageCount >= BASE_PAGE_LIMIT + unseenCount) return undefined;
    const db = getDb();
    const shown = findShown(begun);
    const wasAsked = (userId: string) => askedPeople.has(userId);
    const isMissed = () => askedPeople.size > 0 && readUnknownMemberIds(db, workspaceId).some(wasAsked);
    if (shown.length === 0 && !isMissed()) return undefined;
    const offsetOf = ({ id }: Group) => memberOffsets.get(id) ?? 0;
    return readGroups(db, workspaceId, shown)
      .filter(({ id }) => memberOffsets.get(id) !== null)
      .sort((a, b) => offsetOf(a) - offsetOf(b) || b.shownCount - a.shownCount)[0];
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
    lookFor(userId) {
      if (!canHydrate()) return;
      const begun = currentSession();
      const { shownPeople, workspaceId } = begun;
      shownPeople.add(userId);
      if (workspaceId) search(workspaceId, begun);
    },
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

function readUndescribed(db: Db, userIds: readonly string[]): string[] {
  return prepared<{ id: string }>(
    db,
    `SELECT value AS id FROM json_each(?)
     WHERE NOT EXISTS (SELECT 1 FROM td_users WHERE user_id = value AND raw_json IS NOT NULL)`,
  )
    .all(JSON.stringify(userIds))
    .map(({ id }) => id);
}

/** The members of the workspace itself, not of its subgroups, whom the mirror cannot name. */
function readUnknownMemberIds(db: Db, workspaceId: string): string[] {
  return prepared<{ id: string }>(
    db,
    `SELECT DISTINCT telegramUserId AS id FROM memberships
     WHERE organizationId = ? AND entityType = 'organization' AND entityId = organizationId
       AND status != 'removed' AND telegramUserId > ''
       AND (NOT EXISTS (SELECT 1 FROM td_users WHERE user_id = telegramUserId)
         OR telegramUserId IN (
           SELECT user_id FROM td_users WHERE raw_json IS NULL
             OR TRIM(COALESCE(first_name, '') || COALESCE(last_name, '') || COALESCE(username, '')) = ''))
     ORDER BY telegramUserId`,
  )
    .all(workspaceId)
    .map(({ id }) => String(id));
}

interface Group {
  id: string;
  supergroupId: string | null;
  basicGroupId: string | null;
  /** How many of the people on the screen have added it to the workspace, or have a place in its subgroup. */
  shownCount: number;
}

/** The workspace's groups that the account is in, the largest first; a channel shows its subscribers to few. */
function readGroups(db: Db, workspaceId: string, shownIds: readonly string[] = []): Group[] {
  return prepared<Group>(
    db,
    `WITH shown AS (
       SELECT entityId AS subgroupId, count(*) AS people FROM memberships
       WHERE telegramUserId IN (SELECT value FROM json_each(@shownIds))
         AND organizationId = @workspaceId AND entityType = 'subgroup'
       GROUP BY entityId)
     SELECT DISTINCT c.chat_id AS id, c.supergroup_id AS supergroupId, c.basic_group_id AS basicGroupId,
       COALESCE(shown.people, 0)
         + (COALESCE(g.onboardedByUserId, '') IN (SELECT value FROM json_each(@shownIds))) AS shownCount
     FROM group_chats g JOIN td_chats c ON c.chat_id = g.telegramChatId
       LEFT JOIN td_supergroups s ON s.supergroup_id = c.supergroup_id
       LEFT JOIN shown ON shown.subgroupId = g.subgroupId
     WHERE g.organizationId = @workspaceId AND g.status = 'active' AND c.access_state = 'available'
       AND c.is_channel IS NOT 1 AND COALESCE(c.supergroup_id, c.basic_group_id) IS NOT NULL
     ORDER BY s.member_count DESC, c.chat_id`,
  ).all({ workspaceId, shownIds: JSON.stringify(shownIds) });
}
