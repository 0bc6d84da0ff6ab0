import { type Db, prepared } from '../../services/sqlite';
import { parseRecord } from '../../shared/records';
import type { ChatSummary } from '../../shared/telegram-records';
import { type Loose, primaryUsername, type Td } from '../mirror';
import { loadChatSummariesByIds } from '../reads';
import { joinGroups } from '../reads/chat-summaries';
import type { SendRequest } from '../requests';
import { mapChatSummary } from './foreign-summaries';

/** A chat with what a search shows and ranks it by. */
export interface FoundChat {
  chat: ChatSummary;
  /** The name of a supergroup or channel. */
  username: string | null;
  /** The account's status in a group, as Telegram describes it. */
  status: Record<string, unknown> | null;
}

interface GroupRow {
  chatId: string;
  username: string | null;
  status: string | null;
}

const selectGroups = `
  SELECT c.chat_id AS chatId, sg.username, COALESCE(sg.status_raw, bg.status_raw) AS status
  FROM td_chats c ${joinGroups}
  WHERE c.chat_id IN (SELECT value FROM json_each(?))`;

/** Adds what the mirror knows of the chats' groups. */
export function withGroups(db: Db, chats: readonly ChatSummary[]): FoundChat[] {
  const ids = JSON.stringify(chats.map(({ chatId }) => chatId));
  const groups = new Map(
    prepared<GroupRow>(db, selectGroups)
      .all(ids)
      .map((group) => [group.chatId, group]),
  );
  return chats.map((chat) => {
    const group = groups.get(chat.chatId);
    return { chat, username: group?.username ?? null, status: parseRecord(group?.status) };
  });
}

/** The chats of these ids, in their order: from the mirror, else from Telegram. A chat that neither has is left out. */
export async function resolveChats(db: Db, send: SendRequest, chatIds: readonly unknown[]) {
  const ids = [...new Set(chatIds.filter((id): id is number => Number.isFinite(id)))];
  const known = new Map(
    withGroups(db, loadChatSummariesByIds(db, ids.map(String))).map((found) => [found.chat.chatId, found]),
  );
  const found = await Promise.all(
    ids.map(async (id) => {
      const stored = known.get(String(id));
      if (stored) return stored;
      const chat = await send('getChat', { chat_id: id }).catch(() => null);
      return chat && describeForeignChat(send, chat);
    }),
  );
  return found.filter((chat) => chat !== null);
}

/** Describes a chat from Telegram's own responses, whatever the mirror holds. */
export async function describeForeignChat(send: SendRequest, chat: Loose<Td.chat>): Promise<FoundChat> {
  const { type } = chat;
  // Without its group a chat can still be shown.
  const supergroup =
    type?._ === 'chatTypeSupergroup'
      ? await send('getSupergroup', { supergroup_id: type.supergroup_id }).catch(() => null)
      : null;
  const basicGroup =
    type?._ === 'chatTypeBasicGroup'
      ? await send('getBasicGroup', { basic_group_id: type.basic_group_id }).catch(() => null)
      : null;
  const status = (supergroup ?? basicGroup)?.status ?? null;
  return {
    chat: { ...mapChatSummary(chat), membershipStatus: status?._ ?? null },
    username: supergroup && primaryUsername(supergroup),
    status: status as unknown as FoundChat['status'],
  };
}

/** The statuses that decide by themselves. */
const membershipByStatus = new Map<unknown, boolean>([
  ['chatMemberStatusCreator', true],
  ['chatMemberStatusAdministrator', true],
  ['chatMemberStatusMember', true],
  ['chatMemberStatusLeft', false],
  ['chatMemberStatusBanned', false],
]);

/** Whether the account belongs to the chat. */
export function isChatMember({ chat, status }: FoundChat): boolean {
  if (chat.chatType === 'chatTypePrivate' || chat.chatType === 'chatTypeSecret') return true;
  if (status?._ === 'chatMemberStatusRestricted' && typeof status.is_member === 'boolean') {
    return status.is_member;
  }
  return (
    membershipByStatus.get(status?._) ??
    membershipByStatus.get(chat.membershipStatus) ??
    chat.positions.length > 0
  );
}
