/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';
import type { AttachmentKind } from '../../../shared/attachment-kinds';
import type { BulkMembershipAnswer, BulkMembershipRequest } from '../../../shared/bulk-membership';
import type { TdChangeSet } from '../../../shared/events';
import type { NotificationPreferences, NotificationTone } from '../../../shared/preferences';
import type { TelegramWorkflowRequest, TelegramWorkflowResult } from '../../../shared/telegram-commands';
import type {
  ChatHistoryPage,
  ChatHistoryProgress,
  ChatHistoryRequest,
  ChatMembersPage,
  ChatMembersRequest,
  GifPage,
  GroupBotCommand,
  MessageCollectionOptions,
  MessageInterest,
  MessageSearchPage,
  MessageSearchRequest,
  MessagingEditRequest,
  MessagingForwardRequest,
  MessagingForwardResult,
  MessagingSendRequest,
  MessagingSendResult,
  MigratedHistory,
  TelegramEntities,
  TelegramEntityKind,
} from '../../../shared/telegram-conversations';
import type { DownloadIntent, FileSnapshot, MediaMeasures } from '../../../shared/telegram-files';
import type { TdlibAnswer, TdlibRequest } from '../../../shared/telegram-gate';
import type {
  BasicGroupFullInfoRecord,
  BasicGroupRecord,
  ChatFolderSummary,
  ChatListKey,
  ChatListPage,
  ChatListRequest,
  ChatSummary,
  ForumTopicRow,
  ListUnreadCounts,
  OrgChatPage,
  OrgChatPageRequest,
  SubgroupCount,
  SubgroupUnreadCount,
  SupergroupFullInfoRecord,
  SupergroupRecord,
  TelegramEntitySearchItem,
  TelegramEntitySearchRequest,
  UserSummary,
} from '../../../shared/telegram-records';
import type { Channel } from './kinds';

/** A Telegram id; the mirror reads it as text. */
type Id = string | number;

interface Items<Item> {
  items: Item[];
}

interface TopicsRequest {
  chatId: Id;
  /**
   * The `updatedAt` of the topics that the caller has, by thread id: a forum may have hundreds, and changes
   * often.
   */
  known?: Readonly<Record<string, number>>;
}

/** All topics; for a caller that has some, only the changed ones, and in `order` the thread ids of all. */
interface TopicsAnswer extends Items<ForumTopicRow> {
  order?: string[];
}

/** Where a click on a notification leads. */
export interface OpenChatTarget {
  chatId: number;
  /** Null when the message has no numeric id. */
  messageId: number | null;
}

/** The chat that a window shows, and whether its user can be looking at it. */
export interface ShownChat {
  chatId: Id | null;
  visible: boolean;
  focused: boolean;
}

/** What the channels of Telegram carry: mirror reads, raw requests, media, history, messages, views, notifications. */
export interface TelegramInvokes {
  'tdlib-invoke': Channel<TdlibRequest, TdlibAnswer>;
  'td:listChats': Channel<ChatListRequest, ChatListPage>;
  'td:getWorkspaceSubgroupCounts': Channel<
    Pick<ChatListRequest, 'listKey' | 'filters'>,
    Items<SubgroupCount>
  >;
  'td:getChatSummaries': Channel<{ chatIds: Id[] }, Items<ChatSummary>>;
  'td:searchChats': Channel<
    { query: string; scope?: ChatListKey | 'all'; limit?: number },
    Items<ChatSummary>
  >;
  'td:searchTelegramEntities': Channel<TelegramEntitySearchRequest, Items<TelegramEntitySearchItem>>;
  'td:listFolders': Channel<void, Items<ChatFolderSummary>>;
  'td:deleteFolder': Channel<{ folderId: number }, { ok: true }>;
  'td:getUnreadCounts': Channel<void, Items<ListUnreadCounts>>;
  'td:getUser': Channel<{ userId: Id }, UserSummary | null>;
  'td:getUsers': Channel<{ userIds: Id[] }, UserSummary[]>;
  'td:getBasicGroup': Channel<{ basicGroupId: Id }, BasicGroupRecord | null>;
  'td:getBasicGroupFullInfo': Channel<{ basicGroupId: Id }, BasicGroupFullInfoRecord | null>;
  'td:getSupergroup': Channel<{ supergroupId: Id }, SupergroupRecord | null>;
  'td:getSupergroupFullInfo': Channel<{ supergroupId: Id }, SupergroupFullInfoRecord | null>;
  'td:getOrgChatPage': Channel<OrgChatPageRequest, OrgChatPage>;
  'td:listForumTopics': Channel<TopicsRequest, TopicsAnswer>;
  'td:getOrgChatSubgroupUnreadCounts': Channel<
    Pick<OrgChatPageRequest, 'orgId' | 'searchQuery' | 'membershipFilter'>,
    Items<SubgroupUnreadCount>
  >;
  'td:bulkAddUsersToChats': Channel<BulkMembershipRequest, BulkMembershipAnswer>;
  'td:bulkRemoveUsersFromChats': Channel<BulkMembershipRequest, BulkMembershipAnswer>;
  'notifications:getPreferences': Channel<void, NotificationPreferences>;
  'notifications:setPreferences': Channel<
    Partial<NotificationPreferences> | undefined,
    NotificationPreferences
  >;
  /** The chat that a click was waiting to open; the page asks once it can open chats. */
  'notifications:consumePendingOpenChat': Channel<void, OpenChatTarget | null>;
  /** False when the system has no notifications. */
  'notifications:testDesktopNotification': Channel<void, boolean>;
  /** False when the system has no such settings. */
  'notifications:openSystemSettings': Channel<void, boolean>;
  'messaging:edit': Channel<MessagingEditRequest, MessagingSendResult>;
  'messaging:send': Channel<MessagingSendRequest, MessagingSendResult>;
  'messaging:forward': Channel<MessagingForwardRequest, MessagingForwardResult>;
  'media:copyImage': Channel<number, void>;
  'media:saveAs': Channel<number, string | null>;
  'media:watch': Channel<{ subscriptionId: string; fileId: number; intent: DownloadIntent }, void>;
  'media:unwatch': Channel<string, void>;
  'media:download': Channel<number, string | null>;
  /** Fails for a file that cannot be read, or that the user has not chosen. */
  'media:measure': Channel<{ path: string; kind: AttachmentKind }, MediaMeasures>;
  'media:export': Channel<{ fileId: number; destination: string }, string>;
  'telegram:workflow': Channel<TelegramWorkflowRequest, TelegramWorkflowResult>;
  'entity:stickerSet': Channel<string, Td.stickerSet>;
  'entity:gifs': Channel<{ chatId: number; query: string; offset: string }, GifPage>;
  'entity:botCommands': Channel<{ chatId: number; refresh?: boolean }, GroupBotCommand[]>;
  'entity:members': Channel<ChatMembersRequest, ChatMembersPage>;
  'entity:customEmoji': Channel<string, Td.sticker>;
  'entity:customEmojiPreview': Channel<string, string | null>;
  'entity:mediaCounts': Channel<
    { chatId: number; filters: Record<string, Td.SearchMessagesFilter$Input>; returnLocal?: boolean },
    Record<string, number>
  >;
  'entity:read': Channel<{ kind: TelegramEntityKind; id: number }, TelegramEntities[TelegramEntityKind]>;
  'entity:openDetails': Channel<{ chatId: number }, void>;
  'entity:hydrateUsers': Channel<{ userIds: Id[] }, Array<{ userId: Id; user: Td.user | null }>>;
  'entity:administrators': Channel<{ chatId: number }, Td.chatAdministrators>;
  'entity:migratedHistory': Channel<{ chatId: number }, MigratedHistory | null>;
  'entity:user': Channel<{ userId: number }, Td.user>;
  'topics:watch': Channel<
    { subscriptionId: string; chatId: number },
    { ok: boolean; count: number; fullyLoaded: boolean }
  >;
  'topics:unwatch': Channel<string, void>;
  'entity:searchPage': Channel<MessageSearchRequest, MessageSearchPage>;
  'entity:searchAll': Channel<
    Pick<MessageSearchRequest, 'chatId' | 'filter'> & { options?: MessageCollectionOptions },
    Td.message[]
  >;
  'entity:historyPage': Channel<ChatHistoryRequest, ChatHistoryPage>;
  'view:watchMessages': Channel<MessageInterest, void>;
  'view:unwatchMessages': Channel<string, void>;
  'view:visibility': Channel<boolean, void>;
  /** `isPart`: only a part of the chat is shown, such as the comments on one post. */
  'view:watchChat': Channel<
    { subscriptionId: string; chatId: number; protect: boolean; isPart?: boolean },
    void
  >;
  'view:unwatchChat': Channel<string, void>;
}

export interface TelegramSends {
  'notifications:setActiveChat': Partial<ShownChat>;
  /** Whether the page can open chats now. */
  'notifications:setRouterReady': boolean;
}

export interface TelegramEvents {
  'tdlib-update': Td.Update;
  'td:changed': TdChangeSet;
  'notifications:openChat': OpenChatTarget;
  'notifications:playTone': { tone: NotificationTone };
  'media:snapshot': { subscriptionId: string; snapshot: FileSnapshot };
  'entity:historyProgress': { progressId: string; page: ChatHistoryProgress };
}
