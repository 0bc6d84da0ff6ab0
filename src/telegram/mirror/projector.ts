/*
 * Turns one Telegram update into writes to the local mirror and then into change marks on an
 * optional bus. The update's type name picks the route: one table lists the chat fields that a
 * plain update replaces, the other holds a function for each kind that needs more work. The
 * repositories, the bus and the batch time arrive in the context of each call, so nothing is
 * remembered here between updates. Where a handler both writes and marks, the write comes before
 * its mark, so a listener that reads the mirror on a mark finds the new state. Chats, lists,
 * topics, users and groups are marked separately, and one update can mark several of them.
 */
import { parseRecord } from '../../shared/records';
import type { TdChangeBus } from './change-bus';
import { chatListKeyOf, parseChatList, storedFolderId } from './chat-lists';
import type { ChatPositionsRepository, HydrationGenerationOf } from './chat-positions-repository';
import type { ChatChanges, ChatField, ChatsRepository } from './chats-repository';
import type { FoldersRepository } from './folders-repository';
import type { ForumTopicsRepository, ForumTopicUpdate } from './forum-topics-repository';
import type {
  createBasicGroupFullInfoRepository,
  createBasicGroupsRepository,
  createSupergroupFullInfoRepository,
  createSupergroupsRepository,
  UnreadCountsRepository,
} from './group-repositories';
import { forumTopicIdOfMessage, idText, type Loose, type Td, typeName } from './td';
import type { TdUsersRepository } from './users-repository';

/** Where updates are written, and where changes are announced. */
export interface ProjectionRepositories {
  chatsRepo: ChatsRepository;
  positionsRepo: ChatPositionsRepository;
  foldersRepo: FoldersRepository;
  forumTopicsRepo: ForumTopicsRepository;
  usersRepo: TdUsersRepository;
  basicGroupsRepo: ReturnType<typeof createBasicGroupsRepository>;
  basicGroupFullInfoRepo: ReturnType<typeof createBasicGroupFullInfoRepository>;
  supergroupsRepo: ReturnType<typeof createSupergroupsRepository>;
  supergroupFullInfoRepo: ReturnType<typeof createSupergroupFullInfoRepository>;
  unreadCountsRepo: UnreadCountsRepository;
  /**
   * Asked for the generation to store with a position in a given list. When it is absent,
   * updateChatPosition stores the position with a null generation.
   */
  hydrationGenerationForList?: HydrationGenerationOf;
  /** Without it changes are not announced. */
  changeBus?: TdChangeBus;
}

export interface ProjectionContext extends ProjectionRepositories {
  /** The time of the batch, in milliseconds. */
  now: number;
}

/** Applies one update of Telegram to the mirror and marks what it touched. Unknown kinds change nothing. */
export function projectTdlibUpdate(update: unknown, context: ProjectionContext): void {
  const kind = typeName(update);
  if (!kind) return;
  // The own-property test keeps a kind such as 'constructor' from matching something inherited
  // from Object.prototype. The field table is asked first, so a kind put in both tables would
  // never reach its function.
  if (Object.hasOwn(chatFieldUpdates, kind)) {
    changeChatFields(update as ChatFieldUpdate, chatFieldUpdates[kind as Kind] ?? [], context);
  } else if (Object.hasOwn(projections, kind)) {
    // Indexing by a union of kinds yields a union of functions, whose parameter would have to fit
    // every kind at once, hence the cast to never. Only the name lookup ties an update to its
    // handler, so the payload is not checked here and handlers must cope with absent fields.
    projections[kind as keyof typeof projections]?.(update as never, context);
  }
}

type Kind = Td.Update['_'];
type UpdateOf<K extends Kind> = Loose<Extract<Td.Update, { _: K }>>;
/**
 * Ties each key to the shape of its own update, so a handler filed under another kind's name fails
 * to compile when it reads fields which that kind lacks.
 */
type Projections = { [K in Kind]?: (update: UpdateOf<K>, context: ProjectionContext) => void };

/** Updates that carry nothing but new values of fields that the chat has under the same names. */
const chatFieldUpdates: { [K in Kind]?: readonly (keyof UpdateOf<K> & ChatField)[] } = {
  updateChatTitle: ['title'],
  updateChatPhoto: ['photo'],
  updateChatAccentColors: [
    'accent_color_id',
    'background_custom_emoji_id',
    'upgraded_gift_colors',
    'profile_accent_color_id',
    'profile_background_custom_emoji_id',
  ],
  updateChatPermissions: ['permissions'],
  updateChatReadInbox: ['last_read_inbox_message_id', 'unread_count'],
  updateChatReadOutbox: ['last_read_outbox_message_id'],
  updateChatIsMarkedAsUnread: ['is_marked_as_unread'],
  updateChatUnreadMentionCount: ['unread_mention_count'],
  updateMessageMentionRead: ['unread_mention_count'],
  updateChatUnreadReactionCount: ['unread_reaction_count'],
  updateMessageUnreadReactions: ['unread_reaction_count'],
  updateChatAvailableReactions: ['available_reactions'],
  updateChatNotificationSettings: ['notification_settings'],
  updateChatDefaultDisableNotification: ['default_disable_notification'],
  updateChatBlockList: ['block_list'],
  updateChatHasProtectedContent: ['has_protected_content'],
  updateChatMessageAutoDeleteTime: ['message_auto_delete_time'],
  updateChatHasScheduledMessages: ['has_scheduled_messages'],
  updateChatPendingJoinRequests: ['pending_join_requests'],
  updateChatMessageSender: ['message_sender_id'],
  updateChatEmojiStatus: ['emoji_status'],
  updateChatBackground: ['background'],
  updateChatTheme: ['theme'],
  updateChatActionBar: ['action_bar'],
  updateChatBusinessBotManageBar: ['business_bot_manage_bar'],
  updateChatVideoChat: ['video_chat'],
  updateChatViewAsTopics: ['view_as_topics'],
  updateChatIsTranslatable: ['is_translatable'],
};

/** What each other kind of update writes. An update that lacks the id it is about changes nothing. */
const projections: Projections = {
  // Stores the chat before its positions and its forum flag. The chat is always marked, and 'main'
  // stands in when none of its positions names a list that has a key, so a chat without positions
  // still causes one list to be marked.
  updateNewChat({ chat }, context) {
    const { chatsRepo, positionsRepo, supergroupsRepo, hydrationGenerationForList, changeBus, now } = context;
    const chatId = idText(chat?.id);
    if (!chat || !chatId) return;
    chatsRepo.upsertFromChat(chat, now);
    positionsRepo.upsertMany(chatId, chat.positions, now, hydrationGenerationForList);
    if (typeName(chat.type) === 'chatTypeSupergroup') {
      const supergroupId = idText((chat.type as Td.chatTypeSupergroup).supergroup_id);
      // The forum flag belongs to the supergroup, not to the chat, so it is copied from the stored
      // supergroup. The typeof test lets through only a real true or false: with no id, no stored
      // supergroup or no flag, the chat is left as it is, and updateSupergroup sets the flag once
      // it arrives.
      const isForum = supergroupId && parseRecord(supergroupsRepo.getById(supergroupId)?.rawJson)?.is_forum;
      if (typeof isForum === 'boolean') chatsRepo.updateIsForumInRawJson(chatId, isForum, now);
    }
    changeBus?.markChatChanged(chatId);
    if (markPositionListsChanged(chat.positions, changeBus) === 0) changeBus?.markListChanged('main');
  },

  updateChatLastMessage: ofChat((chatId, update, context) => {
    const { chatsRepo, positionsRepo, hydrationGenerationForList, changeBus, now } = context;
    // The key's presence decides, not its value: an update without last_message brings only
    // positions and leaves the stored message alone.
    if ('last_message' in update) chatsRepo.updateFields(chatId, { last_message: update.last_message }, now);
    positionsRepo.upsertMany(chatId, update.positions, now, hydrationGenerationForList);
    markPositionListsChanged(update.positions, changeBus);
  }),

  updateChatPosition: ofChat((chatId, { position }, context) => {
    const { positionsRepo, hydrationGenerationForList, changeBus, now } = context;
    if (position) {
      // A position without a list has no generation to ask for. An absent function and an absent
      // answer both end as null, and a null does not erase a generation that the stored position
      // already has.
      const generation = position.list ? hydrationGenerationForList?.(position.list) : null;
      positionsRepo.upsertPosition(chatId, position, now, generation ?? null);
    }
    // A list that is absent or has no key is announced as 'main', so that the change is never left
    // without a list mark.
    changeBus?.markListChanged(chatListKeyOf(position?.list) ?? 'main');
  }),

  updateChatAddedToList: ofChat((_chatId, { chat_list }, { changeBus }) => {
    changeBus?.markListChanged(chatListKeyOf(chat_list) ?? 'main');
  }),

  // Deleting needs both the chat id and a list that has a key, while marking the chat needs only
  // the id. For chat 5 with an unknown list nothing is deleted, but chat 5 and 'main' are still
  // marked.
  updateChatRemovedFromList({ chat_id, chat_list }, { positionsRepo, changeBus, now }) {
    const chatId = idText(chat_id);
    const listKey = chatListKeyOf(chat_list);
    if (chatId && listKey) positionsRepo.deletePosition(chatId, chat_list, now);
    if (chatId) changeBus?.markChatChanged(chatId);
    changeBus?.markListChanged((chatId && listKey) || 'main');
  },

  updateMessageSendSucceeded: replaceSentMessage,
  updateMessageSendFailed: replaceSentMessage,

  // Makes the message the chat's last one at once, without waiting for updateChatLastMessage.
  // Positions are not touched, so no list is marked here.
  updateNewMessage({ message }, { chatsRepo, forumTopicsRepo, changeBus, now }) {
    const chatId = idText(message?.chat_id);
    if (!message || !chatId) return;
    // A scheduled message is not in the history yet, so no later update would put the true last message back.
    if (message.scheduling_state) return;
    const topicId = forumTopicIdOfMessage(message);
    // A message outside a forum topic skips this step. Adding the same message to a topic twice
    // counts it as unread once, so a repeated update does no harm to the counter.
    if (topicId) {
      forumTopicsRepo.addMessage(chatId, topicId, message, now);
      changeBus?.markForumTopicsChanged(chatId);
    }
    chatsRepo.updateFields(chatId, { last_message: message as Td.message }, now);
    changeBus?.markChatChanged(chatId);
  },

  updateChatDraftMessage: ofChat((chatId, { positions, draft_message }, context) => {
    const { chatsRepo, positionsRepo, changeBus, now } = context;
    positionsRepo.upsertMany(chatId, positions, now);
    chatsRepo.updateFields(chatId, { draft_message }, now);
    markPositionListsChanged(positions, changeBus);
  }),

  updateScopeNotificationSettings({ scope, notification_settings }, { chatsRepo, changeBus, now }) {
    if (!scope || !notification_settings) return;
    // One scope covers many chats, so the repository returns the ids of those it concerns and each
    // of them is marked. An empty result marks nothing.
    const changed = chatsRepo.updateNotificationScope(scope._, notification_settings, now);
    for (const chatId of changed) changeBus?.markChatChanged(chatId);
  },

  updateChatFolders({ chat_folders }, { foldersRepo, changeBus, now }) {
    // The given folders replace the stored set as a whole, while an undefined value leaves that
    // set alone. Both marks below are made in either case.
    foldersRepo.upsertFolders(chat_folders, now);
    changeBus?.markFoldersChanged();
    changeBus?.markListChanged('main');
  },

  updateUser({ user }, { usersRepo, changeBus, now }) {
    const userId = idText(user?.id);
    if (!userId) return;
    usersRepo.upsertFromUpdate(user, now);
    changeBus?.markUserChanged(userId);
  },

  updateUserStatus({ user_id, status }, { usersRepo, changeBus, now }) {
    const userId = idText(user_id);
    if (!userId) return;
    // A status for a user who is not stored creates no row, yet the user is marked all the same.
    usersRepo.updateStatus(userId, status, now);
    changeBus?.markUserChanged(userId);
  },

  updateBasicGroup({ basic_group }, { basicGroupsRepo, changeBus, now }) {
    const groupId = idText(basic_group?.id);
    if (!basic_group || !groupId) return;
    basicGroupsRepo.upsertFromUpdate(basic_group, now);
    changeBus?.markBasicGroupChanged(groupId);
  },

  updateBasicGroupFullInfo({ basic_group_id, basic_group_full_info }, context) {
    const { basicGroupFullInfoRepo, changeBus, now } = context;
    if (!basic_group_full_info) return;
    // The outer id goes in first, so a basic_group_id inside the full info would override it. The
    // check therefore looks at the merged value, which is also the one the repository receives.
    const info = { basic_group_id, ...basic_group_full_info };
    const groupId = idText(info.basic_group_id);
    if (!groupId) return;
    basicGroupFullInfoRepo.upsertFromUpdate(info, now);
    changeBus?.markBasicGroupFullInfoChanged(groupId);
  },

  updateSupergroup({ supergroup }, context) {
    const { supergroupsRepo, chatsRepo, forumTopicsRepo, changeBus, now } = context;
    const supergroupId = idText(supergroup?.id);
    if (!supergroup || !supergroupId) return;
    supergroupsRepo.upsertFromUpdate(supergroup, now);
    changeBus?.markSupergroupChanged(supergroupId);
    const isForum = supergroup.is_forum;
    // An update that does not tell the forum flag must not count as false, because false deletes
    // topics in the loop below.
    if (isForum === undefined) return;
    // The supergroup is known by its own id and chats by theirs, so the repository finds the chats
    // that belong to it and returns their ids. With false, the topics of each returned chat are
    // dropped as well; with true they stay, and the marks are made either way.
    for (const chatId of chatsRepo.updateIsForumBySupergroupId(supergroupId, isForum, now)) {
      if (!isForum) forumTopicsRepo.deleteByChatId(chatId);
      changeBus?.markForumTopicsChanged(chatId);
      changeBus?.markChatChanged(chatId);
    }
  },

  updateSupergroupFullInfo({ supergroup_id, supergroup_full_info }, context) {
    const { supergroupFullInfoRepo, changeBus, now } = context;
    if (!supergroup_full_info) return;
    // Merged in the same order as for basic groups: an id inside the full info wins over the one
    // beside it.
    const info = { supergroup_id, ...supergroup_full_info };
    const groupId = idText(info.supergroup_id);
    if (!groupId) return;
    supergroupFullInfoRepo.upsertFromUpdate(info, now);
    changeBus?.markSupergroupFullInfoChanged(groupId);
  },

  updateForumTopicInfo({ info }, { forumTopicsRepo, changeBus, now }) {
    const chatId = idText(info?.chat_id);
    if (!chatId) return;
    forumTopicsRepo.upsertFromInfo(chatId, info, now);
    changeBus?.markForumTopicsChanged(chatId);
  },

  updateForumTopic(update, { forumTopicsRepo, changeBus, now }) {
    const { chat_id, forum_topic_id, topic }: ForumTopicUpdate = update;
    const chatId = idText(chat_id);
    if (!chatId || !idText(forum_topic_id)) return;
    // Only a topic with its info can be stored whole. An update such as forum_topic_id 1 with
    // unread_mention_count 2 takes the other path, which merges the given fields into the stored
    // topic and keeps its name and unread count.
    if (topic?.info) forumTopicsRepo.upsertFromForumTopic(chatId, topic, now);
    else forumTopicsRepo.applyForumTopicUpdate(chatId, update, now);
    changeBus?.markForumTopicsChanged(chatId);
  },

  updateUnreadChatCount(update, { unreadCountsRepo, changeBus, now }) {
    const list = parseChatList(update.chat_list);
    // Unlike the list marks above, counts of an unreadable list are dropped and not booked under
    // 'main', where they would overwrite the real numbers.
    if (!list) return;
    unreadCountsRepo.upsert(
      list.listKind,
      storedFolderId(list),
      Number(update.unread_count ?? 0),
      Number(update.unread_unmuted_count ?? 0),
      Number(update.marked_as_unread_count ?? 0),
      now,
    );
    changeBus?.markUnreadCountsChanged();
  },
};

type ChatFieldUpdate = { chat_id?: number } & ChatChanges;

/**
 * Builds the change set from the listed fields alone, so other keys of the update are ignored. A
 * photo update without a photo gives a photo of null, which clears the stored one, while 0 and
 * false pass through unchanged because only null and undefined are replaced.
 */
function changeChatFields(
  update: ChatFieldUpdate,
  fields: readonly ChatField[],
  { chatsRepo, changeBus, now }: ProjectionContext,
): void {
  const chatId = idText(update.chat_id);
  // Telegram leaves a field out when it has become null.
  const changes = Object.fromEntries(fields.map((field) => [field, update[field] ?? null]));
  // The mark depends on the answer of updateFields, unlike in ofChat, where the chat is marked
  // after each write.
  if (chatId && chatsRepo.updateFields(chatId, changes, now)) changeBus?.markChatChanged(chatId);
}

/** A projection of an update about one chat, which it marks as changed. */
function ofChat<U extends { chat_id?: number }>(
  write: (chatId: string, update: U, context: ProjectionContext) => void,
) {
  // The wrapped function gets a chat id that is known to be present and should not mark the chat
  // itself. If it throws, the mark is not reached.
  return (update: U, context: ProjectionContext) => {
    const chatId = idText(update.chat_id);
    if (!chatId) return;
    write(chatId, update, context);
    context.changeBus?.markChatChanged(chatId);
  };
}

/**
 * Serves both success and failure. A message being sent has a temporary id, so the stored one is
 * looked for under old_message_id while the new message brings its final state. The chat is marked
 * only if the repository says it changed something.
 */
function replaceSentMessage(
  { message, old_message_id }: { message?: Loose<Td.message>; old_message_id?: number },
  { chatsRepo, changeBus, now }: ProjectionContext,
): void {
  const chatId = idText(message?.chat_id);
  const oldMessageId = idText(old_message_id);
  if (!message || !chatId || !oldMessageId) return;
  if (chatsRepo.updateLastMessageSendState(chatId, oldMessageId, message, now)) {
    changeBus?.markChatChanged(chatId);
  }
}

/** Marks the list of every position and returns how many there were. */
function markPositionListsChanged(
  positions: readonly Loose<Td.chatPosition>[] | undefined,
  changeBus: TdChangeBus | undefined,
): number {
  // Zero here means that nobody listens, not that there were no positions. updateNewChat, which
  // reads the count, then tries to mark 'main' on the same absent bus, which does nothing.
  if (!changeBus) return 0;
  // A list without a key becomes an empty array, which flatMap removes, so it is neither marked
  // nor counted. One position in 'main' and one in an unknown list give 1.
  const keys = (positions ?? []).flatMap(({ list }) => chatListKeyOf(list) ?? []);
  for (const key of keys) changeBus.markListChanged(key);
  return keys.length;
}
