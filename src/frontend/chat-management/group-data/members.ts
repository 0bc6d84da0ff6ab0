import type * as Td from 'tdlib-types';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import { sameItems, sameJson } from '../../../shared/equality';
import { type Page, type PagedRows, usePagedList } from '../../foundation/kit';
import {
  groupIdsOf,
  hydrateUsers,
  lookupBasicGroupFullInfo,
  lookupMembersPage,
  lookupUser,
  onProjectionChange,
  useProjectionChange,
} from '../../telegram/data';

type Group = Pick<Td.chat, 'id' | 'type'>;

const MEMBER_PAGE_SIZE = 50;
/** Changes within this time cause one read. */
const CHANGE_BATCH_MS = 500;
/** The most members that are reloaded after some were added. */
const MEMBER_REFRESH_LIMIT = 200;

/** The most characters that Telegram accepts for a tag or an administrator's title. */
export const MEMBER_TAG_MAX_LENGTH = 16;

export interface GroupMember {
  user: Td.user;
  /** The text beside the name; may be empty. */
  tag: string;
}

export type GroupMembers = PagedRows<GroupMember>;

/** 0 for a sender that is a chat. */
export function userIdOfSender(sender: Td.MessageSender): number {
  return sender._ === 'messageSenderUser' ? sender.user_id : 0;
}

/**
 * The users in the given order. Users who cannot be read are left out, so that the others are still shown.
 */
export async function readKnownUsers(userIds: readonly number[]): Promise<Map<number, Td.user>> {
  const wanted = [...new Set(userIds)].filter((id) => id !== 0);
  const answers = await Promise.allSettled(wanted.map((id) => lookupUser(id)));
  return new Map(
    answers.flatMap((answer) =>
      answer.status === 'fulfilled' && answer.value ? [[answer.value.id, answer.value] as const] : [],
    ),
  );
}

async function readBasicGroupMembers(basicGroupId: number): Promise<Page<GroupMember, number>> {
  const { members } = await lookupBasicGroupFullInfo(basicGroupId);
  const users = await readKnownUsers(members.map((member) => userIdOfSender(member.member_id)));
  const rows = members.flatMap(({ member_id, tag }) => {
    const user = users.get(userIdOfSender(member_id));
    return user ? { user, tag: tag ?? '' } : [];
  });
  return { rows, total: rows.length };
}

async function readSupergroupMembers(
  chat: Group,
  offset: number,
  limit: number,
): Promise<Page<GroupMember, number>> {
  const { users, tags, totalCount, hasMore } = await lookupMembersPage(chat, offset, limit);
  // A readable group has at least the viewer as a member. Throwing makes a refresh keep the current list.
  if (offset === 0 && users.length === 0) throw new Error('Telegram listed no members');
  return {
    rows: users.map((user) => ({ user, tag: tags.get(user.id) ?? '' })),
    nextCursor: hasMore ? offset + users.length : null,
    total: totalCount || undefined,
  };
}

/** A basic group's members all at once, a supergroup's page by page. Changed users are updated in place. */
export function useGroupMembers(chat: Group): GroupMembers {
  const { basicGroupId, supergroupId } = groupIdsOf(chat);
  const members = usePagedList<GroupMember, number>(chat.id, {
    readPage: (offset, limit) =>
      basicGroupId ? readBasicGroupMembers(basicGroupId) : readSupergroupMembers(chat, offset ?? 0, limit),
    keyOf: ({ user }) => user.id,
    pageSize: MEMBER_PAGE_SIZE,
    maxPageSize: MEMBER_REFRESH_LIMIT,
    maxReloadRows: MEMBER_REFRESH_LIMIT,
    subscribe({ getState, reload }) {
      // As many rows as are held, so that the list does not become shorter while somebody reads its end.
      const timer = new CoalescingTimer(
        systemClock,
        CHANGE_BATCH_MS,
        () => void reload(getState().rows.length),
      );
      const stop = onProjectionChange(
        { basicGroupFullInfoChanged: basicGroupId, supergroupsChanged: supergroupId },
        () => timer.schedule(),
      );
      return () => {
        stop();
        timer.cancel();
      };
    },
  });

  async function replaceUsers(changedIds: ReadonlySet<number>) {
    const shownIds = members.rows.map(({ user }) => user.id).filter((id) => changedIds.has(id));
    if (shownIds.length === 0) return;
    // A single request, since loading strangers while scrolling reports every page of them as changed.
    const read = await hydrateUsers(shownIds).catch(() => []); // on failure, the rows stay as they are
    const users = new Map(read.map((user) => [user.id, user]));
    members.update((rows) => {
      const next = rows.map((row) => {
        const user = users.get(row.user.id);
        return user && !sameJson(user, row.user) ? { ...row, user } : row;
      });
      return sameItems(next, rows) ? rows : next;
    });
  }
  useProjectionChange(
    { usersChanged: true },
    ({ usersChanged }) => void replaceUsers(new Set(usersChanged.map(Number))),
  );

  return members;
}
