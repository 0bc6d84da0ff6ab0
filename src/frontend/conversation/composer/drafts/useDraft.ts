/*
 * Ties React components to the draft of a chat or topic. User actions go in as events that the
 * draft reducer turns into new state, and the reply is read back from the draft's store to look up
 * the quoted message. Effects tell the draft when it is on screen and when the page is being
 * hidden, and move the text of an ended topic.
 */
import { useEffect, useLayoutEffect, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { createStore, useStore } from 'zustand';
import { formattedTextOrCaption, plainFormattedText } from '../../../telegram/content';
import { cacheMessage, messageForumTopicId, useQuotedMessage } from '../../../telegram/data';
import { focusMessageFieldSoon } from '../editor';
import type { Draft } from './draft';
import { draftOf, moveTopicDraft, restoreDrafts } from './draftBook';
import { EMPTY_DRAFT, type MessageEdit } from './draftMachine';

/**
 * Hooks must run on every render, so without a chat `useStore` subscribes to this constant empty
 * draft, whose reply is null.
 */
const NO_DRAFT = createStore(() => EMPTY_DRAFT);

const CAPTIONED_CONTENTS: ReadonlySet<string> = new Set([
  'messagePhoto',
  'messageVideo',
  'messageAnimation',
  'messageAudio',
  'messageDocument',
  'messageVoiceNote',
]);

/** Marks the draft as shown while the component is mounted. */
export function useShownDraft(draft: Draft): void {
  useLayoutEffect(() => draft.show(), [draft]);
  useEffect(restoreDrafts, []);
  useEffect(() => {
    const flush = () => draft.flush();
    window.addEventListener('pagehide', flush);
    return () => window.removeEventListener('pagehide', flush);
  }, [draft]);
}

/**
 * The draft of the open chat or topic, with the actions that its messages offer: reply and edit. What was being written
 * in a topic that has ended with all the others moves to the chat.
 */
export function useConversationDraft(
  chat: Td.chat | null,
  topicThreadId: number | null,
  endedThreadId: number | null = null,
) {
  const chatId = chat?.id;
  const draft = chat && draftOf(chat, topicThreadId);
  useLayoutEffect(() => {
    if (chatId === undefined || endedThreadId === null) return;
    moveTopicDraft(chatId, endedThreadId);
  }, [chatId, endedThreadId]);
  const reply = useStore(draft?.state ?? NO_DRAFT, (state) => state.reply);
  const { message } = useQuotedMessage(chat && reply && { chat_id: chat.id, id: reply.messageId });
  // Both functions keep their identity until the draft or chat changes.
  const actions = useMemo(
    () => ({
      startReply(message: Td.message) {
        // An upgraded group's older messages belong to another chat.
        if (message.chat_id !== chatId) return;
        cacheMessage(message);
        const reply = { messageId: message.id, topicId: messageForumTopicId(message) };
        draft?.dispatch({ type: 'replied', reply });
        focusMessageFieldSoon();
      },
      startEdit(message: Td.message) {
        if (message.chat_id !== chatId) return;
        // If the draft already holds an edit of this message, the reducer keeps that one and drops
        // this fresh copy, so text typed earlier survives.
        draft?.dispatch({ type: 'editStarted', edit: editOf(message) });
        focusMessageFieldSoon();
      },
    }),
    [draft, chatId],
  );
  // The topic stored with the reply wins; the quoted message fills in when it is missing.
  return { ...actions, replyTopicId: reply?.topicId ?? messageForumTopicId(message) };
}

/**
 * `content` starts equal to `original`, so `isChanged` is false and leaving the edit untouched
 * discards it. A photo without a caption starts from empty text, yet still gets a non-null
 * `caption`.
 */
function editOf(message: Td.message): MessageEdit {
  const original = formattedTextOrCaption(message) ?? plainFormattedText('');
  const { content } = message;
  const isAbove = 'show_caption_above_media' in content && content.show_caption_above_media;
  const caption = CAPTIONED_CONTENTS.has(content._) ? { isAbove } : null;
  const linkPreview = content._ === 'messageText' ? content.link_preview_options : undefined;
  return { messageId: message.id, original, content: original, caption, linkPreview };
}
