import type * as Td from 'tdlib-types';
import { systemClock } from '../../../../shared/concurrency';
import { errorName } from '../../../../shared/error-text';
import { rendererLog } from '../../../foundation/observability';
import { composerDraftKey, registerReset, useComposerDraftsStore } from '../../../foundation/stores';
import { draftText, plainFormattedText } from '../../../telegram/content';
import { saveChatDraft } from '../../../telegram/data';
import { replyTo } from '../sending/sendRequests';
import { Draft, type DraftStorage } from './draft';

const draftsByKey = new Map<string, Draft>();

registerReset('telegram', () => {
  for (const draft of draftsByKey.values()) draft.dispose();
  draftsByKey.clear();
});

/** The draft of a chat, which Telegram keeps, or of one of its topics, which stays on this device. */
export function draftOf(chat: Td.chat, topicThreadId: number | null | undefined): Draft {
  const key = composerDraftKey(chat.id, topicThreadId);
  let draft = draftsByKey.get(key);
  if (!draft) {
    draft = topicThreadId
      ? new Draft(localStorageOf(key), systemClock)
      : new Draft(
          { ...localStorageOf(key), saveRemote: remoteSaveOf(chat.id) },
          systemClock,
          draftText(chat.draft_message),
        );
    draftsByKey.set(key, draft);
  }
  return draft;
}

/** Whether a composer for the key is on screen and is not editing a sent message. */
export function isDraftWritable(draftKey: string): boolean {
  return draftsByKey.get(draftKey)?.isWritable ?? false;
}

/** Adds a text to the end of what is being written. Returns false when no composer is there to take it. */
export function appendToDraft(draftKey: string, text: string): boolean {
  if (!isDraftWritable(draftKey)) return false;
  draftsByKey.get(draftKey)?.dispatch({ type: 'appended', text });
  return true;
}

function localStorageOf(key: string): DraftStorage {
  return {
    readLocal: () => useComposerDraftsStore.getState().drafts[key]?.text ?? '',
    writeLocal: (text) => useComposerDraftsStore.getState().setText(key, text),
  };
}

function remoteSaveOf(chatId: number): DraftStorage['saveRemote'] {
  return async (text, replyToMessageId) => {
    try {
      await saveChatDraft(chatId, 0, replyTo(replyToMessageId), {
        _: 'inputMessageText',
        text: plainFormattedText(text),
        clear_draft: text === '',
      });
      return true;
    } catch (error) {
      rendererLog.warn('A draft could not be saved on Telegram', { errorName: errorName(error) });
      return false;
    }
  };
}
