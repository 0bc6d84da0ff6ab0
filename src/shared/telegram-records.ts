/** What the page reads of the Telegram account. Ids and 64-bit orders are decimal text. */

/** Names one chat list; a folder's list carries the folder's id. */
export type ChatListKey = 'main' | 'archive' | `folder:${number}`;

/** A chat's place in one list. */
export interface ChatPosition {
  listKey: ChatListKey;
  isPinned: 0 | 1;
  orderKey: string;
  /** The order among the pinned chats; null when the chat is not pinned there. */
  pinOrderKey: string | null;
}

export type ChatAccessState = 'available' | 'unavailable' | 'unknown';

/** Whom or what a chat is with. */
export interface ChatTypeMeta {
  userId?: number;
  basicGroupId?: number;
  supergroupId?: number;
  isChannel?: boolean;
  isForum?: boolean;
}

/** Telegram's own description of a message that is on its way or could not be sent. */
export type MessageSendingState =
  | { _: 'messageSendingStatePending'; sending_id: number }
  | {
      _: 'messageSendingStateFailed';
      error: { message: string };
      can_retry: boolean;
      retry_after: number;
      need_another_sender: boolean;
      need_another_reply_quote: boolean;
    };

export interface ChatSummary {
  /** The id of a private chat is its user's id. */
  chatId: string;
  title: string;
  /** Telegram's name of the type: chatTypePrivate, chatTypeSecret, chatTypeBasicGroup or chatTypeSupergroup. */
  chatType: string | null;
  chatTypeMeta: ChatTypeMeta | null;
  avatarSmallFileId: string | null;
  avatarSmallLocalPath: string | null;
  lastMessageId: string | null;
  lastMessageText: string | null;
  /** Seconds since the epoch. */
  lastMessageDate: number | null;
  lastMessageIsOutgoing: 0 | 1 | null;
  lastMessageSendingState?: MessageSendingState | null;
  /** In a forum whose topics are known, the sum over them. */
  unreadCount: number | null;
  isMarkedAsUnread: 0 | 1;
  lastReadOutboxMessageId: string | null;
  isMuted: 0 | 1;
  accessState: ChatAccessState;
  permissionsJson: string | null;
  blockListJson: string | null;
  canBeDeletedForAllUsers: 0 | 1 | null;
  draftJson: string | null;
  /** Telegram's name of the account's status in a group, such as chatMemberStatusAdministrator. */
  membershipStatus?: string | null;
  isCreator?: boolean;
  positions: ChatPosition[];
}

export interface UserSummary {
  userId: string;
  firstName: string | null;
  lastName: string | null;
  username: string | null;
  phoneNumber: string | null;
  avatarSmallFileId: string | null;
  avatarSmallLocalPath: string | null;
  isContact: 0 | 1 | null;
  /** The whole user as Telegram describes it. */
  rawJson: string | null;
  /** Milliseconds since the epoch; 0 for a user not yet known. */
  updatedAt: number;
}

export type ChatCategory = 'all' | 'direct_messages' | 'group_chats' | 'channels' | 'bots' | 'unread';

export type ChatKind = 'private' | 'group' | 'channel';

export interface ChatListFilters {
  /** Selects the view of one workspace: its chats, members and contacts. */
  workspaceId?: string;
  category?: ChatCategory;
  /** This chat counts as unread though it was read, so that its row stays while the user has it open. */
  openChatId?: string;
  /** Acts in a workspace only: members are internal, contacts external, chats as they were onboarded. */
  classification?: 'internal' | 'external' | 'shared';
  /** Applies to a workspace only: null asks for what is in no subgroup. */
  subgroupId?: string | null;
}

/** The last row of a page; the next page begins after it. */
export interface ChatListCursor {
  isPinned: 0 | 1;
  orderKey: string;
  chatId: string;
}

export interface ChatListRequest {
  listKey: ChatListKey;
  filters?: ChatListFilters;
  /** `both` narrows nothing. */
  kind?: ChatKind | 'both';
  query?: string;
  /** Only those of these chats that the list holds. A workspace's view does not know this narrowing. */
  among?: readonly string[];
  cursor?: ChatListCursor | null;
  limit?: number;
}

export interface ChatListPage {
  items: ChatSummary[];
  nextCursor: ChatListCursor | null;
  /** The page is empty only because Telegram has not sent the whole list yet. */
  isLoading?: true;
  /** In a workspace's view: every row of the page, people without a chat included. */
  workspaceItems?: TelegramEntitySearchItem[];
}

export type EntitySearchSource =
  | 'local_projection'
  | 'td_public_exact'
  | 'td_known_local'
  | 'td_recently_found'
  | 'td_known_server'
  | 'td_public';

export type EntityMatchReason =
  'exact_username' | 'username_prefix' | 'title_prefix' | 'recent' | 'username' | 'title';

interface EntitySearchMatch {
  source: EntitySearchSource;
  matchReason: EntityMatchReason;
  /** The higher, the better; 0 where the list's own order counts. */
  rank: number;
}

export interface ChatSearchItem extends EntitySearchMatch {
  entityType: 'chat';
  chatSubtype: ChatKind;
  chatId: string;
  chat: ChatSummary;
  username?: string | null;
  isMember?: boolean;
}

export interface UserSearchItem extends EntitySearchMatch {
  entityType: 'user';
  userId: string;
  user: UserSummary;
  /** The private chat with the user, where one is known. */
  existingChatId?: string | null;
  /** How the workspace's contact directory names the person. */
  contactDisplay?: ContactDisplay;
}

export interface ContactDisplay {
  name: string | null;
  username: string | null;
}

/** One chat or person of a search or of a workspace's list. */
export type TelegramEntitySearchItem = ChatSearchItem | UserSearchItem;

export interface TelegramEntitySearchRequest {
  query: string;
  limit?: number;
  /** The list that the window shows. */
  listKey?: ChatListKey;
  /** The kinds of chats to return. */
  kind: ChatKind | 'both';
  filters?: ChatListFilters;
  /** Whether Telegram's servers are asked too; true by default, as the next one. */
  includeGlobal?: boolean;
  includeRecentlyFound?: boolean;
}

/** How many of a workspace's chats and contacts are in one subgroup; null counts those in none. */
export interface SubgroupCount {
  subgroupId: string | null;
  count: number;
}

export interface ChatFolderSummary {
  folderId: number;
  title: string;
  iconName: string | null;
  orderIndex: number | null;
}

/** The unread counters of one list; the folder id is -1 for the main list and the archive. */
export interface ListUnreadCounts {
  listKind: 'main' | 'archive' | 'folder';
  folderId: number;
  unreadCount: number;
  unreadUnmutedCount: number;
  markedAsUnreadCount: number;
}

/** What every group record carries besides its own fields. */
interface TelegramRecord {
  /** The whole object as Telegram describes it. */
  rawJson: string | null;
  /** Milliseconds since the epoch. */
  updatedAt: number;
}

export interface BasicGroupRecord extends TelegramRecord {
  basicGroupId: string;
  memberCount: number | null;
  /** The account's status in the group, as JSON. */
  statusRaw: string | null;
}

export interface BasicGroupFullInfoRecord extends TelegramRecord {
  basicGroupId: string;
  description: string | null;
  inviteLink: string | null;
}

export interface SupergroupRecord extends TelegramRecord {
  supergroupId: string;
  username: string | null;
  memberCount: number | null;
  isChannel: 0 | 1;
  hasLinkedChat: 0 | 1;
  /** The account's status in the group, as JSON. */
  statusRaw: string | null;
}

export interface SupergroupFullInfoRecord extends TelegramRecord {
  supergroupId: string;
  description: string | null;
  memberCount: number | null;
  canGetMembers: 0 | 1;
  inviteLink: string | null;
  /** Seconds. */
  slowModeDelay: number | null;
}

export interface ForumTopicRow extends TelegramRecord {
  chatId: string;
  messageThreadId: string;
  name: string | null;
  iconCustomEmojiId: string | null;
  iconColor: number | null;
  isGeneral: 0 | 1;
  isClosed: 0 | 1;
  isHidden: 0 | 1;
  isPinned: 0 | 1;
  unreadCount: number;
  /** Seconds since the epoch. */
  lastMessageDate: number | null;
  /** For display only: the exact order stays in the database, which sorts by it. */
  orderKey: number;
}

/** A Telegram chat that a workspace has onboarded, with its live state and its workspace record. */
export interface OrgChatSummary extends Omit<ChatSummary, 'chatTypeMeta'> {
  chatTypeMeta: Omit<ChatTypeMeta, 'isForum'> | null;
  lastMessageSendingState: MessageSendingState | null;
  membershipStatus: string | null;
  isCreator: boolean;
  /** The id of the workspace's record of this chat. */
  groupChatId: string;
  groupChatType: string | null;
  onboardedByUserId: string | null;
  subgroupAddedByUserId: string | null;
  /** A subgroup's id; null or "uncategorized" for none. */
  subgroupId: string | null;
}

export interface OrgChatCursor extends ChatListCursor {
  /** The three fields of the order by subgroup. */
  isCategorized?: 0 | 1;
  subgroupName?: string;
  subgroupId?: string;
  /** The last record's id, only where a page ends between two records of one chat. */
  groupChatId?: string;
}

export interface OrgChatPageRequest {
  orgId: string;
  /** Absent: the whole workspace; "uncategorized": the chats in no subgroup. */
  subgroupId?: string;
  /** Read for the whole workspace only; the chat list's own order unless it is "subgroup". */
  sortBy?: 'date' | 'subgroup';
  /** Finds part of a title or of a chat id. */
  searchQuery?: string;
  /** "non_admin" hides the chats that the account administers. */
  membershipFilter?: 'non_admin';
  cursor?: OrgChatCursor | null;
  limit?: number;
}

export interface OrgChatPage {
  items: OrgChatSummary[];
  nextCursor: OrgChatCursor | null;
}

/** How many chats of a subgroup (or "uncategorized") are unread. */
export interface SubgroupUnreadCount {
  subgroupKey: string;
  unreadChatCount: number;
}
