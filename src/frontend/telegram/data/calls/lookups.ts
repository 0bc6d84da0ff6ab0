// Reads that the main process serves from its own data, asking Telegram only when necessary.
import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../../shared/fold';
import type { GroupBotCommand, MigratedHistory } from '../../../../shared/telegram-conversations';
import { fullName } from '../../../foundation/format';

export type ChatRef = Pick<Td.chat, 'id'>;

interface MemberPage {
  users: Td.user[];
  /** The text beside a member's name by user id, for members who have one. */
  tags: Map<number, string>;
  totalCount: number;
  hasMore: boolean;
}

const DEFAULT_MEMBER_SEARCH_LIMIT = 20;

const lookup = () => window.zulvo.chats.lookup;

export const lookupUser = (userId: number) => lookup().getUser({ userId });
export const lookupUserFullInfo = (userId: number) => lookup().getUserFullInfo({ userId });
export const lookupChat = (chatId: number) => lookup().getChat({ chatId });
export const lookupBasicGroup = (basicGroupId: number) => lookup().getBasicGroup({ basicGroupId });
export const lookupBasicGroupFullInfo = (basicGroupId: number) =>
  lookup().getBasicGroupFullInfo({ basicGroupId });
export const lookupSupergroup = (supergroupId: number) => lookup().getSupergroup({ supergroupId });
export const lookupSupergroupFullInfo = (supergroupId: number) =>
  lookup().getSupergroupFullInfo({ supergroupId });
export const lookupAdministrators = (chat: ChatRef) => lookup().getAdministrators({ chatId: chat.id });

/** Null on any failure. */
export function lookupChatOrNull(chatId: number): Promise<Td.chat | null> {
  return lookupChat(chatId).catch(() => null);
}

/** All members of a basic group; the 200 most recent members of a supergroup. */
export async function lookupAllMembers(chat: ChatRef): Promise<Td.user[]> {
  return (await lookup().getMembers({ chatId: chat.id })).users;
}

export async function lookupMembersPage(chat: ChatRef, offset: number, limit: number): Promise<MemberPage> {
  const page = await lookup().getMembers({ chatId: chat.id, offset, limit });
  return { ...page, tags: new Map(page.tags) };
}

/** The members that Telegram finds. It tells "ł" from "l", so whom it doesn't know is looked for in what is read here. */
export async function searchMembersByName(
  chat: ChatRef,
  query: string,
  limit = DEFAULT_MEMBER_SEARCH_LIMIT,
): Promise<Td.user[]> {
  const { users } = await lookup().getMembers({ chatId: chat.id, query, limit });
  if (users.length > 0 || !query.trim()) return users;
  const matches = nameMatcher(query);
  return (await lookupAllMembers(chat)).filter((user) => matches(fullName(user))).slice(0, limit);
}

/** Empty for a user who is not a bot. */
export async function lookupBotCommands(botUserId: number): Promise<Td.botCommand[]> {
  return (await lookupUserFullInfo(botUserId)).bot_info?.commands ?? [];
}

export function lookupGroupBotCommands(chat: ChatRef): Promise<GroupBotCommand[]> {
  return lookup().getGroupBotCommands({ chatId: chat.id });
}

/** Makes the main process read the group's full information again. */
export async function refreshGroupBotCommands(chat: ChatRef): Promise<void> {
  await lookup().getGroupBotCommands({ chatId: chat.id, refresh: true });
}

/** A history without its older part is still worth showing, so a failure is treated as "not migrated". */
const readMigratedHistory = (chatId: number) =>
  lookup()
    .getMigratedHistory({ chatId })
    .catch(() => null);

/** The basic group that a supergroup was upgraded from; null when there is none, and on failure. */
export async function lookupMigratedFromChatId(chatId: number): Promise<number | null> {
  return (await readMigratedHistory(chatId))?.migratedFromChatId ?? null;
}

/** Where a supergroup's history continues; null for all other chats and on failure. */
export async function lookupMigratedHistoryOrNull(
  chat: Pick<Td.chat, 'id' | 'type'> | null | undefined,
): Promise<MigratedHistory | null> {
  return chat?.type._ === 'chatTypeSupergroup' ? readMigratedHistory(chat.id) : null;
}
