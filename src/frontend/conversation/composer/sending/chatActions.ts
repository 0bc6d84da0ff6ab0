/*
 * Reports a user's activity in one chat or topic through TDLib's sendChatAction. Typing reports
 * are throttled by the injected clock, while upload and recording reports go out on every call.
 * They all end in one private method that adds the chat and topic and swallows a failed request,
 * so callers never wait or handle errors.
 */
import type * as Td from 'tdlib-types';
import type { AttachmentKind } from '../../../../shared/attachment-kinds';
import type { Clock } from '../../../../shared/concurrency';
import { invokeRaw } from '../../../telegram/data';
import { type SendTarget, topicOf } from './sendRequests';

type UploadKind = AttachmentKind | 'voice_note' | 'video_note';
/**
 * Derived from the TDLib union, so the table below can name only actions that carry a progress
 * field.
 */
type UploadAction = Extract<Td.ChatAction, { progress: number }>['_'];

const UPLOAD_CHAT_ACTIONS: Readonly<Record<UploadKind, UploadAction>> = {
  photo: 'chatActionUploadingPhoto',
  video: 'chatActionUploadingVideo',
  animation: 'chatActionUploadingPhoto',
  audio: 'chatActionUploadingDocument',
  document: 'chatActionUploadingDocument',
  voice_note: 'chatActionUploadingVoiceNote',
  video_note: 'chatActionUploadingVideoNote',
};

const TYPING_ACTION_INTERVAL_MS = 4000;

/** Tells the other members of a chat what the user is doing. */
export class ChatActionSender {
  /**
   * Minus infinity makes the elapsed time infinite, so the first call passes the throttle whatever
   * the clock reads.
   */
  private typedAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly place: Pick<SendTarget, 'chatId' | 'messageThreadId'>,
    private readonly clock: Clock,
  ) {}

  sendTyping(): void {
    // A skipped call leaves the time alone, so steady typing still gets through: after a report at
    // 0, a call at 3999 is dropped and one at 4000 is sent.
    if (this.clock.now() - this.typedAt < TYPING_ACTION_INTERVAL_MS) return;
    this.typedAt = this.clock.now();
    this.send({ _: 'chatActionTyping' });
  }

  sendUploadAction(kind: UploadKind, progress = 0): void {
    this.send({ _: UPLOAD_CHAT_ACTIONS[kind], progress });
  }

  sendRecordingVoice(): void {
    this.send({ _: 'chatActionRecordingVoiceNote' });
  }

  /** Ends the current action, so that the next keystroke is reported at once. */
  cancelAction(): void {
    this.typedAt = Number.NEGATIVE_INFINITY;
    this.send(null);
  }

  private send(action: Td.ChatAction | null): void {
    const fields = { chat_id: this.place.chatId, topic_id: topicOf(this.place), action };
    invokeRaw('sendChatAction', fields).catch(() => {}); // optional, and it expires by itself
  }
}
