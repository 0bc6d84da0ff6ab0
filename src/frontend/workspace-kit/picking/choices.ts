import type * as Td from 'tdlib-types';
import { sliceInto } from '../../../shared/slices';
import type { ChatSummary } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { lookupUser, parseRawJson, readUsers } from '../../telegram/data';

const LOOKUPS_AT_ONCE = 8;

/** Whether the viewer has left the chat, or cannot see it at all. */
export function isGone({ accessState, membershipStatus }: ChatSummary): boolean {
  return (
    accessState === 'unavailable' ||
    membershipStatus === 'chatMemberStatusLeft' ||
    membershipStatus === 'chatMemberStatusBanned'
  );
}

/** The memberships' Telegram users, in order and without duplicates. Unreadable users are left out. */
export async function readMemberUsers(
  members: ReadonlyArray<{ telegramUserId: string }>,
): Promise<Td.user[]> {
  const ids = [...new Set(members.map(({ telegramUserId }) => telegramUserId))];
  const stored = await readUsers(ids);
  const users = new Map(stored.map(({ userId, rawJson }) => [userId, parseRawJson<Td.user>(rawJson)]));
  const unknown = ids.filter((id) => !users.get(id));
  for (const batch of sliceInto(unknown, LOOKUPS_AT_ONCE)) {
    // One member whom Telegram does not return must not hide all the others.
    await Promise.allSettled(batch.map(async (id) => users.set(id, await lookupUser(Number(id)))));
  }
  return ids.flatMap((id) => users.get(id) ?? []).filter((user) => user.id);
}

/** The chats of a workspace's records, in order, without those that the viewer is not in. */
export async function readChats(records: ReadonlyArray<{ telegramChatId: string }>): Promise<ChatSummary[]> {
  const chatIds = [...new Set(records.map(({ telegramChatId }) => telegramChatId))];
  if (chatIds.length === 0) return [];
  const { items } = await chatProjectionClient.getChatSummaries({ chatIds });
  const byId = new Map(items.map((chat) => [chat.chatId, chat]));
  return chatIds.flatMap((id) => byId.get(id) ?? []).filter((chat) => chat.accessState !== 'unavailable');
}
