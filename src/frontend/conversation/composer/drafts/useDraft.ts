import { useEffect, useLayoutEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { chatProjectionClient } from '../../../foundation/clients';
import { follow, useLatest } from '../../../foundation/kit';
import { draftText, formattedTextOrCaption, plainFormattedText } from '../../../telegram/content';
import { onProjectionChange, parseRawJson } from '../../../telegram/data';
import { draftOf } from './draftBook';
import { shownContent } from './draftMachine';

export interface DraftPlace {
  chat: Td.chat;
  draftTopicThreadId: number | null;
  replyToMessageId: number | null;
  editingMessage: Td.message | null;
}

/** Holds one draft open for a component that is keyed by the draft's key. */
export function useDraft({ chat, draftTopicThreadId, replyToMessageId, editingMessage }: DraftPlace) {
  const [draft] = useState(() => draftOf(chat, draftTopicThreadId));

  useLayoutEffect(() => {
    const close = draft.open();
    const flush = () => draft.flush();
    window.addEventListener('pagehide', flush);
    return () => {
      window.removeEventListener('pagehide', flush);
      close();
    };
  }, [draft]);

  useEffect(() => draft.setReply(replyToMessageId), [draft, replyToMessageId]);

  const edited = useLatest(editingMessage);
  const editedId = editingMessage?.id;
  useLayoutEffect(() => {
    if (editedId === undefined) return;
    const content = formattedTextOrCaption(edited.current) ?? plainFormattedText('');
    draft.dispatch({ type: 'editStarted', messageId: editedId, content });
    return () => draft.dispatch({ type: 'editEnded' });
  }, [draft, edited, editedId]);

  useEffect(() => {
    if (draftTopicThreadId) return;
    return followTelegramDraft(chat.id, (text) => draft.dispatch({ type: 'remoteRead', text }));
  }, [draft, chat.id, draftTopicThreadId]);

  return { draft, content: useStore(draft.state, shownContent) };
}

function followTelegramDraft(chatId: number, onText: (text: string) => void): () => void {
  return follow(
    {
      subscribe: ({ refresh }) => onProjectionChange({ chatsChanged: chatId }, refresh),
      read: () => chatProjectionClient.getChatSummaries({ chatIds: [String(chatId)] }),
    },
    ({ items: [summary] }) => summary && onText(draftText(parseRawJson<Td.draftMessage>(summary.draftJson))),
  ).dispose;
}
