import { useContext, useEffect, useMemo, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { useFollow, useLatest } from '../../../foundation/kit';
import { composerDraftKey, guardSession, useUserStore } from '../../../foundation/stores';
import { ToastContext } from '../../../foundation/ui';
import {
  canSendAnyMedia,
  describeSendError,
  pollCreationCapability,
  type SendRights,
} from '../../../telegram/content';
import { isStoredBot, useTelegramUpdate } from '../../../telegram/data';
import { pauseCurrentSound } from '../../../telegram/media';
import { usePremiumLimit } from '../../../telegram/preferences';
import { attachVoiceNote, useAttachedFiles } from '../attachments';
import { draftOf, shownContent, shownEdit, shownTextId, useShownDraft } from '../drafts';
import { ComposerSender, type SendContext, useSlowMode } from '../sending';
import { useVoiceRecorder } from '../voice';
import { useNotice } from './useNotice';

/** The composer's props from the conversation. */
export interface ComposerInput {
  chat: Td.chat;
  /** The forum topic to send to; undefined outside forums. */
  messageThreadId?: number | null;
  /** The topic whose draft is being written; undefined for the chat's own draft. */
  draftTopicThreadId?: number | null;
}

export interface ComposerStanding {
  rights: SendRights;
  /** Slow mode does not apply to creators and administrators. */
  isAdministrator: boolean;
}

const ERROR_NOTICE_MS = 5000;

export type ComposerController = ReturnType<typeof useComposerController>;

/** The state of one draft, and everything that sends it. The component must be keyed by the draft key. */
export function useComposerController(input: ComposerInput & ComposerStanding) {
  const { chat, messageThreadId, draftTopicThreadId, rights } = input;
  const [draft] = useState(() => draftOf(chat, draftTopicThreadId));
  useShownDraft(draft);
  const content = useStore(draft.state, shownContent);
  const textId = useStore(draft.state, shownTextId);
  const edit = useStore(draft.state, shownEdit);

  const sendError = useNotice(ERROR_NOTICE_MS);
  const attachedFiles = useAttachedFiles(draft, rights, sendError.show);
  const slowMode = useSlowMode(chat, input.isAdministrator);
  const partnerAllowsPolls = usePartnerAllowsPolls(chat);
  const pollAvailability = useMemo(
    () => pollCreationCapability(chat, rights, partnerAllowsPolls),
    [chat, rights, partnerAllowsPolls],
  );
  const report = useFailureReport(chat, sendError.show);

  const context = useLatest<SendContext>({
    target: { chatId: chat.id, messageThreadId },
    isTopicDraft: Boolean(draftTopicThreadId),
    attachedFiles,
    captionLimit: usePremiumLimit('caption').max,
    rights,
    canSendPolls: pollAvailability.canCreate,
    slowModeCountdown: slowMode.countdown,
    report,
    onSent: slowMode.restart,
  });
  const [sender] = useState(
    () => new ComposerSender(draft, () => context.current, { chatId: chat.id, messageThreadId }),
  );
  useEffect(() => sender.resume(), [sender]);

  useTelegramUpdate('updateMessageSendFailed', { chatId: chat.id }, ({ error }) =>
    sendError.show(describeSendError(error)),
  );

  const { recorder, isRecording, duration } = useVoiceRecorder({
    onError: report,
    onInterrupted: (finishing) => attachVoiceNote(draft, finishing),
  });
  return {
    chat,
    draftKey: composerDraftKey(chat.id, draftTopicThreadId),
    draft,
    content,
    textId,
    edit,
    attachedFiles,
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
        if (!(await recorder.startRecording())) return;
        pauseCurrentSound(); // it would be in the recording
        sender.actions.sendRecordingVoice();
      },
      send: () => sender.sendVoiceNote(recorder.stopRecording()),
      cancel() {
        sender.actions.cancelAction();
        recorder.cancelRecording();
      },
    },
  };
}

/** Shows an error in the composer or, once that is unmounted, in a toast that names the chat. */
function useFailureReport({ title }: Td.chat, show: (message: string) => void): (message: string) => void {
  const toasts = useContext(ToastContext);
  const [inSession] = useState(guardSession);
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  return (message) => {
    if (isMounted.current) show(message);
    else if (inSession()) toasts?.show({ variant: 'error', title: `Not sent to ${title}`, body: message });
  };
}

/** Private chats accept polls only with a bot or with oneself; undefined until that is known. */
function usePartnerAllowsPolls(chat: Td.chat): boolean | undefined {
  const myId = useUserStore((state) => state.user?.id);
  const partnerId = chat.type._ === 'chatTypePrivate' ? chat.type.user_id : null;
  const { value: isBot } = useFollow(partnerId === myId ? null : partnerId, {
    read: () => isStoredBot(partnerId!),
  });
  return partnerId === myId || isBot;
}
