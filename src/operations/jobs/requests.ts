/** The requests that a task sends to Telegram. */
import type { Clock } from '../../shared/concurrency';
import type { FailedMembershipUser } from '../../shared/membership-jobs';
import type { Td } from '../../telegram/mirror';
import type { SendRequest } from '../../telegram/requests';
import { MIN_BASIC_GROUP_ID } from '../chats';
import type { MembershipAction } from './plan';
import type { Task } from './task';

/** How many earlier messages a user who is added to a basic group can see. */
const FORWARD_LIMIT = 100;

/** How many additions are read of a chat's log: more than one request can make. */
const LOG_PAGE = 100;

/**
 * Returns those of the users for whom nothing is left to do. Whoever is not in the chat must not be "removed" from
 * it, which would lift a ban. An addition of unknown outcome is looked up, since the people may have left again.
 */
export async function findSettled(
  send: SendRequest,
  action: MembershipAction,
  { chatId, startedAtMs }: Task,
  userIds: readonly number[],
  clock: Clock,
): Promise<number[]> {
  const chat_id = Number(chatId);
  const findMembers = async () => {
    const members: number[] = [];
    for (const user_id of userIds) {
      const member_id = { _: 'messageSenderUser', user_id } as const;
      const { status } = await send('getChatMember', { chat_id, member_id });
      if (isInside(status)) members.push(user_id);
    }
    return members;
  };
  if (action === 'remove') {
    if (!(await showsMembers(send, chatId))) return [];
    const members = await findMembers();
    return userIds.filter((id) => !members.includes(id));
  }
  if (startedAtMs === null) return [];
  const added = await findInvited(send, chat_id, startedAtMs, clock).catch(findMembers);
  return userIds.filter((id) => added.includes(id));
}

/** A basic group seems to be empty after the user has left it, or once it has become a supergroup. */
async function showsMembers(send: SendRequest, chatId: string): Promise<boolean> {
  if (Number(chatId) < MIN_BASIC_GROUP_ID) return true;
  const group = await send('getBasicGroup', { basic_group_id: -Number(chatId) }).catch(() => null);
  return group?.is_active === true && isInside(group.status);
}

/**
 * Returns whom the user has added since then. Only a supergroup has such a log, and only for its administrators.
 */
async function findInvited(
  send: SendRequest,
  chat_id: number,
  sinceMs: number,
  clock: Clock,
): Promise<number[]> {
  const [{ id }, time] = [await send('getMe'), await send('getOption', { name: 'unix_time' })];
  if (time._ !== 'optionValueInteger') throw new Error("Telegram's time is unknown");
  // The clock is read after the answer, which may be slow: otherwise the lost addition could seem to be too old.
  const since = Math.floor(Number(time.value) - (clock.now() - sinceMs) / 1_000);
  const filters = { _: 'chatEventLogFilters', member_invites: true } as const;
  const { events } = await send('getChatEventLog', { chat_id, limit: LOG_PAGE, filters, user_ids: [id] });
  return events.flatMap(({ date, action }) =>
    action._ === 'chatEventMemberInvited' && date >= since ? [action.user_id] : [],
  );
}

function isInside(status: Td.ChatMemberStatus): boolean {
  if (status._ === 'chatMemberStatusRestricted' || status._ === 'chatMemberStatusCreator') {
    return status.is_member;
  }
  return status._ !== 'chatMemberStatusLeft' && status._ !== 'chatMemberStatusBanned';
}

/** Adds or removes the users, and returns those whom Telegram would not add. */
export async function sendMembershipChange(
  send: SendRequest,
  action: MembershipAction,
  { chatId, executionMode }: Task,
  userIds: number[],
): Promise<FailedMembershipUser[]> {
  const chat_id = Number(chatId);
  const [user_id] = userIds;
  if (action === 'remove') {
    await send('setChatMemberStatus', {
      chat_id,
      member_id: { _: 'messageSenderUser', user_id },
      status: { _: 'chatMemberStatusLeft' },
    });
    return [];
  }
  const answer = await (executionMode === 'single'
    ? send('addChatMember', { chat_id, user_id, forward_limit: FORWARD_LIMIT })
    : send('addChatMembers', { chat_id, user_ids: userIds }));
  return refusedIn(answer).map((refused) => ({
    userId: refused.user_id,
    errorCode: 'telegram_rejected',
    errorMessage: 'Telegram could not add this member.',
    premiumWouldAllowInvite: refused.premium_would_allow_invite,
    premiumRequiredToSendMessages: refused.premium_required_to_send_messages,
  }));
}

interface Refusals {
  /** Some versions of the library wrap the list in another object. */
  failed_to_add_members?: Td.failedToAddMember[] | Refusals;
}

function refusedIn({ failed_to_add_members: refused }: Refusals): Td.failedToAddMember[] {
  if (!refused) return [];
  return Array.isArray(refused) ? refused : refusedIn(refused);
}

/** The supergroup that a basic group became; null for any other chat, and when the request fails. */
export async function resolveUpgradedChatId(send: SendRequest, chatId: string): Promise<string | null> {
  try {
    const { type } = await send('getChat', { chat_id: Number(chatId) });
    if (type._ !== 'chatTypeBasicGroup' || !type.basic_group_id) return null;
    const group = await send('getBasicGroup', { basic_group_id: type.basic_group_id });
    const supergroup_id = group.upgraded_to_supergroup_id;
    if (!supergroup_id) return null;
    return String((await send('createSupergroupChat', { supergroup_id, force: false })).id);
  } catch {
    return null; // the caller reports the failure that led to this call
  }
}
