/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';
import type { AnswerOf } from './contract';

/** A TDLib id: a number, or its decimal text. */
export type TdId = number | string;

/** A TDLib object: its type stands in `_`. */
export interface TdObject {
  /**
   * The only field that the compiler insists on; the index signature below lets the others through
   * unchecked, as unknown.
   */
  _: string;
  [field: string]: unknown;
}

/** Sends one TDLib request and returns the main process's result, which may be a refusal {error, code}. */
export type TelegramInvoke = (
  method: string,
  params?: Record<string, unknown>,
) => Promise<AnswerOf<'tdlib-invoke'>>;

/** The same for the requests below, which compile only with the right fields. */
type SendRequest = <Method extends Td.$FunctionName>(
  method: Method,
  fields: RequestFields<Method>,
) => ReturnType<TelegramInvoke>;

/** What a request carries, and the plain ids of topics, which the main process writes as the installed library wants them. */
type RequestFields<Method extends Td.$FunctionName> = {
  /**
   * `_` is left out because the method's name travels as an argument of its own. Each remaining
   * field also accepts null, which is why `reply_markup: null` compiles below. `Written` then
   * loosens the value: a list of numeric ids becomes a list of `TdId`, and a nested TDLib object
   * becomes any object, so its inner fields are not checked.
   */
  [Field in keyof Omit<Td.$FunctionInputByName[Method], '_'>]: Written<
    Td.$FunctionInputByName[Method][Field]
  > | null;
} & (Method extends 'searchChatMessages' | 'setChatDraftMessage'
  ? { message_thread_id?: TdId; saved_messages_topic_id?: TdId }
  : unknown);

/** A value as the page writes it: an id may be text, and an object is what its screens have made. */
type Written<Value> = Value extends number | string
  ? TdId
  : Value extends readonly (infer Item)[]
    ? Written<Item>[]
    : Value extends object
      ? object
      : Value;

/**
 * The default `unknown` adds nothing to an intersection, so a bare `InChat` is just `{ chatId }`.
 */
type InChat<Rest = unknown> = { chatId: TdId } & Rest;
/**
 * `InTopic<{ name: string }>` therefore asks for chatId, messageThreadId and name together.
 */
type InTopic<Rest = unknown> = InChat<{ messageThreadId: TdId }> & Rest;

const DEFAULT_TOPIC_COLOR = 7322096; // 0x6FB9F0, the first of the colours that Telegram allows
/**
 * Applies only when the caller leaves `limit` out; an explicit 0 is passed on.
 */
const DEFAULT_SEARCH_LIMIT = 50; // messages

/** The requests that the page sends to Telegram as they are, under records of its own. */
export function createTelegramRequests(invoke: SendRequest) {
  return {
    lookup: {
      createBasicGroupChat: ({ basicGroupId }: { basicGroupId: TdId }) =>
        invoke('createBasicGroupChat', { basic_group_id: basicGroupId }),
    },

    history: {
      // An omitted `onlyLocal` is passed on as undefined; no default is filled in here.
      getChatHistory: (
        page: InChat<{ fromMessageId: TdId; offset: number; limit: number; onlyLocal?: boolean }>,
      ) =>
        invoke('getChatHistory', {
          chat_id: page.chatId,
          from_message_id: page.fromMessageId,
          offset: page.offset,
          limit: page.limit,
          only_local: page.onlyLocal,
        }),
      // `messageId` tells which thread is meant, while `fromMessageId` is the place in it where
      // the page of history starts.
      getMessageThreadHistory: (
        page: InChat<{ messageId: TdId; fromMessageId: TdId; offset: number; limit: number }>,
      ) =>
        invoke('getMessageThreadHistory', {
          chat_id: page.chatId,
          message_id: page.messageId,
          from_message_id: page.fromMessageId,
          offset: page.offset,
          limit: page.limit,
        }),
      // With only a chat and a query, this asks for 50 messages from id 0 at offset 0, with null
      // for sender and filter and 0 for both topic ids.
      searchChatMessages: ({
        chatId,
        query,
        senderId = null,
        fromMessageId = 0,
        offset = 0,
        limit = DEFAULT_SEARCH_LIMIT,
        filter = null,
        messageThreadId = 0,
        savedMessagesTopicId = 0,
      }: InChat<{
        query: string;
        senderId?: TdObject | null;
        /**
         * A null is sent as null: the default 0 replaces only undefined.
         */
        fromMessageId?: TdId | null;
        offset?: number;
        limit?: number;
        filter?: TdObject | null;
        /**
         * This and the saved messages topic are the plain ids that `RequestFields` adds to the
         * library's own fields for this method; 0 stands for no topic.
         */
        messageThreadId?: TdId;
        savedMessagesTopicId?: TdId;
      }>) =>
        invoke('searchChatMessages', {
          chat_id: chatId,
          query,
          sender_id: senderId,
          from_message_id: fromMessageId,
          offset,
          limit,
          filter,
          message_thread_id: messageThreadId,
          saved_messages_topic_id: savedMessagesTopicId,
        }),
      getMessage: ({ chatId, messageId }: InChat<{ messageId: TdId }>) =>
        invoke('getMessage', { chat_id: chatId, message_id: messageId }),
      // With `forceRead` left at true, the messages count as read even when the chat is not open.
      // Pass false where merely loading them must not mark them.
      viewMessages: ({
        chatId,
        messageIds,
        forceRead = true,
      }: InChat<{ messageIds: TdId[]; forceRead?: boolean }>) =>
        invoke('viewMessages', { chat_id: chatId, message_ids: messageIds, force_read: forceRead }),
    },

    actions: {
      openChat: ({ chatId }: InChat) => invoke('openChat', { chat_id: chatId }),
      // A null `blockList` unblocks the sender.
      setMessageSenderBlockList: (block: { senderId: TdObject; blockList: TdObject | null }) =>
        invoke('setMessageSenderBlockList', { sender_id: block.senderId, block_list: block.blockList }),
      // TDLib has one method for all chat lists; the folder id is wrapped in a `chatListFolder`,
      // so this method reaches folders only, not the main list or the archive.
      addChatToFolder: ({ chatId, folderId }: InChat<{ folderId: number }>) =>
        invoke('addChatToList', {
          chat_id: chatId,
          chat_list: { _: 'chatListFolder', chat_folder_id: folderId },
        }),
      // `chatIds` is the complete new list in its order, not an addition: a pinned chat that is
      // missing from it loses its pin.
      setPinnedChats: ({ chatList, chatIds }: { chatList: TdObject; chatIds: TdId[] }) =>
        invoke('setPinnedChats', { chat_list: chatList, chat_ids: chatIds }),
      readChatList: ({ chatList }: { chatList: TdObject }) => invoke('readChatList', { chat_list: chatList }),
      // TDLib dates count whole seconds, so the clock's milliseconds are divided and floored:
      // 1700000000999 becomes 1700000000. A draft object is built on every call, so this method
      // does not send the null draft that clears one.
      setChatDraftMessage: ({
        chatId,
        messageThreadId = 0,
        replyTo = null,
        inputMessageContent,
      }: InChat<{ messageThreadId?: TdId; replyTo?: TdObject | null; inputMessageContent: TdObject }>) =>
        invoke('setChatDraftMessage', {
          chat_id: chatId,
          message_thread_id: messageThreadId,
          draft_message: {
            reply_to: replyTo,
            date: Math.floor(Date.now() / 1000),
            input_message_text: inputMessageContent,
            effect_id: 0,
          },
        }),
      // The content is a whole TDLib object made by the caller and replaces the old text together
      // with its formatting.
      editMessageText: (edit: InChat<{ messageId: TdId; inputMessageContent: TdObject }>) =>
        invoke('editMessageText', {
          chat_id: edit.chatId,
          message_id: edit.messageId,
          input_message_content: edit.inputMessageContent,
          reply_markup: null,
        }),
      // A null caption removes the present one. The position is sent with every edit, and an
      // absent or null `showCaptionAboveMedia` becomes false, so a caller that wants the caption
      // to stay above the media must say so each time.
      editMessageCaption: (
        edit: InChat<{ messageId: TdId; caption: TdObject | null; showCaptionAboveMedia?: boolean | null }>,
      ) =>
        invoke('editMessageCaption', {
          chat_id: edit.chatId,
          message_id: edit.messageId,
          caption: edit.caption,
          show_caption_above_media: edit.showCaptionAboveMedia ?? false,
          reply_markup: null,
        }),
      // An absent or null colour falls back to the default, while 0 would be kept because `??`
      // tests only for null and undefined. A custom emoji id of 0 means that the topic has none.
      createForumTopic: (
        topic: InChat<{ name: string; iconCustomEmojiId?: TdId | null; iconColor?: number | null }>,
      ) =>
        invoke('createForumTopic', {
          chat_id: topic.chatId,
          name: topic.name,
          icon: {
            _: 'forumTopicIcon',
            color: topic.iconColor ?? DEFAULT_TOPIC_COLOR,
            custom_emoji_id: topic.iconCustomEmojiId ?? 0,
          },
        }),
      // Only the name changes: with `edit_icon_custom_emoji` false the library keeps the present
      // icon, and the 0 after it is not applied. The page's thread id goes out as
      // `forum_topic_id`, as in the three methods below.
      editForumTopic: ({ chatId, messageThreadId, name }: InTopic<{ name: string }>) =>
        invoke('editForumTopic', {
          chat_id: chatId,
          forum_topic_id: messageThreadId,
          name,
          edit_icon_custom_emoji: false,
          icon_custom_emoji_id: 0,
        }),
      // Despite the name, `isClosed` is the state wanted and not a flip: sending true twice leaves
      // the topic closed.
      toggleForumTopicIsClosed: ({ chatId, messageThreadId, isClosed }: InTopic<{ isClosed: boolean }>) =>
        invoke('toggleForumTopicIsClosed', {
          chat_id: chatId,
          forum_topic_id: messageThreadId,
          is_closed: isClosed,
        }),
      // Here too the caller gives the final state, so it has to know whether the topic should end
      // up pinned.
      toggleForumTopicIsPinned: ({ chatId, messageThreadId, isPinned }: InTopic<{ isPinned: boolean }>) =>
        invoke('toggleForumTopicIsPinned', {
          chat_id: chatId,
          forum_topic_id: messageThreadId,
          is_pinned: isPinned,
        }),
      // The topic's messages are deleted with it.
      deleteForumTopic: ({ chatId, messageThreadId }: InTopic) =>
        invoke('deleteForumTopic', { chat_id: chatId, forum_topic_id: messageThreadId }),
    },
  };
}
