// Requests about messages, threads, drafts, polls and bots. Each throws when it is refused.
import type * as Td from 'tdlib-types';
import { invokeOrThrow, TELEGRAM_NULL, type TelegramFields, throwIfRefused } from './invoke';

/**
 * Default page length for chats, topics and threads alike; a caller that passes its own limit
 * overrides it.
 */
export const HISTORY_PAGE_SIZE = 50; // messages
/**
 * fetchPinnedMessages asks for a single page of this size, so of a chat with more pinned messages
 * only the newest 100 are returned.
 */
const MAX_PINNED_MESSAGES = 100;
const REACTIONS_PER_ROW = 10;

/**
 * The two fields that name a message in Telegram's spelling. Requests that need nothing else pass
 * the result as it is; the others spread it and add their own fields.
 */
const message = (chatId: number, messageId: number) => ({ chat_id: chatId, message_id: messageId });

/** A page of a chat's history, or of one of its topics, newest first. */
export function fetchHistoryPage(
  chatId: number,
  fromMessageId: number,
  offset = 0,
  limit = HISTORY_PAGE_SIZE,
  forumTopicId?: number | null,
): Promise<Td.messages> {
  // The fields that both requests share. `only_local` is added below for the chat's history alone.
  const page = { chat_id: chatId, from_message_id: fromMessageId, offset, limit };
  // A topic id of 0 counts as none, just like null and undefined, and gives the history of the
  // whole chat.
  return forumTopicId
    ? invokeOrThrow('getForumTopicHistory', { ...page, forum_topic_id: forumTopicId })
    : invokeOrThrow('getChatHistory', { ...page, only_local: false });
}

/**
 * Pins for everyone in the chat, but without notifying them.
 */
export const invokePinChatMessage = (chatId: number, messageId: number) =>
  invokeOrThrow('pinChatMessage', {
    ...message(chatId, messageId),
    disable_notification: true,
    only_for_self: false,
  });

export const invokeUnpinChatMessage = (chatId: number, messageId: number) =>
  invokeOrThrow('unpinChatMessage', message(chatId, messageId));

/**
 * The link is to this one message: not to a moment in its media, its album or its place in a
 * thread.
 */
export const invokeGetMessageLink = (chatId: number, messageId: number) =>
  invokeOrThrow('getMessageLink', {
    ...message(chatId, messageId),
    media_timestamp: 0,
    for_album: false,
    in_message_thread: false,
  });

/** With `revoke` the messages disappear for everyone. */
export const invokeDeleteMessages = (chatId: number, messageIds: number[], revoke = true) =>
  invokeOrThrow('deleteMessages', { chat_id: chatId, message_ids: messageIds, revoke });

// -------------------------------------------------------------------------------------------------- reactions

export const invokeGetMessageAvailableReactions = (chatId: number, messageId: number) =>
  invokeOrThrow('getMessageAvailableReactions', {
    ...message(chatId, messageId),
    row_size: REACTIONS_PER_ROW,
  });

/**
 * The reaction also moves into the user's recent ones. To take it back, pass the same `type` to
 * invokeRemoveMessageReaction.
 */
export const invokeAddMessageReaction = (chatId: number, messageId: number, type: Td.ReactionType$Input) =>
  invokeOrThrow('addMessageReaction', {
    ...message(chatId, messageId),
    reaction_type: type,
    is_big: false,
    update_recent_reactions: true,
  });

export const invokeRemoveMessageReaction = (chatId: number, messageId: number, type: Td.ReactionType$Input) =>
  invokeOrThrow('removeMessageReaction', { ...message(chatId, messageId), reaction_type: type });

// ---------------------------------------------------------------------------------------------------- threads

export const invokeGetMessageThread = (chatId: number, messageId: number) =>
  invokeOrThrow('getMessageThread', message(chatId, messageId));

/**
 * `messageId` selects the thread, while `fromMessageId` says where in it the page starts; 0 starts
 * at the newest message.
 */
export const invokeGetMessageThreadHistory = (
  chatId: number,
  messageId: number,
  fromMessageId = 0,
  offset = 0,
  limit = HISTORY_PAGE_SIZE,
) =>
  invokeOrThrow('getMessageThreadHistory', {
    ...message(chatId, messageId),
    from_message_id: fromMessageId,
    offset,
    limit,
  });

/** A plain text in a discussion thread; a `replyToMessageId` of 0 replies to no particular message. */
function buildThreadReplyRequest(
  chatId: number,
  threadId: number,
  text: string,
  replyToMessageId = threadId,
): TelegramFields<'sendMessage'> {
  // Leaving out `replyToMessageId` answers the message that opens the thread, because the default
  // is `threadId`. For thread 7, no fourth argument gives a reply to 7, 9 gives a reply to 9, and
  // 0 gives `reply_to: null`, which still lands in the thread through `topic_id`. With no entities
  // the text is sent literally, and the chat's draft is kept.
  return {
    chat_id: chatId,
    topic_id: { _: 'messageTopicThread', message_thread_id: threadId },
    reply_to: replyToMessageId ? { _: 'inputMessageReplyToMessage', message_id: replyToMessageId } : null,
    options: null,
    reply_markup: null,
    input_message_content: {
      _: 'inputMessageText',
      text: { _: 'formattedText', text, entities: [] },
      clear_draft: false,
    },
  };
}

/**
 * Taking the parameters from the builder keeps both signatures the same, including the default for
 * an omitted fourth argument.
 */
export const sendThreadReply = (...reply: Parameters<typeof buildThreadReplyRequest>) =>
  invokeOrThrow('sendMessage', buildThreadReplyRequest(...reply));

/**
 * Null for an id of 0 as well as for a missing one, so callers can pass on whatever they hold. The
 * result fits the `replyTo` parameter of saveChatDraft.
 */
export function replyTo(messageId: number | null | undefined): Td.InputMessageReplyTo$Input | null {
  return messageId ? { _: 'inputMessageReplyToMessage', message_id: messageId, quote: TELEGRAM_NULL } : null;
}

// ----------------------------------------------------------------------------------------------------- drafts

export async function saveChatDraft(
  chatId: number,
  messageThreadId: number | undefined,
  replyTo: Td.InputMessageReplyTo$Input | null | undefined,
  inputMessageContent: Td.InputMessageContent$Input,
) {
  // `replyTo` is the parameter here, which hides the function of that name above.
  const draft = { chatId, messageThreadId, replyTo, inputMessageContent };
  // This goes through an action of the main process instead of invokeOrThrow, so its answer has to
  // be checked for a refusal here to make it throw like the other requests.
  return throwIfRefused('setChatDraftMessage', await window.zulvo.chats.actions.setChatDraftMessage(draft));
}

/** Saves pasted bytes as a file for sending; returns its path, or null if writing fails. */
export const storePastedFile = (bytes: Uint8Array | ArrayBuffer, fileName?: string) =>
  window.zulvo.files.savePastedFile(bytes, fileName);

// ------------------------------------------------------------------------------------------------------ polls

export async function invokeSetPollAnswer(chatId: number, messageId: number, optionIds: number[]) {
  // The ids are the complete choice and replace an earlier one; an empty list takes the vote back.
  await invokeOrThrow('setPollAnswer', { ...message(chatId, messageId), option_ids: optionIds });
}

/**
 * Telegram's answer is dropped: callers learn only that the request was not refused. A stopped
 * poll cannot be opened again.
 */
export async function invokeStopPoll(chatId: number, messageId: number) {
  await invokeOrThrow('stopPoll', { ...message(chatId, messageId), reply_markup: null });
}

// ------------------------------------------------------------------------------------------------------- bots

export const invokeGetCallbackQueryAnswer = (chatId: number, messageId: number, data: string) =>
  invokeOrThrow('getCallbackQueryAnswer', {
    ...message(chatId, messageId),
    payload: { _: 'callbackQueryPayloadData', data },
  });

/**
 * The same Telegram method as without a password; only the payload type differs. `data` must be
 * that of the pressed button in both cases.
 */
export const invokeGetCallbackQueryAnswerWithPassword = (
  chatId: number,
  messageId: number,
  password: string,
  data: string,
) =>
  invokeOrThrow('getCallbackQueryAnswer', {
    ...message(chatId, messageId),
    payload: { _: 'callbackQueryPayloadDataWithPassword', password, data },
  });

/**
 * `parameter` reaches the bot as the argument of its start command.
 */
export const invokeSendBotStartMessage = (botUserId: number, chatId: number, parameter: string) =>
  invokeOrThrow('sendBotStartMessage', { bot_user_id: botUserId, chat_id: chatId, parameter });

/**
 * Tells what pressing the login button would do, so that the user can be asked before
 * invokeGetLoginUrl is called with the same three ids.
 */
export const invokeGetLoginUrlInfo = (chatId: number, messageId: number, buttonId: number) =>
  invokeOrThrow('getLoginUrlInfo', { ...message(chatId, messageId), button_id: buttonId });

export const invokeGetLoginUrl = (
  chatId: number,
  messageId: number,
  buttonId: number,
  allowWriteAccess: boolean,
) =>
  invokeOrThrow('getLoginUrl', {
    ...message(chatId, messageId),
    button_id: buttonId,
    allow_write_access: allowWriteAccess,
  });

/** Newest first, each in its current version. */
export async function fetchPinnedMessages(chatId: number): Promise<Td.message[]> {
  // Starting from 0 means from the newest message. The search only serves to find the ids; the
  // messages returned come from the second request.
  const found = await invokeOrThrow('searchChatMessages', {
    chat_id: chatId,
    from_message_id: 0,
    limit: MAX_PINNED_MESSAGES,
    filter: { _: 'searchMessagesFilterPinned' },
  });
  // The order of the ids is the order of the result, since getMessages answers in the order asked.
  const ids = found.messages.map(({ id }) => id);
  // Without pinned messages there is nothing to ask for, so the second request is saved.
  if (ids.length === 0) return [];
  // A message that is gone by now leaves a null in its place: ids 9, 5 and 2 with 5 deleted give
  // two messages, 9 and 2.
  const { messages = [] } = await invokeOrThrow('getMessages', { chat_id: chatId, message_ids: ids });
  return messages.filter((slot) => slot !== null);
}
