/** A workspace chat as the lists hold it, and what its card shows. */

import { sameFields, sameJson } from '../../../shared/equality';
import type { ChatSummary, OrgChatSummary } from '../../../shared/telegram-records';
import { chatFromSummary } from '../../telegram/content';
import { telegramStatusToRole } from '../../workspace-kit/permissions';

export const ORG_CHAT_PAGE_SIZE = 50;
export const UNCATEGORIZED_SUBGROUP_KEY = 'uncategorized';

export type OrgChatPageItem = OrgChatSummary;
export type ChatClassification = 'internal' | 'external';

/**
 * The fields that decide whether an item has changed. If a card comes to show another field, it
 * must be added here, or a merge that changes only that field is dropped.
 */
const SHOWN_FIELDS = [
  'chatId',
  'title',
  'chatType',
  'avatarSmallFileId',
  'avatarSmallLocalPath',
  'lastMessageId',
  'lastMessageText',
  'lastMessageDate',
  'unreadCount',
  'isMuted',
  'accessState',
  'permissionsJson',
  'draftJson',
  'groupChatId',
  'groupChatType',
  'onboardedByUserId',
  'subgroupAddedByUserId',
  'subgroupId',
  'membershipStatus',
  'isCreator',
] as const;

export function isSameOrgChatItem(a: OrgChatPageItem, b: OrgChatPageItem): boolean {
  // `positions` is a list, so it is compared by content and not by reference.
  return sameFields(a, b, SHOWN_FIELDS) && sameJson(a.positions, b.positions);
}

/**
 * Applies newer Telegram data to a chat; the workspace's fields stay. An unchanged item keeps its identity.
 */
export function mergeWorkspaceChatRow(item: OrgChatPageItem, summary: ChatSummary): OrgChatPageItem {
  const merged = { ...item, ...summary };
  // Returning the old object lets memoized cards skip a render and keeps the cached card model
  // valid.
  return isSameOrgChatItem(item, merged) ? item : merged;
}

interface OrgChatCardModel {
  chat: ReturnType<typeof chatFromSummary>;
  /** Whether the viewer can open the chat. */
  hasAccess: boolean;
  telegramRole: ReturnType<typeof telegramStatusToRole>;
}

const OUTSIDE_STATUSES: readonly unknown[] = ['chatMemberStatusLeft', 'chatMemberStatusBanned'];
/**
 * Keyed by the item object, so an item must be replaced and never changed in place, or its card
 * keeps the old model. Entries go when their items are collected.
 */
const cardModels = new WeakMap<OrgChatPageItem, OrgChatCardModel>();

export function toOrgChatCardModel(item: OrgChatPageItem): OrgChatCardModel {
  const held = cardModels.get(item);
  if (held) return held;
  const chat = chatFromSummary(item);
  const isUntitled = item.title.trim() === '';
  // Without confirmed access, a chat with neither title nor last message counts as unreadable:
  // title '' with state 'unknown' becomes "Not a member". A chat that was left keeps its real
  // title and only loses access.
  const isBlank = item.accessState !== 'available' && isUntitled && !chat.last_message;
  const isUnreadable = item.accessState === 'unavailable' || isBlank;
  const model = {
    chat: isUntitled && isUnreadable ? { ...chat, title: 'Not a member' } : chat,
    hasAccess: !isUnreadable && !OUTSIDE_STATUSES.includes(item.membershipStatus),
    telegramRole: telegramStatusToRole(item.membershipStatus),
  };
  cardModels.set(item, model);
  return model;
}
