/*
 * Carries out presses on bot buttons and keeps what they show in a small store. A press reads the
 * current conversation through a callback and then acts at once, asks Telegram, or puts a question
 * into the store. The user's reply to a question arrives as a second call, which takes the prompt
 * out before it acts; only sharing leaves it open while it works. Failed requests end as a toast.
 * The store has room for one prompt and one toast, so a new one replaces the old.
 */
import type * as Td from 'tdlib-types';
import { createStore } from 'zustand';
import { errorMessage } from '../../../shared/error-text';
import { telegramFailure } from '../../../shared/telegram-failures';
import { whileUserStays } from '../../foundation/routes';
import { describeSendError, plainFormattedText } from '../../telegram/content';
import {
  invokeGetCallbackQueryAnswer,
  invokeGetCallbackQueryAnswerWithPassword,
  invokeGetLoginUrl,
  invokeGetLoginUrlInfo,
  invokeSendBotStartMessage,
  onTelegramUpdate,
  refusalSentences,
} from '../../telegram/data';
import { openLink } from '../../telegram/media';
import {
  appendToDraft,
  type ReplyKeyboard,
  type SendTarget,
  sendBesideDraft,
  textContent,
} from '../composer';
import { SHARED_CONTENT, type ShareKind } from './sharing';

/** What a button has opened, waiting for the user's response. */
export type BotPrompt =
  | { kind: 'alert'; text: string }
  | { kind: 'link'; url: string }
  | { kind: 'login'; messageId: number; buttonId: number; domain: string; requestWriteAccess: boolean }
  | { kind: 'password'; messageId: number; data: string }
  | { kind: 'share'; what: ShareKind; isSharing?: true };

interface BotButtonsState {
  /** The key of the callback button that is waiting for its response. */
  pendingButtonId: string | null;
  callbackToast: string | null;
  /**
   * Replaced as a whole and never changed in place, because `confirmShareRequest` recognizes its
   * own prompt by identity.
   */
  prompt: BotPrompt | null;
  /** The message whose reply keyboard was hidden; the next keyboard shows again. */
  hiddenKeyboardId: number | null;
}

/** The conversation's state at the time a button is pressed. */
interface BotContext {
  target: SendTarget;
  /** Where the keyboard's answers go: a bot in a group hears only commands and replies to its own messages. */
  keyboardTarget: SendTarget;
  draftKey: string;
  keyboard: ReplyKeyboard | null;
  onOpenUser(userId: number): void;
}

const GENERAL_FAILURE = 'Something went wrong. Try again.';
const UNREACHED_BOT = "Couldn't reach the bot. Try again.";
/**
 * Updates of the pressed message that count as the bot's reaction to a callback button.
 */
const BOT_ACTS = ['updateMessageContent', 'updateMessageEdited', 'updateDeleteMessages'] as const;

const KEYBOARD_NOTICES: Partial<Record<Td.KeyboardButtonType['_'], string>> = {
  keyboardButtonTypeRequestPoll: "Poll creation isn't available yet.",
  keyboardButtonTypeRequestUsers: "Sharing a contact/chat isn't supported yet.",
  keyboardButtonTypeRequestChat: "Sharing a contact/chat isn't supported yet.",
};

/**
 * Handles all bot buttons of one chat or topic. Responses that arrive after the user has left it are ignored.
 */
export class BotButtons {
  readonly state = createStore<BotButtonsState>(() => ({
    pendingButtonId: null,
    callbackToast: null,
    prompt: null,
    hiddenKeyboardId: null,
  }));

  /**
   * Identifies the newest callback press, so that an older one that finishes later does not clear
   * the newer one's waiting mark.
   */
  private lastPress: object | null = null;

  /**
   * A function, because the conversation can change during the life of this object. Methods that
   * wait for something read what they need beforehand if it must belong to the moment of the
   * press.
   */
  constructor(private readonly context: () => BotContext) {}

  /**
   * Only plain callback buttons use `key`, since they alone show a waiting state. The others act
   * directly or open a prompt.
   */
  async pressInline(messageId: number, { type }: Td.inlineKeyboardButton, key: string): Promise<void> {
    const { onOpenUser } = this.context();
    switch (type._) {
      case 'inlineKeyboardButtonTypeUrl':
        return this.ask({ kind: 'link', url: type.url });
      case 'inlineKeyboardButtonTypeCopyText':
        // The browser can refuse access to the clipboard; the success notice is therefore given
        // only after the write has finished.
        return this.attempt(GENERAL_FAILURE, async () => {
          await navigator.clipboard.writeText(type.text);
          this.tell('Copied to clipboard');
        });
      case 'inlineKeyboardButtonTypeUser':
        return onOpenUser(type.user_id);
      case 'inlineKeyboardButtonTypeSwitchInline':
        return this.switchInline(type);
      case 'inlineKeyboardButtonTypeLoginUrl':
        return this.beginLogin(messageId, type.id);
      case 'inlineKeyboardButtonTypeCallbackWithPassword':
        return this.ask({ kind: 'password', messageId, data: type.data });
      case 'inlineKeyboardButtonTypeCallback':
        return this.press(key, messageId, type.data);
      default:
        return this.tell('This button type is not supported yet.');
    }
  }

  async pressKey({ type, text }: Td.keyboardButton): Promise<void> {
    switch (type._) {
      case 'keyboardButtonTypeText':
        // Hidden before the request is sent, so a one-time keyboard disappears at the press and
        // does not wait for the message to go out.
        this.hideIfOneTime(this.context().keyboard);
        return this.sendText(text, this.context().keyboardTarget);
      case 'keyboardButtonTypeRequestPhoneNumber':
        return this.ask({ kind: 'share', what: 'phone' });
      case 'keyboardButtonTypeRequestLocation':
        return this.ask({ kind: 'share', what: 'location' });
      default:
        return this.tell(KEYBOARD_NOTICES[type._] ?? 'This keyboard button type is not supported yet.');
    }
  }

  sendText(text: string, target = this.context().target): Promise<void> {
    return this.send(sendBesideDraft(target, textContent(plainFormattedText(text))));
  }

  start(botUserId: number): Promise<void> {
    return this.send(invokeSendBotStartMessage(botUserId, this.context().target.chatId, ''));
  }

  hideKeyboard(): void {
    // Without a keyboard this stores null, which hides nothing.
    this.state.setState({ hiddenKeyboardId: this.context().keyboard?.messageId ?? null });
  }

  clearToast(): void {
    this.state.setState({ callbackToast: null });
  }

  cancelPrompt(): void {
    this.state.setState({ prompt: null });
  }

  confirmExternalUrl(): void {
    const link = this.takePrompt('link');
    if (link) openLink(link.url);
  }

  /**
   * The address is requested only after the confirmation, because the request carries the user's
   * decision about write access.
   */
  async confirmLoginUrl(allowWriteAccess: boolean): Promise<void> {
    const login = this.takePrompt('login');
    if (!login) return;
    const { chatId } = this.context().target;
    await this.attempt("Couldn't sign in. Try again.", async () =>
      openLink((await invokeGetLoginUrl(chatId, login.messageId, login.buttonId, allowWriteAccess)).url),
    );
  }

  async submitCallbackPassword(password: string): Promise<void> {
    // The dialog closes before the request is sent. After a wrong password the user sees a toast
    // and has to press the bot's button again.
    const asked = this.takePrompt('password');
    if (!asked) return;
    const { chatId } = this.context().target;
    await this.attempt('Incorrect password or request failed.', () =>
      this.showAnswer(
        invokeGetCallbackQueryAnswerWithPassword(chatId, asked.messageId, password, asked.data),
      ),
    );
  }

  async confirmShareRequest(): Promise<void> {
    const { prompt } = this.state.getState();
    // A second click finds `isSharing` set and does nothing, so the content is sent once.
    if (prompt?.kind !== 'share' || prompt.isSharing) return;
    // The question stays open while the position is determined, so that it can still be cancelled.
    const sharing: BotPrompt = { ...prompt, isSharing: true };
    this.ask(sharing);
    // Compares by identity: cancelling, or any other prompt that takes its place, ends the share,
    // even if the new prompt is also a share.
    const isWanted = () => this.state.getState().prompt === sharing;
    // Read before waiting for the position: it must go to the chat that asked, even if the user has left it.
    const { keyboardTarget: target, keyboard } = this.context();
    await this.attempt("Couldn't share. Try again.", async () => {
      const content = await SHARED_CONTENT[prompt.what]();
      // Nothing has been sent up to here, so a cancellation while the content was being fetched
      // leaves no trace in the chat.
      if (!isWanted()) return;
      await sendBesideDraft(target, content);
      // Uses the keyboard read at the start, not the current one, and is reached only if sending
      // succeeded.
      this.hideIfOneTime(keyboard);
    });
    // Also runs after a failure, because `attempt` catches it. The check keeps a prompt that was
    // opened in the meantime from being closed.
    if (isWanted()) this.cancelPrompt();
  }

  private switchInline({ target_chat, query }: Td.inlineKeyboardButtonTypeSwitchInline): void {
    if (target_chat._ !== 'targetChatCurrent') this.tell("Switching to another chat isn't supported yet.");
    else
      this.tell(
        appendToDraft(this.context().draftKey, query) ? 'Added to your message box' : GENERAL_FAILURE,
      );
  }

  private beginLogin(messageId: number, buttonId: number): Promise<void> {
    // Taken before the request, so that it refers to the place where the button was pressed.
    const stays = whileUserStays();
    return this.attempt(GENERAL_FAILURE, async () => {
      const info = await invokeGetLoginUrlInfo(this.context().target.chatId, messageId, buttonId);
      if (!stays()) return;
      // No login has to be confirmed in this case, so the address goes through the same question
      // as an ordinary link.
      if (info._ === 'loginUrlInfoOpen') return this.ask({ kind: 'link', url: info.url });
      this.ask({
        kind: 'login',
        messageId,
        buttonId,
        domain: info.domain,
        requestWriteAccess: info.request_write_access,
      });
    });
  }

  /** Many bots act without confirming the press, so a change of their message is an answer, too. */
  private async press(key: string, messageId: number, data: string): Promise<void> {
    const { chatId } = this.context().target;
    // A new object for each press. The key would not do, because pressing the same button twice
    // gives the same key.
    const press = {};
    this.lastPress = press;
    this.state.setState({ pendingButtonId: key });
    let isAnswered = false;
    const finish = () => {
      isAnswered = true;
      // If B is pressed while A is waiting, A's end finds B in `lastPress` and leaves B's mark in
      // place.
      if (this.lastPress === press) this.state.setState({ pendingButtonId: null });
    };
    // Listening starts before the request is sent, so that a bot that changes its message quickly
    // is not missed.
    const stopListening = onTelegramUpdate(BOT_ACTS, { chatId, messageId }, finish);
    try {
      await this.showAnswer(invokeGetCallbackQueryAnswer(chatId, messageId, data));
    } catch (error) {
      const isSilent = telegramFailure(error) === 'bot_silent';
      // A press that was already answered by a change of the message reports no failure. Otherwise
      // the late timeout would contradict what the user has seen.
      if (!isAnswered) this.tell(isSilent ? refusalSentences.bot_silent : UNREACHED_BOT);
    }
    stopListening();
    // Covers a press that ended without any update. A repeated call changes nothing further, as
    // the mark is already gone or belongs to a newer press.
    finish();
  }

  private async showAnswer(answer: Promise<Td.callbackQueryAnswer>): Promise<void> {
    // Must be created before the wait below, to tell afterwards whether the user has left.
    const stays = whileUserStays();
    const { text, show_alert, url } = await answer;
    const isHere = stays();
    // An address takes precedence over an alert: if the answer has both, the link question opens
    // and the text becomes a toast.
    if (url && isHere) this.ask({ kind: 'link', url });
    else if (text && show_alert && isHere) return this.ask({ kind: 'alert', text });
    // After the user has left, no dialog opens. An alert's text is passed on as a toast, and an
    // address without text is shown as plain text instead of being offered for opening.
    const notice = text || (isHere ? '' : url);
    if (notice) this.tell(notice);
  }

  private hideIfOneTime(keyboard: ReplyKeyboard | null): void {
    if (keyboard?.markup.one_time) this.state.setState({ hiddenKeyboardId: keyboard.messageId });
  }

  /** Closes the prompt when it is answered, so that a second click has no effect. */
  private takePrompt<Kind extends BotPrompt['kind']>(kind: Kind) {
    const { prompt } = this.state.getState();
    // A confirmation that no longer fits the open prompt, such as a second click, gets null, and
    // its caller stops.
    if (prompt?.kind !== kind) return null;
    this.cancelPrompt();
    return prompt as Extract<BotPrompt, { kind: Kind }>;
  }

  private ask(prompt: BotPrompt): void {
    this.state.setState({ prompt });
  }

  private tell(callbackToast: string): void {
    this.state.setState({ callbackToast });
  }

  /**
   * The returned promise resolves even after a failure, so callers can go on with their cleanup.
   * The cause is dropped in favour of the given sentence.
   */
  private attempt(failure: string, work: () => Promise<void>): Promise<void> {
    return work().catch(() => this.tell(failure));
  }

  /**
   * Unlike `attempt`, this words the toast from the error itself, since Telegram gives different
   * reasons for refusing a message.
   */
  private async send(request: Promise<unknown>): Promise<void> {
    await request.catch((error) => this.tell(describeSendError({ message: errorMessage(error) })));
  }
}
