import type * as Td from 'tdlib-types';
import { systemClock } from '../../../../shared/concurrency';
import { errorMessage } from '../../../../shared/error-text';
import { logFailure } from '../../../foundation/observability';
import { guardSession } from '../../../foundation/stores';
import {
  blockedKindsMessage,
  describeSendError,
  plainFormattedText,
  type SendRights,
  splitAttachmentsBySendRights,
} from '../../../telegram/content';
import { fetchCachedMessage, messageForumTopicId, messageKey } from '../../../telegram/data';
import { awaitVoiceNote } from '../attachments';
import {
  type Draft,
  type DraftFile,
  isAwaited,
  isBlank,
  isChanged,
  type MessageEdit,
  type OutgoingMessage,
  type ReplyTarget,
  readyFiles,
  shownEdit,
} from '../drafts';
import type { CustomEmojiChoice } from '../editor';
import { isSameEmoji, pushRecentEmojis, type RecentEmoji, splitSentRecentEmoji } from '../picker';
import type { InputMessagePoll } from '../poll';
import type { RecordedVoiceNote } from '../voice';
import { ChatActionSender } from './chatActions';
import { animationContent, planSend, stickerContent } from './outgoing';
import {
  performSend,
  type SendTarget,
  sendBesideDraft,
  sendEdit,
  sendInlineResult,
  sendRequest,
  textContent,
} from './sendRequests';

/** The context of a send, captured at the start: the user may have left the chat before the response. */
export interface SendContext {
  target: Pick<SendTarget, 'chatId' | 'messageThreadId'>;
  /** A topic's draft is stored only on this device, so sending it keeps Telegram's draft of the chat. */
  isTopicDraft: boolean;
  attachedFiles: readonly DraftFile[];
  /** In UTF-16 units. */
  captionLimit: number;
  rights: SendRights;
  canSendPolls: boolean;
  /** Seconds until the next message may be sent. */
  slowModeCountdown: number;
  /** Tells the user why something was not sent, even after they have left the chat. */
  report(message: string): void;
  /** Called when Telegram has accepted a message. */
  onSent(): void;
}

const MAX_NOTED_EMOJI = 64;
const DOUBLE_PRESS_MS = 400;
const NO_TEXT = plainFormattedText('');

/** Sends everything that one composer can send. */
export class ComposerSender {
  readonly actions: ChatActionSender;
  /** The inserted emoji; they count as recently used only once they have been sent. */
  private notedEmoji: RecentEmoji[] = [];
  /** When the last edit was sent, and the unsent text that came back into the editor. */
  private lastEdit = { sentAt: 0, uncovered: NO_TEXT };
  /** The last queued send, which waits for its files and for the sends queued before it. */
  private waiting: Promise<unknown> | null = null;

  constructor(
    private readonly draft: Draft,
    private readonly currentContext: () => SendContext,
    private readonly place: Pick<SendTarget, 'chatId' | 'messageThreadId'>,
  ) {
    this.actions = new ChatActionSender(place, systemClock);
  }

  noteEmojiUsed(used: string | CustomEmojiChoice): void {
    const entry =
      typeof used === 'string' ? { emoji: used } : { emoji: used.emoji, customEmojiId: used.customEmojiId };
    const others = this.notedEmoji.filter((other) => !isSameEmoji(other, entry));
    this.notedEmoji = [...others, entry].slice(-MAX_NOTED_EMOJI);
  }

  /** Requests the results of sends that were interrupted by a page reload. */
  resume(): void {
    for (const message of this.draft.takeInterrupted()) void this.deliver(message, this.currentContext());
  }

  /** Sends the composer's content, or saves the edit. */
  async sendMessage(): Promise<void> {
    this.actions.cancelAction();
    const context = this.currentContext();
    const state = this.draft.state.getState();
    const edit = shownEdit(state);
    if (edit) return this.finishEdit(edit, context);
    // A double press on an edit must not send the text that was under it.
    const { sentAt, uncovered } = this.lastEdit;
    if (state.content === uncovered && Date.now() - sentAt < DOUBLE_PRESS_MS) return;
    await this.sendDraft(context);
  }

  async sendSticker(sticker: Td.sticker): Promise<void> {
    const context = this.contextForMedia('stickers');
    if (context) await this.sendAside(context, stickerContent(sticker), true);
  }

  async sendAnimation(animation: Td.animation): Promise<void> {
    const context = this.contextForMedia('GIFs');
    if (context) await this.sendAside(context, animationContent(animation), true);
  }

  async sendInlineResult(queryId: string, resultId: string): Promise<void> {
    const context = this.contextForMedia('GIFs');
    if (!context) return;
    const error = await this.sendDirectly(context, (target) =>
      this.draft.keepThrough(() => sendInlineResult(target, queryId, resultId)),
    );
    if (error) context.report(error);
  }

  async sendBotCommand(command: string): Promise<void> {
    const context = this.currentContext();
    await this.sendAside(context, textContent(plainFormattedText(command)), this.mustKeepDraft(context));
  }

  /** Resolves to the error message for the dialog, if the poll was not sent. */
  async sendPoll(poll: InputMessagePoll): Promise<string | null> {
    const context = this.currentContext();
    if (!context.canSendPolls) return "Sending polls isn't allowed in this chat.";
    return slowModeRefusal(context) || this.sendDirectly(context, (target) => sendBesideDraft(target, poll));
  }

  /** The note is sent to the chat where it was recorded, even if the user has left it meanwhile. */
  async sendVoiceNote(finishing: Promise<RecordedVoiceNote | null>): Promise<void> {
    const context = this.currentContext();
    const inSession = guardSession();
    this.actions.sendUploadAction('voice_note');
    const id = crypto.randomUUID();
    const { reply } = this.draft.state.getState();
    const { place, isWhole } = awaitVoiceNote(this.draft, finishing);
    this.draft.dispatch({ type: 'dispatched', message: { id, content: NO_TEXT, reply, files: [place] } });
    await this.takeTurn(isWhole);
    if (!inSession()) return;
    this.actions.cancelAction();

    const message = this.draft.state.getState().outgoing.find((other) => other.id === id);
    const files = readyFiles(message?.files ?? []);
    const [planned] = planSend(NO_TEXT, files, context.captionLimit);
    if (!planned) return this.draft.dispatch({ type: 'refused', id });
    const target = { ...context.target, replyToMessageId: reply?.messageId };
    const request = sendRequest(id, target, planned.contents, this.mustKeepDraft(context));
    const part = { id, content: NO_TEXT, reply, files, request };
    this.draft.dispatch({ type: 'divided', id, parts: [part] });
    await this.deliver(part, context);
  }

  /** The text and the files leave the composer at once; if Telegram refuses them, they return. */
  private async sendDraft(context: SendContext): Promise<void> {
    const id = crypto.randomUUID();
    const inSession = guardSession();
    const { reply } = this.draft.state.getState();
    this.draft.dispatch({ type: 'taken', id, files: context.attachedFiles });

    let { messageThreadId } = context.target;
    const isTopicOpen = !messageThreadId || context.isTopicDraft || !reply || reply.topicId !== undefined;
    if (this.waiting || !isTopicOpen || context.attachedFiles.some(isAwaited)) {
      const topic = isTopicOpen ? undefined : this.topicOf(reply);
      const [topicId] = await this.takeTurn(Promise.all([topic, filesOf(this.draft, id)]));
      messageThreadId = topicId ?? messageThreadId;
    }

    const message = this.draft.state.getState().outgoing.find((other) => other.id === id);
    if (!inSession() || !message) return;
    const { allowed, blocked } = splitAttachmentsBySendRights(readyFiles(message.files), context.rights);
    if (blocked.length > 0) context.report(blockedKindsMessage(blocked.map(({ fileType }) => fileType)));

    const target = { ...context.target, messageThreadId, replyToMessageId: reply?.messageId };
    // After waiting for files, the chat's saved draft may already be the next message.
    const preserveDraft = this.mustKeepDraft(context);
    const parts = planSend(message.content, allowed, context.captionLimit).map(
      ({ contents, text, ...part }) => {
        const partId = crypto.randomUUID();
        const request = sendRequest(partId, target, contents, preserveDraft);
        return { ...part, id: partId, content: text ?? NO_TEXT, reply, request };
      },
    );
    this.draft.dispatch({ type: 'divided', id, parts });
    for (const { fileType } of allowed) this.actions.sendUploadAction(fileType);
    await Promise.all(parts.map((part) => this.deliver(part, context)));
  }

  /** Resolves once everything for a message is ready, and the turn of those before it is over. */
  private async takeTurn<Value>(ready: Promise<Value>): Promise<Value> {
    const turn = Promise.all([ready, this.waiting]);
    this.waiting = turn;
    const [value] = await turn;
    if (this.waiting === turn) this.waiting = null;
    return value;
  }

  /** The edited text leaves the editor at once; if Telegram refuses it, it waits beside what is written since. */
  private async finishEdit(edit: MessageEdit, context: SendContext): Promise<void> {
    const { messageId, content } = edit;
    if (edit.savingOver || (isBlank(content) && !edit.caption)) return;
    this.lastEdit = { sentAt: Date.now(), uncovered: this.draft.state.getState().content };
    if (!isChanged(edit)) return this.draft.dispatch({ type: 'editCancelled', messageId });
    this.draft.dispatch({ type: 'editSent', messageId });
    try {
      await sendEdit(this.place.chatId, edit);
      this.noteSentEmoji(content);
      this.draft.dispatch({ type: 'editSaved', messageId, content });
    } catch (error) {
      logFailure('Failed to edit message:', error);
      await this.draft.awaitTypingOn();
      this.draft.dispatch({ type: 'editRefused', messageId });
      context.report(describeFailure(error));
    }
  }

  /** Sends something other than the written text, which stays in the composer. */
  private async sendAside(
    context: SendContext,
    content: Td.InputMessageContent$Input,
    preserveDraft: boolean,
  ): Promise<void> {
    this.actions.cancelAction();
    const id = crypto.randomUUID();
    const { reply } = this.draft.state.getState();
    const target = { ...context.target, replyToMessageId: reply?.messageId };
    const request = sendRequest(id, target, [content], preserveDraft);
    const message = { id, content: NO_TEXT, reply, files: [], request };
    this.draft.dispatch({ type: 'dispatched', message });
    await this.deliver(message, context);
  }

  /** Sends without the messaging service. Resolves to the error message if Telegram refuses. */
  private async sendDirectly(
    context: SendContext,
    send: (target: SendTarget) => Promise<void>,
  ): Promise<string | null> {
    this.actions.cancelAction();
    const { reply } = this.draft.state.getState();
    try {
      await send({ ...context.target, replyToMessageId: reply?.messageId });
    } catch (error) {
      return describeFailure(error);
    }
    const { reply: current, content } = this.draft.state.getState();
    if (current === reply && isBlank(content)) this.draft.dispatch({ type: 'replied', reply: null });
    context.onSent();
    return null;
  }

  private async deliver(
    { id, request, content, files }: OutgoingMessage,
    context: SendContext,
  ): Promise<void> {
    const inSession = guardSession();
    try {
      const { hasStaleDraft } = await performSend(request!);
      this.draft.dispatch({ type: 'confirmed', id });
      if (hasStaleDraft) {
        const what =
          request!.method === 'sendMessageAlbum' ? 'Messages sent, but their' : 'Message sent, but its';
        context.report(`${what} saved draft could not be cleared.`);
      }
    } catch (error) {
      await this.draft.awaitTypingOn();
      if (!inSession()) return;
      this.draft.dispatch({ type: 'refused', id });
      context.report((await describeMissingFiles(error, files)) ?? describeFailure(error));
      return;
    }
    this.noteSentEmoji(content);
    context.onSent();
  }

  /** Returns null, and shows a notice, if the chat does not accept media now. */
  private contextForMedia(kind: 'stickers' | 'GIFs'): SendContext | null {
    const context = this.currentContext();
    const refusal = context.rights.canSendOther
      ? slowModeRefusal(context)
      : `You can't send ${kind} in this chat.`;
    if (refusal) context.report(refusal);
    return refusal ? null : context;
  }

  private mustKeepDraft({ isTopicDraft }: SendContext): boolean {
    return isTopicDraft || !isBlank(this.draft.state.getState().content);
  }

  /** Drafts from another device lack the topic of the message that they reply to. */
  private async topicOf(reply: ReplyTarget | null): Promise<number | undefined> {
    if (!reply) return undefined;
    const key = messageKey({ chat_id: this.place.chatId, id: reply.messageId });
    // Null when the message was deleted.
    const message = await fetchCachedMessage(key, this.place.chatId, reply.messageId).catch(() => null);
    return messageForumTopicId(message);
  }

  private noteSentEmoji(text: Td.formattedText): void {
    const { sent, pending } = splitSentRecentEmoji(this.notedEmoji, text);
    pushRecentEmojis(sent);
    this.notedEmoji = pending;
  }
}

const describeFailure = (error: unknown) => describeSendError({ message: errorMessage(error) });

function slowModeRefusal({ slowModeCountdown }: SendContext): string {
  return slowModeCountdown > 0 ? describeSendError({ message: `SLOWMODE_WAIT_${slowModeCountdown}` }) : '';
}

/** Resolves once all files of the message are ready. */
function filesOf(draft: Draft, id: string): Promise<void> {
  return new Promise((resolve) => {
    const check = () => {
      const message = draft.state.getState().outgoing.find((other) => other.id === id);
      if (message?.files.some(isAwaited)) return;
      unsubscribe();
      resolve();
    };
    const unsubscribe = draft.state.subscribe(check);
    check();
  });
}

async function describeMissingFiles(error: unknown, files: readonly DraftFile[]): Promise<string | null> {
  if (errorMessage(error) !== 'LOCAL_FILE_NOT_ALLOWED') return null;
  const stored = readyFiles(files);
  const answers = await Promise.all(
    stored.map(({ path }) => window.zulvo.files.isFileAllowed(path).catch(() => false)),
  );
  const missing = stored.filter((_, index) => !answers[index]).map(({ fileName }) => `“${fileName}”`);
  return missing.length > 0 ? `Not sent: ${missing.join(', ')} can't be found any more.` : null;
}
