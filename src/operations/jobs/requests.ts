/** The requests that a task sends to Telegram. */
import type { FailedMembershipUser } from '../../shared/membership-jobs';
import type { Td } from '../../telegram/mirror';
import type { SendRequest } from '../../telegram/requests';
import type { MembershipAction } from './plan';
import type { Task } from './task';

/** How many earlier messages a user who is added to a basic group can see. */
const FORWARD_LIMIT = 100;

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

/**
 * The chat of the supergroup to which a basic group was upgraded; null
 * for any other chat, and when the request fails.
 */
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
