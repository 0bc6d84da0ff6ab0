// The mirror of the Telegram account in the td_* tables: every update passes through the gateway, in order and many
// in one transaction; the projector writes it into the repositories and marks on the change bus what it touched.

export { createTdChangeBus, type TdChangeBus } from './change-bus';
export {
  type ChatListKind,
  chatListKeyOf,
  chatListObject,
  formatChatListKey,
  type ParsedChatList,
  parseChatList,
  parseChatListKey,
  type StoredChatList,
  storedFolderId,
} from './chat-lists';
export {
  type ChatPositionsRepository,
  createChatPositionsRepository,
  type HydrationGenerationOf,
} from './chat-positions-repository';
export { type ChatsRepository, createChatsRepository } from './chats-repository';
export { createFoldersRepository, type FoldersRepository } from './folders-repository';
export { detectForumTopicActivity, type ForumTopicActivity } from './forum-topic-activity';
export {
  createForumTopicRefresher,
  type ForumTopicRefresher,
  type ForumTopicRefresherOptions,
} from './forum-topic-refresher';
export { type LoadedForumTopics, loadAllForumTopics } from './forum-topics-pager';
export {
  createForumTopicsRepository,
  type ForumTopic,
  type ForumTopicsRepository,
} from './forum-topics-repository';
export {
  createProjectionGateway,
  createProjectionRepositories,
  type FlushResult,
  type PieceResult,
  type ProjectionGateway,
  type ProjectionGatewayOptions,
} from './gateway';
export {
  createBasicGroupFullInfoRepository,
  createBasicGroupsRepository,
  createSupergroupFullInfoRepository,
  createSupergroupsRepository,
  createUnreadCountsRepository,
  type UnreadCountsRepository,
} from './group-repositories';
export { describeLastMessage } from './last-message';
export { effectiveNotificationSettings, isMuted } from './notification-settings';
export { type ProjectionRepositories, projectTdlibUpdate } from './projector';
export { type BackfillOptions, type BackfillResult, backfillSnapshotChats } from './snapshot-backfill';
export { forumTopicIdOfMessage, idText, type Loose, primaryUsername, type Td, typeName } from './td';
export { createTdUsersRepository, type TdUsersRepository } from './users-repository';
