import { useEffect, useMemo, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow, useLatest } from '../../../foundation/kit';
import { composerDraftKey, useUserStore } from '../../../foundation/stores';
import {
  canSendAnyMedia,
  describeSendError,
  pollCreationCapability,
  type SendRights,
} from '../../../telegram/content';
import { isStoredBot, useTelegramUpdate } from '../../../telegram/data';
import { usePremiumLimit } from '../../../telegram/preferences';
import { useAttachedFiles } from '../attachments';
import { useDraft } from '../drafts';
import { ComposerSender, type SendContext, useSlowMode } from '../sending';
import { useVoiceRecorder } from '../voice';
import { useNotice } from './useNotice';

/** What the conversation screen tells the composer, and what the composer hands back. */
export interface ComposerInput {
  chat: Td.chat;
  /** The forum topic that messages go to; none outside forums. */
  messageThreadId?: number | null;
  /** The topic whose draft is written; none for the chat's own draft. */
  draftTopicThreadId?: number | null;
  selectedReplyMessage: Td.message | null;
  /** Called when the user drops the reply, or once it has been sent. */
  setSelectedReplyMessage(message: null): void;
  /** The sent message under edit. The unsent text is put aside meanwhile. */
  editingMessage: Td.message | null;
  /** Called when the user cancels the edit, or once Telegram has taken it. */
  setEditingMessage(message: null): void;
}

export interface ComposerStanding {
  rights: SendRights;
  /** Slow mode does not hold creators and administrators. */
  isAdministrator: boolean;
}

const ERROR_NOTICE_MS = 5000;

export type ComposerController = ReturnType<typeof useComposerController>;

/** The state and the sends of one draft. Its component must be keyed by the draft key. */
export function useComposerController(input: ComposerInput & ComposerStanding) {
  const { chat, messageThreadId, draftTopicThreadId = null, editingMessage, rights } = input;
  const draftKey = composerDraftKey(chat.id, draftTopicThreadId);
  const replyToMessageId = input.selectedReplyMessage?.id ?? null;

  const sendError = useNotice(ERROR_NOTICE_MS);
  const { draft, content } = useDraft({ chat, draftTopicThreadId, replyToMessageId, editingMessage });
  const attachedFiles = useAttachedFiles(draftKey, rights, sendError.show);
  const slowMode = useSlowMode(chat, input.isAdministrator);
  const partnerAllowsPolls = usePartnerAllowsPolls(chat);
  const pollAvailability = useMemo(
    () => pollCreationCapability(chat, rights, partnerAllowsPolls),
    [chat, rights, partnerAllowsPolls],
  );

  // Once the composer has gone, the screen's reply and edit belong to the next chat.
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const context = useLatest<SendContext>({
    target: { chatId: chat.id, messageThreadId, replyToMessageId },
    isTopicDraft: Boolean(draftTopicThreadId),
    attachedFiles,
    captionLimit: usePremiumLimit('caption').max,
    canSendOther: rights.canSendOther,
    canSendPolls: pollAvailability.canCreate,
    editingMessage,
    showSendError: sendError.show,
    onSent(target) {
      if (!isMounted.current) return;
      slowMode.restart();
      if (replyToMessageId && target.replyToMessageId === replyToMessageId)
        input.setSelectedReplyMessage(null);
    },
    onEdited(message) {
      if (isMounted.current && message.id === editingMessage?.id) input.setEditingMessage(null);
    },
  });
  const [sender] = useState(() => new ComposerSender(draftKey, draft, () => context.current, chat.id));

  useTelegramUpdate('updateMessageSendFailed', { chatId: chat.id }, ({ error }) =>
    sendError.show(describeSendError(error)),
  );

  const { recorder, isRecording, duration } = useVoiceRecorder(sendError.show);
  return {
    chat,
    draftKey,
    draft,
    content,
    attachedFiles,
    replyToMessageId,
    editingMessageId: editingMessage?.id ?? null,
    canAttachFiles: canSendAnyMedia(rights),
    canSendOtherMedia: rights.canSendOther,
    pollAvailability,
    slowModeCountdown: slowMode.countdown,
    sendError,
    sender,
    voice: {
      isRecording,
      duration,
      async start() {
        if (await recorder.startRecording()) sender.actions.sendRecordingVoice();
      },
      send: () => sender.sendVoiceNote(recorder.stopRecording()),
      cancel() {
        sender.actions.cancelAction();
        recorder.cancelRecording();
      },
    },
  };
}

/** Of private chats only those with a bot and with oneself take polls; undefined until that is known. */
function usePartnerAllowsPolls(chat: Td.chat): boolean | undefined {
  const myId = useUserStore((state) => state.user?.id);
  const partnerId = chat.type._ === 'chatTypePrivate' ? chat.type.user_id : null;
  const { value: isBot } = useFollow(partnerId === myId ? null : partnerId, {
    read: () => isStoredBot(partnerId!),
  });
  return partnerId === myId || isBot;
}
