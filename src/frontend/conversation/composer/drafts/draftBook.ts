import type * as Td from 'tdlib-types';
import { wallClock } from '../../../../shared/concurrency';
import { errorName } from '../../../../shared/error-text';
import { SECOND_MS } from '../../../../shared/time-units';
import { follow } from '../../../foundation/kit';
import { logFailureAs, rendererLog } from '../../../foundation/observability';
import { composerDraftKey, registerReset, useComposerDraftsStore } from '../../../foundation/stores';
import { formattedTextOrCaption, plainFormattedText } from '../../../telegram/content';
import {
  invokeOrThrow,
  knownClockAhead,
  onTelegramUpdate,
  replyTo,
  saveChatDraft,
  telegramClockAhead,
} from '../../../telegram/data';
import { Draft, type DraftStorage } from './draft';
import { isBlank, NO_TELEGRAM_DRAFT, type TelegramDraft, withoutMessages, writtenIn } from './draftMachine';

interface Entry {
  draft: Draft;
  stopFollowing(): void;
}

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

/** The draft of a chat, which is stored by Telegram, or of a topic, which is stored only on this device. */
export function draftOf(chat: Pick<Td.chat, 'id' | 'draft_message'>, topicThreadId?: number | null): Draft {
  const key = composerDraftKey(chat.id, topicThreadId);
  const held = entries.get(key);
  if (held) return held.draft;

  const storage = localStorageOf(key);
  if (topicThreadId) {
    const draft = new Draft(storage, wallClock);
    entries.set(key, { draft, stopFollowing() {} });
    return draft;
  }
  const draft = new Draft({ ...storage, saveRemote: remoteSaveOf(chat.id) }, wallClock);
  const hear = (message: Td.draftMessage | undefined) =>
    draft.dispatch({
      type: 'heard',
      draft: telegramDraft(message),
      writtenAt: ((message?.date ?? 0) - Math.ceil(knownClockAhead())) * SECOND_MS,
    });
  if (chat.draft_message) hear(chat.draft_message);
  const hasText = !isBlank(draft.state.getState().content);
  if (hasText) dropSentText(chat, draft).catch(logFailureAs('Failed to look for a sent draft:'));
  // Followed from Telegram directly for the page's lifetime, since the local mirror may be seconds behind.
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
  const stopWatchingMessages = onTelegramUpdate('updateNewMessage', { chatId: chat.id }, ({ message }) => {
    // Messages from this device first come as pending.
    if (!message.is_outgoing || message.sending_state) return;
    draft.dispatch({ type: 'sentElsewhere', text: formattedTextOrCaption(message)?.text ?? '' });
  });
  const stopFollowing = () => {
    dispose();
    stopWatchingMessages();
  };
  entries.set(key, { draft, stopFollowing });
  return draft;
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
    if (message?.is_outgoing && message.date + 1 > writtenAt)
      draft.dispatch({ type: 'sentElsewhere', text: formattedTextOrCaption(message)?.text ?? '' });
}

/**
 * Restores the drafts that an interrupted run has left on this device, so that they also reach Telegram and
 * the chat list. Runs once per account.
 */
export function restoreDrafts(): void {
  if (isRestored) return;
  isRestored = true;
  for (const [key, { text, details }] of Object.entries(useComposerDraftsStore.getState().drafts)) {
    const isOfChat = Number.isInteger(Number(key)); // drafts of topics stay on this device
    if (isOfChat && text !== undefined && details) draftOf({ id: Number(key) });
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
