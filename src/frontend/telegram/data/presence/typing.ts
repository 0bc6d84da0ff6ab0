// Who is typing in which chat. One listener serves all chats; a change re-renders only the views of its chat.

import { useCallback, useSyncExternalStore } from 'react';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../../foundation/clients';
import { registerReset } from '../../../foundation/stores';
import { onTelegramUpdate } from '../updates/telegramUpdates';

interface TypingEntry {
  /** 0 if the sender is a chat. */
  userId: number;
  /** One of `CHAT_ACTION_WORDS`. */
  action: string;
  name: string;
}

const CHAT_ACTION_WORDS: Partial<Record<Td.ChatAction['_'], string>> = {
  chatActionTyping: 'typing',
  chatActionRecordingVideo: 'recording video',
  chatActionUploadingVideo: 'uploading video',
  chatActionRecordingVoiceNote: 'recording voice',
  chatActionUploadingVoiceNote: 'uploading voice',
  chatActionUploadingPhoto: 'uploading photo',
  chatActionUploadingDocument: 'uploading file',
  chatActionChoosingSticker: 'choosing sticker',
  chatActionChoosingLocation: 'choosing location',
  chatActionChoosingContact: 'choosing contact',
  chatActionStartPlayingGame: 'playing game',
  chatActionRecordingVideoNote: 'recording video note',
  chatActionUploadingVideoNote: 'uploading video note',
  chatActionWatchingAnimations: 'watching animations',
};

/** Telegram repeats an ongoing action, and does not always report its end. */
const ACTION_LIFETIME_MS = 6000;
const UNKNOWN_NAME = 'Someone';

/** By chat, in the order in which the senders' latest actions arrived. */
const entries = new Map<number, TypingEntry[]>();
const listeners = new Map<number, Set<() => void>>();
/** By chat and user: the expiry of the shown action, and the action that waits for its sender's name. */
const expiries = new Map<string, ReturnType<typeof setTimeout>>();
const awaitingName = new Map<string, Td.updateChatAction>();
let isTracking = false;

const senderKey = (chatId: number, userId: number) => `${chatId}:${userId}`;
const userIdOf = (sender: Td.MessageSender) => (sender._ === 'messageSenderUser' ? sender.user_id : 0);

function typingText(typing: readonly TypingEntry[]): string | undefined {
  const [first, second] = typing;
  if (!first) return undefined;
  if (!second) return `${first.name} is ${first.action}...`;
  if (typing.length === 2) return `${first.name} and ${second.name} are ${first.action}...`;
  return `${typing.length} people are typing...`;
}

async function resolveTypingName(sender: Td.MessageSender): Promise<Omit<TypingEntry, 'action'>> {
  const userId = userIdOf(sender);
  if (!userId) return { userId, name: UNKNOWN_NAME };
  // The action is shown even without a name.
  const user = await chatProjectionClient.getUser({ userId: String(userId) }).catch(() => null);
  return { userId, name: user?.firstName || UNKNOWN_NAME };
}

function notify(chatId: number): void {
  for (const listener of listeners.get(chatId) ?? []) listener();
}

/** Ends the sender's current action, and begins the next one if given. */
function replaceEntry(chatId: number, userId: number, next?: TypingEntry): void {
  const key = senderKey(chatId, userId);
  const typing = (entries.get(chatId) ?? []).filter((entry) => entry.userId !== userId);
  clearTimeout(expiries.get(key));
  expiries.delete(key);
  if (next) {
    typing.push(next);
    expiries.set(
      key,
      setTimeout(() => replaceEntry(chatId, userId), ACTION_LIFETIME_MS),
    );
  }
  if (typing.length > 0) entries.set(chatId, typing);
  else entries.delete(chatId);
  notify(chatId);
}

async function applyChatAction(update: Td.updateChatAction): Promise<void> {
  const userId = userIdOf(update.sender_id);
  const key = senderKey(update.chat_id, userId);
  if (update.action._ === 'chatActionCancel') {
    awaitingName.delete(key);
    return replaceEntry(update.chat_id, userId);
  }
  const action = CHAT_ACTION_WORDS[update.action._];
  if (!action) return;

  awaitingName.set(key, update);
  const sender = await resolveTypingName(update.sender_id);
  if (awaitingName.get(key) !== update) return; // cancelled, replaced or signed out meanwhile
  awaitingName.delete(key);
  replaceEntry(update.chat_id, userId, { ...sender, action });
}

/** Starts following the actions in all chats, for the lifetime of the page. */
function startTypingTracker(): void {
  if (isTracking) return;
  isTracking = true;
  onTelegramUpdate('updateChatAction', 'all', (update) => void applyChatAction(update));
}

function clearTypingState(): void {
  for (const expiry of expiries.values()) clearTimeout(expiry);
  expiries.clear();
  awaitingName.clear();
  const chatIds = [...entries.keys()];
  entries.clear();
  for (const chatId of chatIds) notify(chatId);
}

registerReset('cache', clearTypingState);

function subscribeTyping(chatId: number, listener: () => void): () => void {
  startTypingTracker();
  const ofChat = listeners.get(chatId) ?? new Set();
  listeners.set(chatId, ofChat.add(listener));
  return () => {
    if (ofChat.delete(listener) && ofChat.size === 0) listeners.delete(chatId);
  };
}

/** Describes who is typing in the chat; undefined if nobody is. */
export function useTypingIndicator(chatId: number | null | undefined): string | undefined {
  const id = chatId ?? 0; // no chat has this id
  const subscribe = useCallback((listener: () => void) => subscribeTyping(id, listener), [id]);
  return useSyncExternalStore(subscribe, () => typingText(entries.get(id) ?? []));
}
