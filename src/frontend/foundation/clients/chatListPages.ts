import { sameFields, sameItems } from '../../../shared/equality';
import type {
  ChatListCursor,
  ChatListFilters,
  ChatListKey,
  ChatListPage,
  ChatSummary,
} from '../../../shared/telegram-records';
import { chatProjectionClient } from './chatProjectionClient';

/** Rows of a page, and the least that a re-read brings. */
export const chatListPageSize = 50;
/** The main process answers no more at once. */
export const MAX_PAGE_ROWS = 200;

/** One page of a chat list. Filters that name neither a category nor a workspace are not sent. */
export function readChatListPage(
  listKey: ChatListKey,
  filters: ChatListFilters | undefined,
  cursor: ChatListCursor | null,
  limit = chatListPageSize,
): Promise<ChatListPage> {
  const narrows = filters?.category || filters?.workspaceId;
  return chatProjectionClient.listChats({ listKey, ...(narrows && { filters }), limit, cursor });
}

/** The top of a chat list: `count` rows, and at least a page. */
export async function fetchChatListWindow(
  listKey: ChatListKey,
  count: number,
  filters?: ChatListFilters,
): Promise<Pick<ChatListPage, 'items' | 'nextCursor'>> {
  const wanted = Math.max(chatListPageSize, count);
  const items: ChatSummary[] = [];
  let nextCursor: ChatListCursor | null = null;
  while (items.length < wanted) {
    const limit = Math.min(MAX_PAGE_ROWS, wanted - items.length);
    const page: ChatListPage = await readChatListPage(listKey, filters, nextCursor, limit);
    items.push(...page.items);
    nextCursor = page.nextCursor;
    if (!nextCursor || page.items.length === 0) break;
  }
  return { items, nextCursor };
}

const rowFields = [
  'title',
  'chatType',
  'avatarSmallFileId',
  'avatarSmallLocalPath',
  'lastMessageId',
  'lastMessageText',
  'lastMessageDate',
  'unreadCount',
  'isMarkedAsUnread',
  'lastReadOutboxMessageId',
  'isMuted',
  'permissionsJson',
  'draftJson',
] as const;
const typeFields = ['userId', 'basicGroupId', 'supergroupId', 'isChannel', 'isForum'] as const;
const positionFields = ['listKey', 'isPinned', 'orderKey', 'pinOrderKey'] as const;

/** Whether a chat's row would look the same. */
function sameChatSummary(a: ChatSummary, b: ChatSummary): boolean {
  return (
    sameFields(a, b, rowFields) &&
    sameFields(a.chatTypeMeta ?? {}, b.chatTypeMeta ?? {}, typeFields) &&
    sameItems(a.positions, b.positions, (x, y) => sameFields(x, y, positionFields))
  );
}

/** Applies summaries to a record by chat id. Equal ones keep their objects; without a change, so does the record. */
export function mergeChatSummaries(
  held: Record<string, ChatSummary>,
  summaries: readonly ChatSummary[],
): Record<string, ChatSummary> {
  const changed = summaries.filter((summary) => {
    const old = held[summary.chatId];
    return !old || !sameChatSummary(old, summary);
  });
  if (changed.length === 0) return held;
  const merged = { ...held };
  for (const summary of changed) merged[summary.chatId] = summary;
  return merged;
}

export function sameIdList(a: readonly string[], b: readonly string[]): boolean {
  return sameItems(a, b);
}

export function sameChatOrderEntry(a: ChatListCursor | null, b: ChatListCursor | null): boolean {
  return sameFields(a, b, ['isPinned', 'orderKey', 'chatId']);
}
