import type * as Td from 'tdlib-types';
import { systemClock } from '../../../../shared/concurrency';
import { errorMessage } from '../../../../shared/error-text';
import { logFailure } from '../../../foundation/observability';
import { guardSession } from '../../../foundation/stores';
import { type ComposerAttachment, describeSendError, plainFormattedText } from '../../../telegram/content';
import { addComposerAttachments, hasComposerAttachments, removeComposerAttachments } from '../attachments';
import { type Draft, isBlank } from '../drafts';
import type { CustomEmojiChoice } from '../editor';
import { isSameEmoji, pushRecentEmojis, type RecentEmoji, splitSentRecentEmoji } from '../picker';
import type { InputMessagePoll } from '../poll';
import type { RecordedVoiceNote } from '../voice';
import { ChatActionSender } from './chatActions';
import {
  animationContent,
  composeFormattedText,
  planSend,
  stickerContent,
  voiceNoteContent,
} from './outgoing';
import {
  type SendTarget,
  sendBesideDraft,
  sendContents,
  sendEdit,
  sendInlineResult,
  textContent,
} from './sendRequests';

/** The composer as it is at the moment of a send. */
export interface SendContext {
  target: SendTarget;
  /** A topic's draft stays on this device; a send from it leaves the chat's saved draft alone. */
  isTopicDraft: boolean;
  attachedFiles: readonly ComposerAttachment[];
  /** In UTF-16 units. */
  captionLimit: number;
  /** The right to send stickers and GIFs. */
  canSendOther: boolean;
  canSendPolls: boolean;
  editingMessage: Td.message | null;
  showSendError(message: string): void;
  /** Telegram has taken a message for that target. */
  onSent(target: SendTarget): void;
  onEdited(message: Td.message): void;
}

const MAX_NOTED_EMOJI = 64;

const describeFailure = (error: unknown) => describeSendError({ message: errorMessage(error) });

/** Performs every send of one composer. */
export class ComposerSender {
  readonly actions: ChatActionSender;
  /** Inserted emoji; they count as recently used only once they were sent. */
  private notedEmoji: RecentEmoji[] = [];
  private isEditRunning = false;

  constructor(
    private readonly draftKey: string,
    private readonly draft: Draft,
    private readonly context: () => SendContext,
    chatId: number,
  ) {
    this.actions = new ChatActionSender(chatId, systemClock);
  }

  noteEmojiUsed(used: string | CustomEmojiChoice): void {
    const entry =
      typeof used === 'string' ? { emoji: used } : { emoji: used.emoji, customEmojiId: used.customEmojiId };
    const others = this.notedEmoji.filter((other) => !isSameEmoji(other, entry));
    this.notedEmoji = [...others, entry].slice(-MAX_NOTED_EMOJI);
  }

  /** Sends what is in the composer, or finishes the edit. */
  async sendMessage(): Promise<void> {
    this.actions.cancelAction();
    const { editingMessage } = this.context();
    await (editingMessage ? this.finishEdit(editingMessage) : this.sendDraft());
  }

  async sendSticker(sticker: Td.sticker): Promise<void> {
    if (this.ensureMediaRight('stickers')) await this.sendAside(stickerContent(sticker));
  }

  async sendAnimation(animation: Td.animation): Promise<void> {
    if (this.ensureMediaRight('GIFs')) await this.sendAside(animationContent(animation));
  }

  async sendInlineResult(queryId: string, resultId: string): Promise<void> {
    if (!this.ensureMediaRight('GIFs')) return;
    this.actions.cancelAction();
    const { target } = this.context();
    await this.attempt(target, () =>
      this.draft.keepThrough(() => sendInlineResult(target, queryId, resultId)),
    );
  }

  async sendBotCommand(command: string): Promise<void> {
    this.actions.cancelAction();
    await this.deliver(
      this.context().target,
      [textContent(plainFormattedText(command))],
      this.mustKeepDraft(),
    );
  }

  /** Resolves to why the poll was not sent, for the dialog to show. */
  async sendPoll(poll: InputMessagePoll): Promise<string | null> {
    const { target, canSendPolls } = this.context();
    if (!canSendPolls) return "Sending polls isn't allowed in this chat.";
    this.actions.cancelAction();
    try {
      await sendBesideDraft(target, poll);
    } catch (error) {
      return describeFailure(error);
    }
    this.context().onSent(target);
    return null;
  }

  /** The note goes where it was recorded, wherever the user is by the time it is ready. */
  async sendVoiceNote(finishing: Promise<RecordedVoiceNote | null>): Promise<void> {
    const { target } = this.context();
    const inSession = guardSession();
    this.actions.sendUploadAction('voice_note');
    const note = await finishing;
    if (!inSession()) return;
    if (note) await this.deliver(target, [voiceNoteContent(note)], this.mustKeepDraft());
    this.actions.cancelAction();
  }

  private async sendDraft(): Promise<void> {
    const { target, attachedFiles, captionLimit, isTopicDraft } = this.context();
    const { unsent } = this.draft.state.getState();
    const plan = planSend(composeFormattedText(unsent), attachedFiles, captionLimit);
    const inSession = guardSession();
    this.draft.dispatch({ type: 'taken' });
    removeComposerAttachments(this.draftKey, attachedFiles);

    const outcomes = await Promise.all(
      plan.map(async ({ contents, files, text }) => {
        for (const { fileType } of files) this.actions.sendUploadAction(fileType);
        const isSent = await this.deliver(target, contents, isTopicDraft);
        if (isSent) this.noteSentEmoji(text);
        return isSent;
      }),
    );

    // Only what was refused comes back, and never over something that the user has begun since.
    const refused = plan.filter((_, index) => !outcomes[index]);
    if (!inSession() || this.hasUnsentText() || hasComposerAttachments(this.draftKey)) return;
    if (refused.some(({ text }) => text)) this.draft.dispatch({ type: 'returned', text: unsent });
    addComposerAttachments(
      this.draftKey,
      refused.flatMap(({ files }) => files),
    );
  }

  /** The edited text stays in the editor until Telegram has taken it. */
  private async finishEdit(message: Td.message): Promise<void> {
    const text = this.draft.state.getState().edit?.content;
    if (!text || isBlank(text.text) || this.isEditRunning) return;
    this.isEditRunning = true;
    try {
      await sendEdit(message, text);
      this.noteSentEmoji(text);
      // What was typed while the answer was on its way is not saved yet, so the edit goes on.
      if (this.draft.state.getState().edit?.content === text) this.context().onEdited(message);
    } catch (error) {
      logFailure('Failed to edit message:', error);
      this.context().showSendError(describeFailure(error));
    } finally {
      this.isEditRunning = false;
    }
  }

  /** Sends something from the picker; the text in the composer stays, saved as the draft. */
  private async sendAside(content: Td.InputMessageContent$Input): Promise<void> {
    this.actions.cancelAction();
    await this.deliver(this.context().target, [content], true);
  }

  private deliver(target: SendTarget, contents: Td.InputMessageContent$Input[], preserveDraft: boolean) {
    return this.attempt(target, async () => {
      const { hasStaleDraft } = await sendContents(target, contents, preserveDraft);
      if (!hasStaleDraft) return;
      this.context().showSendError(
        contents.length > 1
          ? 'Messages sent, but their saved draft could not be cleared.'
          : 'Message sent, but its saved draft could not be cleared.',
      );
    });
  }

  /** Resolves to whether Telegram has taken the message; a refusal is shown. */
  private async attempt(target: SendTarget, send: () => Promise<void>): Promise<boolean> {
    try {
      await send();
    } catch (error) {
      this.context().showSendError(describeFailure(error));
      return false;
    }
    this.context().onSent(target);
    return true;
  }

  private ensureMediaRight(kind: 'stickers' | 'GIFs'): boolean {
    const { canSendOther, showSendError } = this.context();
    if (!canSendOther) showSendError(`You can't send ${kind} in this chat.`);
    return canSendOther;
  }

  private hasUnsentText(): boolean {
    return !isBlank(this.draft.state.getState().unsent.content.text);
  }

  private mustKeepDraft(): boolean {
    return this.context().isTopicDraft || this.hasUnsentText();
  }

  private noteSentEmoji(text: Td.formattedText | null): void {
    const { sent, pending } = splitSentRecentEmoji(this.notedEmoji, text);
    pushRecentEmojis(sent);
    this.notedEmoji = pending;
  }
}
