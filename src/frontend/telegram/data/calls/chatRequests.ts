// Requests about a chat, its members and its settings. Each throws when it is refused.
import type * as Td from 'tdlib-types';
import { invokeOrThrow, type TelegramFields, throwIfRefused } from './invoke';
import type { ChatRef } from './lookups';

/**
 * The three limits below apply when a caller gives none or null; a number that is given, even 0,
 * is sent unchanged.
 */
const MEMBER_SEARCH_LIMIT = 200;
const INVITE_LINKS_PER_PAGE = 100;
const EVENTS_PER_PAGE = 100;

/**
 * TDLib takes a sender object where a member may be a user or a chat. `as const` keeps `_` a
 * literal type, without which the object would not fit that union.
 */
const userSender = (userId: number) => ({ _: 'messageSenderUser', user_id: userId }) as const;

export const invokeGetMe = () => invokeOrThrow('getMe');

/** The chat with a user, which is created if necessary. */
export const invokeCreatePrivateChat = (userId: number) =>
  invokeOrThrow('createPrivateChat', { user_id: userId, force: false });

/** The auto-delete time in seconds for new chats; 0 for never. It must be set explicitly for new groups. */
export const readDefaultAutoDeleteTime = async () =>
  (await invokeOrThrow('getDefaultMessageAutoDeleteTime')).time;

// ---------------------------------------------------------------------------------------------------- members

export const invokeGetChatMember = (chat: ChatRef, userId: number) =>
  invokeOrThrow('getChatMember', { chat_id: chat.id, member_id: userSender(userId) });

/**
 * One request serves to promote, restrict, ban or remove a member. The new status replaces the old
 * one entirely, so rights that should remain have to be included in it.
 */
export const invokeSetChatMemberStatus = (chat: ChatRef, userId: number, status: Td.ChatMemberStatus$Input) =>
  invokeOrThrow('setChatMemberStatus', { chat_id: chat.id, member_id: userSender(userId), status });

/**
 * `query` and `limit` are taken out first, so that a null in them can't reach the request through
 * `rest`. An empty query sets no filter by name.
 */
export const invokeSearchChatMembers = ({ query, limit, ...rest }: TelegramFields<'searchChatMembers'>) =>
  invokeOrThrow('searchChatMembers', { ...rest, query: query ?? '', limit: limit ?? MEMBER_SEARCH_LIMIT });

export const invokeSetChatMemberTag = (chatId: number, userId: number, tag: string) =>
  invokeOrThrow('setChatMemberTag', { chat_id: chatId, user_id: userId, tag });

/** `password` is the account's two-step verification password. */
export const invokeTransferChatOwnership = (chatId: number, userId: number, password: string) =>
  invokeOrThrow('transferChatOwnership', { chat_id: chatId, user_id: userId, password });

export const invokeJoinChat = (chatId: number) => invokeOrThrow('joinChat', { chat_id: chatId });
/**
 * Sends nothing but the request to leave. Removing the history is a separate step, with the
 * deletion requests at the end.
 */
export const invokeLeaveChat = (chatId: number) => invokeOrThrow('leaveChat', { chat_id: chatId });

/** A null `blockList` unblocks the sender. */
export async function setSenderBlockList(block: {
  /**
   * The caller builds the sender, since it may be a chat as well as a user, and `userSender`
   * covers users only.
   */
  senderId: Td.MessageSender$Input;
  blockList: Td.BlockList$Input | null;
}) {
  // This action doesn't pass through `invokeOrThrow`, so its answer has to be checked here.
  // Otherwise a refusal would be returned as if the sender had been blocked.
  const answer = await window.zulvo.chats.actions.setMessageSenderBlockList(block);
  return throwIfRefused('setMessageSenderBlockList', answer);
}

// ---------------------------------------------------------------------------------------------- invite links

export const invokeGetChatInviteLinks = (fields: TelegramFields<'getChatInviteLinks'>) =>
  invokeOrThrow('getChatInviteLinks', {
    ...fields,
    is_revoked: fields.is_revoked ?? false,
    offset_date: fields.offset_date ?? 0,
    offset_invite_link: fields.offset_invite_link ?? '',
    limit: fields.limit ?? INVITE_LINKS_PER_PAGE,
  });

/**
 * Adds no defaults, unlike the listing above: what the caller leaves out stays out of the request.
 */
export const invokeCreateChatInviteLink = (fields: TelegramFields<'createChatInviteLink'>) =>
  invokeOrThrow('createChatInviteLink', fields);

/**
 * The link's full text identifies it, so it must be passed just as Telegram gave it.
 */
export const invokeRevokeChatInviteLink = (chatId: number, link: string) =>
  invokeOrThrow('revokeChatInviteLink', { chat_id: chatId, invite_link: link });

// --------------------------------------------------------------------------------------------------- settings

export const invokeGetChatEventLog = (fields: TelegramFields<'getChatEventLog'>) =>
  invokeOrThrow('getChatEventLog', {
    chat_id: fields.chat_id,
    query: fields.query ?? '',
    from_event_id: fields.from_event_id ?? 0,
    limit: fields.limit ?? EVENTS_PER_PAGE,
    filters: fields.filters ?? null,
    user_ids: fields.user_ids ?? [],
  });

/**
 * A null `photo` removes the present one.
 */
export const invokeSetChatPhoto = (chatId: number, photo: Td.InputChatPhoto$Input | null) =>
  invokeOrThrow('setChatPhoto', { chat_id: chatId, photo });

/**
 * Replaces the whole setting; to add one reaction, pass it along with those already allowed.
 */
export const invokeSetChatAvailableReactions = (chatId: number, reactions: Td.ChatAvailableReactions$Input) =>
  invokeOrThrow('setChatAvailableReactions', { chat_id: chatId, available_reactions: reactions });

/**
 * Counted in seconds, so a day is 86400; 0 turns the timer off.
 */
export const invokeSetChatMessageAutoDeleteTime = (chatId: number, seconds: number) =>
  invokeOrThrow('setChatMessageAutoDeleteTime', { chat_id: chatId, message_auto_delete_time: seconds });

/**
 * Takes the supergroup's own id, which differs from the id of its chat: supergroup 1234567890 has
 * the chat id -1001234567890. Both are plain numbers, so the compiler won't notice a mix-up.
 */
export const invokeToggleSupergroupIsAllHistoryAvailable = (supergroupId: number, isAvailable: boolean) =>
  invokeOrThrow('toggleSupergroupIsAllHistoryAvailable', {
    supergroup_id: supergroupId,
    is_all_history_available: isAvailable,
  });

// --------------------------------------------------------------------------------------------------- deletion

export const invokeDeleteChat = (chatId: number) => invokeOrThrow('deleteChat', { chat_id: chatId });

/**
 * Both functions below end here and differ only in the two flags. Where a flag is left out, TDLib
 * reads it as false.
 */
const invokeDeleteChatHistory = (fields: TelegramFields<'deleteChatHistory'>) =>
  invokeOrThrow('deleteChatHistory', fields);

/** The chat stays in the list, and other members keep their messages. */
export const clearChatHistoryForSelf = (chatId: number) => invokeDeleteChatHistory({ chat_id: chatId });

/**
 * Without options this has the same effect as `clearChatHistoryForSelf`. `remove_from_chat_list`
 * also takes the chat out of the list, and `revoke` tries to delete the messages for the other
 * members too, so each has to be asked for explicitly.
 */
export const deleteChatHistoryWithOptions = (
  chatId: number,
  options: Pick<Td.deleteChatHistory, 'remove_from_chat_list' | 'revoke'> = {},
) =>
  invokeDeleteChatHistory({
    chat_id: chatId,
    remove_from_chat_list: options.remove_from_chat_list ?? false,
    revoke: options.revoke ?? false,
  });
