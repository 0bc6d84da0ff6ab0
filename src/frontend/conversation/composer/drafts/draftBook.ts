import type * as Td from 'tdlib-types';
import { wallClock } from '../../../../shared/concurrency';
import { errorMessage, errorName } from '../../../../shared/error-text';
import { SECOND_MS } from '../../../../shared/time-units';
import { follow } from '../../../foundation/kit';
import { logFailureAs, rendererLog } from '../../../foundation/observability';
import { composerDraftKey, registerReset, useComposerDraftsStore } from '../../../foundation/stores';
import { formattedTextOrCaption, messageTextOrCaption, plainFormattedText } from '../../../telegram/content';
import {
  invokeOrThrow,
  knownClockAhead,
  messageForumTopicId,
  onTelegramUpdate,
  replyTo,
  saveChatDraft,
  telegramClockAhead,
} from '../../../telegram/data';
import { Draft, type DraftStorage } from './draft';
import {
  type DraftEvent,
  isBlank,
  NO_TELEGRAM_DRAFT,
  type TelegramDraft,
  withoutMessages,
  writtenIn,
} from './draftMachine';

interface Entry {
  draft: Draft;
  stopFollowing(): void;
}

/** A topic's id, or a text for the comments of one post. */
type ThreadId = number | string | null | undefined;

const LAST_MESSAGES = 20;

const entries = new Map<string, Entry>();
let isRestored = false;

registerReset('telegram', () => {
  for (const { draft, stopFollowing } of entries.values()) {
    draft.dispose();
    stopFollowing();
  }
  entries.clear();
  isRestored = false;
});

/**
 * The draft of a chat, which is stored by Telegram, or of a topic or a post's comments, which is stored only on this
 * device.
 */
export function draftOf(chat: Pick<Td.chat, 'id' | 'draft_message'>, threadId?: ThreadId): Draft {
  const key = composerDraftKey(chat.id, threadId);
  const held = entries.get(key);
  if (held) return held.draft;

  const storage = localStorageOf(key);
  const saveRemote = threadId ? undefined : remoteSaveOf(chat.id);
  const draft = new Draft({ ...storage, saveRemote }, wallClock);
  const stopFollowingDraft = threadId ? () => {} : followTelegramDraft(chat, draft);
  const stopFollowingMessages = followMessages(chat.id, threadId, draft);
  const stopFollowing = () => {
    stopFollowingDraft();
    stopFollowingMessages();
  };
  entries.set(key, { draft, stopFollowing });
  return draft;
}

/** From Telegram directly, since the local mirror may be seconds behind. */
function followTelegramDraft(chat: Pick<Td.chat, 'id' | 'draft_message'>, draft: Draft): () => void {
  const hear = (message: Td.draftMessage | undefined) =>
    draft.dispatch({
      type: 'heard',
      draft: telegramDraft(message),
      writtenAt: ((message?.date ?? 0) - Math.ceil(knownClockAhead())) * SECOND_MS,
    });
  if (chat.draft_message) hear(chat.draft_message);
  const hasText = !isBlank(draft.state.getState().content);
  if (hasText) dropSentText(chat, draft).catch(logFailureAs('Failed to look for a sent draft:'));
  const { dispose } = follow<Td.draftMessage | undefined>(
    {
      subscribe: ({ push }) =>
        onTelegramUpdate('updateChatDraftMessage', { chatId: chat.id }, (update) =>
          push(update.draft_message),
        ),
      async read() {
        const reads = [invokeOrThrow('getChat', { chat_id: chat.id }), telegramClockAhead()] as const;
        const [{ draft_message }] = await Promise.all(reads);
        return draft_message;
      },
    },
    hear,
  );
  return dispose;
}

/** What was begun here may be finished on another device: a text, a reply or an edit. */
function followMessages(chatId: number, threadId: ThreadId, draft: Draft): () => void {
  const tellChange = async (messageId: number, content: Td.formattedText | null | undefined) => {
    const isEdited = draft.state.getState().edits.some((edit) => edit.messageId === messageId);
    if (!isEdited || content === undefined) return;
    await draft.awaitPause();
    draft.dispatch({ type: 'messageChanged', messageId, content, isOnScreen: draft.isOnScreen });
  };
  for (const { messageId } of draft.state.getState().edits) {
    invokeOrThrow('getMessage', { chat_id: chatId, message_id: messageId }).then(
      (message) => tellChange(messageId, formattedTextOrCaption(message)),
      (error) => {
        if (/^(message )?not found$/i.test(errorMessage(error))) void tellChange(messageId, null);
      },
    );
  }
  const updates = ['updateNewMessage', 'updateMessageContent', 'updateDeleteMessages'] as const;
  return onTelegramUpdate(updates, { chatId }, (update) => {
    switch (update._) {
      case 'updateNewMessage': {
        const { message } = update;
        const isHere = !threadId || messageForumTopicId(message) === threadId;
        // Messages from this device first come as pending.
        if (isHere && message.is_outgoing && !message.sending_state) draft.dispatch(sentElsewhere(message));
        return;
      }
      case 'updateMessageContent':
        void tellChange(update.message_id, formattedTextOrCaption({ content: update.new_content }));
        return;
      case 'updateDeleteMessages':
        // Otherwise, Telegram has only removed the messages from its cache.
        if (update.is_permanent) for (const messageId of update.message_ids) void tellChange(messageId, null);
    }
  });
}

function sentElsewhere(message: Td.message): DraftEvent {
  const { reply_to: reply } = message;
  return {
    type: 'sentElsewhere',
    text: messageTextOrCaption(message),
    repliedId: reply?._ === 'messageReplyToMessage' ? reply.message_id : undefined,
  };
}

/** After a crash, this device or Telegram may still hold a text that was sent just before. */
async function dropSentText(
  { id, draft_message }: Pick<Td.chat, 'id' | 'draft_message'>,
  draft: Draft,
): Promise<void> {
  const { changedAt, isAdopted } = draft.state.getState();
  const page = { from_message_id: 0, offset: 0, limit: LAST_MESSAGES, only_local: false };
  const [{ messages }, ahead] = await Promise.all([
    invokeOrThrow('getChatHistory', { chat_id: id, ...page }),
    telegramClockAhead(),
  ]);
  // By Telegram's clock, in seconds.
  const writtenAt = isAdopted && draft_message ? draft_message.date : changedAt / SECOND_MS + ahead;
  for (const message of messages)
    if (message?.is_outgoing && message.date + 1 > writtenAt) draft.dispatch(sentElsewhere(message));
}

/**
 * Restores the drafts that an interrupted run has left on this device, so that they also reach Telegram and
 * the chat list. Runs once per account.
 */
export function restoreDrafts(): void {
  if (isRestored) return;
  isRestored = true;
  for (const [key, { details }] of Object.entries(useComposerDraftsStore.getState().drafts)) {
    const isOfChat = Number.isInteger(Number(key)); // drafts of topics stay on this device
    if (isOfChat && details) draftOf({ id: Number(key) });
  }
}

/** The draft that a composer on screen is showing; null while a sent message is being edited. */
export function writableDraft(draftKey: string): Draft | null {
  const draft = entries.get(draftKey)?.draft;
  return draft?.isWritable ? draft : null;
}

/** Appends text, as it is, to the open draft. Returns false if no composer can accept it. */
export function appendToDraft(draftKey: string, text: string): boolean {
  const draft = writableDraft(draftKey);
  draft?.dispatch({ type: 'appended', content: plainFormattedText(text) });
  return draft !== null;
}

/** A group without topics goes on with what was being written in one of them. */
export function moveTopicDraft(chatId: number, topicThreadId: number): void {
  const from = draftOf({ id: chatId }, topicThreadId);
  const written = writtenIn(from.state.getState());
  if (!written) return;
  from.dispatch({ type: 'movedAway' });
  draftOf({ id: chatId }).dispatch({ type: 'movedHere', written });
}

const forwarded = new WeakSet<Draft>();

/**
 * An upgraded group accepts no messages and no edits: what is being written there, also later, moves to the supergroup.
 */
export function forwardDraft(fromChatId: number, to: Td.chat): void {
  const from = draftOf({ id: fromChatId });
  const target = draftOf(to);
  const move = () => {
    const written = writtenIn(from.state.getState());
    if (!written) return;
    from.dispatch({ type: 'movedAway' });
    target.dispatch({ type: 'movedHere', written: withoutMessages(written) });
  };
  move();
  if (!forwarded.has(from)) from.state.subscribe(move);
  forwarded.add(from);
}

function telegramDraft(message: Td.draftMessage | null | undefined): TelegramDraft {
  const input = message?.input_message_text;
  if (!message || input?._ !== 'inputMessageText') return NO_TELEGRAM_DRAFT;
  const reply = message.reply_to?._ === 'inputMessageReplyToMessage' ? message.reply_to.message_id : null;
  return {
    content: { ...input.text, entities: input.text.entities ?? [] },
    reply: reply ? { messageId: reply } : null,
    date: message.date * SECOND_MS,
  };
}

const RUN_KEY = 'zulvo.composer.run';

/** Session storage survives a page reload, but not a restart of the program. */
function currentRunId(): string {
  const held = sessionStorage.getItem(RUN_KEY);
  if (held) return held;
  const created = crypto.randomUUID();
  sessionStorage.setItem(RUN_KEY, created);
  return created;
}

function localStorageOf(key: string): DraftStorage {
  return {
    runId: currentRunId(),
    readLocal: () => useComposerDraftsStore.getState().drafts[key],
    writeLocal: (record) => useComposerDraftsStore.getState().setDraft(key, record),
  };
}

function remoteSaveOf(chatId: number): DraftStorage['saveRemote'] {
  return async ({ content, reply }) => {
    const isEmpty = isBlank(content);
    try {
      await saveChatDraft(chatId, 0, isEmpty ? null : replyTo(reply?.messageId), {
        _: 'inputMessageText',
        text: isEmpty ? plainFormattedText('') : content,
        clear_draft: isEmpty,
      });
      return true;
    } catch (error) {
      rendererLog.warn('A draft could not be saved on Telegram', { errorName: errorName(error) });
      return false;
    }
  };
}
