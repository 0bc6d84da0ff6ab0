/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';

// --------------------------------------------------------------------------------------- history and search

export interface ChatHistoryRequest {
  chatId: number;
  /** The message from which to read on, towards older ones; 0, the default, for the newest. */
  fromMessageId?: number;
  /** 1 to 100; 50 by default. */
  limit?: number;
  /** A forum's topic; without one the chat's whole history is read. */
  messageThreadId?: number | null;
  /** The chat that `fromMessageId` belongs to, when the previous page had continued in a basic group. */
  sourceChatId?: number | null;
  /** Asks for `entity:historyProgress` events under this name. */
  progressId?: string;
}

export interface ChatHistoryPage {
  /** Newest first. */
  messages: Td.message[];
  /** The message from which the next page continues. */
  cursor: number;
  /** The basic group that the supergroup was upgraded from, once the page continues there. */
  migratedFromChatId: number | null;
  fetchingFromMigrated: boolean;
  /** False when the chat could not be looked up: an older part of the history may then be missing. */
  identityReady: boolean;
}

/** A page on its way. Without a stage: some messages came, and more are asked for. */
export interface ChatHistoryProgress extends ChatHistoryPage {
  stage?: 'history' | 'migration-chat' | 'migration-lookup';
}

export interface MessageSearchRequest {
  chatId: number;
  filter: Td.SearchMessagesFilter$Input | null;
  fromMessageId?: number;
  /** 1 to 100; 50 by default. */
  limit?: number;
}

export interface MessageSearchPage {
  messages: Td.message[];
  /** Where the next page begins; 0 at the end. */
  nextFromMessageId: number;
}

export interface MessageCollectionOptions {
  query?: string;
  limitPerPage?: number;
  maxPages?: number;
  maxTotal?: number;
  /** The types of message content to keep, such as messagePhoto; all of them when it is empty. */
  onlyContentKinds?: string[];
  fromMessageId?: number;
}

// ------------------------------------------------------------------------------------------------ entities

/** What can be read by its id, by kind. */
export interface TelegramEntities {
  chat: Td.chat;
  basicGroup: Td.basicGroup;
  basicGroupFullInfo: Td.basicGroupFullInfo;
  supergroup: Td.supergroup;
  supergroupFullInfo: Td.supergroupFullInfo;
  userFullInfo: Td.userFullInfo;
}

export type TelegramEntityKind = keyof TelegramEntities;

/** Where the history of an upgraded supergroup continues. */
export interface MigratedHistory {
  migratedFromChatId: number;
  /** The last message of the basic group. */
  upgradedFromMaxMessageId: number;
}

export interface ChatMembersRequest {
  chatId: number;
  offset?: number;
  /** 1 to 200, which is the default. */
  limit?: number;
  query?: string;
}

export interface ChatMembersPage {
  users: Td.user[];
  /** The text beside the name of a member, by user id. */
  tags: Array<[userId: number, tag: string]>;
  totalCount: number;
  hasMore: boolean;
}

export interface GroupBotCommand extends Td.botCommand {
  bot_user_id: number;
  bot_username?: string;
}

export interface GifPage {
  results: Array<{ queryId: string; resultId: string; animation: Td.animation }>;
  /** Empty at the end. */
  nextOffset: string;
}

// --------------------------------------------------------------------------------------------------- views

/** The messages that one part of a window shows. */
export interface MessageInterest {
  /** Chosen by the window. */
  subscriptionId: string;
  chatId: number;
  /** 1 to 1000 of them. */
  messageIds: number[];
  /**
   * Where the messages are seen; null for the chat's own history. Only what is seen in a history marks what is older
   * there as read. A topic's history also names the topic.
   */
  source: {
    _: 'messageSourceForumTopicHistory' | 'messageSourceMessageThreadHistory' | 'messageSourceOther';
  } | null;
  forumTopicId?: number;
}

// ----------------------------------------------------------------------------------------------- messaging

interface MessagingRequest<Method extends string> {
  /** A random id of 1 to 128 characters, used again only to repeat the very same request. */
  requestId: string;
  method: Method;
  /** What Telegram's request of that name carries. */
  params: Record<string, unknown>;
  /** Leaves the chat's saved draft alone. */
  preserveDraft?: boolean;
}

export type MessagingSendRequest = MessagingRequest<'sendMessage' | 'sendMessageAlbum'>;
export type MessagingEditRequest = MessagingRequest<'editMessageText' | 'editMessageCaption'>;

export interface MessagingSendResult {
  /** The sent or edited message, the album's messages, or why nothing was sent. */
  result: Td.message | Td.messages | { error: string };
  /** Why the saved draft is still there, although the message went out. */
  draftCleanupError: string | null;
}

export interface ForwardDestination {
  chatId: number;
  /** A forum's topic. */
  messageThreadId?: number | null;
}

export interface MessagingForwardRequest {
  requestId: string;
  fromChatId: number;
  messageIds: number[];
  /** At most 1000. */
  destinations: ForwardDestination[];
}

export interface MessagingForwardResult {
  /** One for each different destination, in order. */
  outcomes: Array<
    ForwardDestination & {
      /** Null where all messages arrived. */
      error: string | null;
      /** How many messages arrived, where it was only some: Telegram forwards the others to nobody. */
      arrivedCount?: number;
    }
  >;
}
