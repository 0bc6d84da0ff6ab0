/*
 * Holds the selected messages, the open dialog and the last notice in one store, and runs the
 * actions that change them. Actions that need consent first read the messages' rights, then open a
 * dialog; confirming it runs the request and closes it again. Since the user can move on during
 * each wait, methods note the situation before the first `await` and compare it afterwards.
 * Success is mostly announced, while failure is logged or left as a notice.
 */
import type * as Td from 'tdlib-types';
import { createStore } from 'zustand/vanilla';
import { Epoch } from '../../../shared/concurrency';
import type { ForwardDestination } from '../../../shared/telegram-conversations';
import { chatProjectionClient } from '../../foundation/clients';
import { formatCount } from '../../foundation/format';
import { announce } from '../../foundation/kit';
import { logFailure, logFailureAs } from '../../foundation/observability';
import { whileUserStays } from '../../foundation/routes';
import { selectedMessagesText, toggleMessagesInSelection } from '../../telegram/content';
import {
  findUser,
  invokePinChatMessage,
  invokeStopPoll,
  invokeUnpinChatMessage,
  messageKey,
} from '../../telegram/data';
import { mainFileIdOfMessage } from '../../telegram/media';
import { applyUpdate, type HistoryUpdate } from '../history';
import {
  type Deletion,
  deleteMessages,
  forwardMessages,
  planDeletion,
  readProperties,
} from './messageRequests';

type Messages = readonly Td.message[];

export type ActionDialog =
  | { type: 'forward'; messages: Messages }
  /** `deletions` covers only the messages that can be deleted. */
  | { type: 'delete'; messages: Messages; deletions: readonly Deletion[] }
  | { type: 'stopPoll'; message: Td.message }
  | { type: 'report'; message: Td.message }
  | { type: 'profile'; user: Td.user };

export interface ActionsState {
  /** In the order of selection. */
  selected: Td.message[];
  /**
   * One field for every kind of dialog, so opening one replaces another.
   */
  dialog: ActionDialog | null;
  /** The action confirmed in the dialog is running. */
  isConfirming: boolean;
  /**
   * Stays until dismissed or replaced by the next notice; opening or closing a dialog doesn't
   * clear it.
   */
  notice: string | null;
}

/** The selection of a message list, and the actions on messages that need several steps or can fail. */
export class ActionsController {
  readonly state = createStore<ActionsState>(() => ({
    selected: [],
    dialog: null,
    isConfirming: false,
    notice: null,
  }));
  private readonly set = this.state.setState;
  /** Raised whenever a dialog opens or closes. */
  private readonly dialogs = new Epoch();

  /** `onSelectionDeleted` is called once the dialog has closed, unless the user has gone on to something else. */
  constructor(private readonly onSelectionDeleted = () => {}) {}

  /**
   * Reads the current store each time, so a value read before an `await` can differ from one read
   * after it.
   */
  private get selected(): Td.message[] {
    return this.state.getState().selected;
  }

  /** Called when another chat is shown. */
  reset(): void {
    this.cancelSelection();
    this.closeDialog();
  }

  toggle(messages: Messages): void {
    // Stores a new selection before the length is checked below, so the check sees the result of
    // the toggle.
    this.set({ selected: toggleMessagesInSelection(this.selected, messages) });
    // The number of selected messages is announced, but goes with the last one.
    if (this.selected.length === 0) announce('No messages selected');
  }

  cancelSelection(): void {
    this.set({ selected: [] });
  }

  closeDialog(): void {
    // Goes through `show`, so that an action still running for this dialog learns that it has
    // closed.
    this.show(null);
  }

  dismissNotice(): void {
    this.set({ notice: null });
  }

  /** Updates the selected messages, and those in a dialog, when they are edited, sent or deleted. */
  follow(update: HistoryUpdate): void {
    const { selected, dialog } = this.state.getState();
    // Relies on `applyUpdate` returning the same array when an update changes nothing; the
    // identity checks here and below then spare the subscribers a needless change.
    const next = applyUpdate(selected, update, false);
    if (next !== selected) this.set({ selected: [...next] });
    // Other dialogs keep the messages they were opened with.
    if (dialog?.type !== 'delete') return;
    const messages = applyUpdate(dialog.messages, update, false);
    if (messages === dialog.messages) return;
    const keys = new Set(messages.map(messageKey));
    // Deletions are matched by chat and id, so with three planned and one message gone, two remain
    // to be confirmed.
    const deletions = dialog.deletions.filter((deletion) => keys.has(messageKey(deletion)));
    // Sets the dialog directly instead of through `show`: it is still the same dialog, and a
    // running confirmation must keep its flag and its claim to close it. With nothing left to
    // delete, the question itself goes.
    if (deletions.length > 0) this.set({ dialog: { ...dialog, messages, deletions } });
    else this.closeDialog();
  }

  async copySelection(): Promise<void> {
    // Keeps the array that was selected at the start, so the rights and the text are about the
    // same messages even if the selection changes during the wait.
    const { selected } = this;
    if (!(await this.mayShare(selected, 'can_be_saved'))) return;
    try {
      await navigator.clipboard.writeText(selectedMessagesText(selected));
      // A selection changed while copying is the user's next one and is left alone.
      if (this.isSelection(selected)) this.cancelSelection();
    } catch (error) {
      logFailure('Failed to copy selected messages:', error);
    }
  }

  async askToForward(messages: Messages = this.selected): Promise<void> {
    // Must come before the first `await`, since it marks where the user was when asking.
    const stays = whileUserStays();
    const mayForward = await this.mayShare(messages, 'can_be_forwarded');
    if (mayForward && stays()) this.show({ type: 'forward', messages });
  }

  async forward(messages: Messages, destinations: ForwardDestination[]): Promise<void> {
    const total = destinations.length;
    const { failed, arrivedCount, rest } = await forwardMessages(messages, destinations);
    // What is still missing stays selected, to be forwarded without what has arrived.
    if (arrivedCount > 0 && this.isSelection(messages)) this.set({ selected: rest });
    if (failed.length === 0) return announce(`Forwarded to ${formatCount(total, 'chat')}`);
    // If every destination failed, the text counts messages, such as 100 of 250. Otherwise it
    // counts chats: with three destinations and one failure, "Forwarded to 2 of 3 chats; 1
    // failed", followed by the title if it can be read.
    const partly =
      failed.length === total
        ? `Forwarded only ${arrivedCount} of ${messages.length} messages`
        : `Forwarded to ${total - failed.length} of ${total} chats; ${failed.length} failed${await titlesOf(failed)}`;
    this.set({ notice: arrivedCount === 0 ? 'Failed to forward message' : partly });
  }

  /** Deletes one message at once, several after confirmation. For pending ones this cancels the sending. */
  async delete(messages: Messages): Promise<void> {
    // Every message must be pending to skip the question: three pending ones are cancelled at
    // once, but two pending and one sent lead to the dialog.
    const isSending = messages.every((one) => one.sending_state?._ === 'messageSendingStatePending');
    if (messages.length > 1 && !isSending) return this.askToDelete(messages);
    const deletions = await planDeletion(messages);
    if (deletions.length === 0) return this.set({ notice: "This message can't be deleted" });
    await this.attempt(
      deleteAndAnnounce(deletions),
      'Failed to delete message:',
      "Couldn't delete the message",
    );
  }

  async askToDelete(messages: Messages = this.selected): Promise<void> {
    const stays = whileUserStays();
    // Remembers whether this is about the selection, because messages can also be passed in from
    // elsewhere; those don't depend on the selection staying the same.
    const wasSelected = this.isSelection(messages);
    const deletions = await planDeletion(messages);
    if (!stays() || (wasSelected && !this.isSelection(messages))) return;
    if (deletions.length > 0) return this.show({ type: 'delete', messages, deletions });
    const one = messages.length === 1;
    this.set({ notice: one ? "This message can't be deleted" : "The selected messages can't be deleted" });
  }

  /**
   * Does nothing unless a delete dialog is open. The planned deletions come from the dialog, which
   * `follow` keeps current, rather than from the selection.
   */
  async confirmDeletion(): Promise<void> {
    const { dialog } = this.state.getState();
    if (dialog?.type !== 'delete') return;
    const stays = whileUserStays();
    // Has to be read before the request, which clears the selection when it succeeds.
    const wasSelected = this.isSelection(dialog.messages);
    const asked = new Set(dialog.messages.map(messageKey));
    await this.confirm(
      deleteAndAnnounce(dialog.deletions).then(() => {
        // Clears the selection only if it holds nothing beyond what was asked about. A message
        // selected meanwhile keeps it, as does a failed request, since this step then doesn't run.
        if (this.selected.every((message) => asked.has(messageKey(message)))) this.cancelSelection();
      }),
      'Failed to delete selected messages:',
      'Failed to delete the selected messages',
    );
    // A refused deletion leaves messages selected, so the callback is not reached.
    if (wasSelected && this.selected.length === 0 && stays()) this.onSelectionDeleted();
  }

  askToStopPoll(message: Td.message): void {
    this.show({ type: 'stopPoll', message });
  }

  stopPoll({ chat_id, id }: Td.message): Promise<void> {
    return this.confirm(invokeStopPoll(chat_id, id), 'Failed to stop poll:', "Couldn't stop the poll");
  }

  report(message: Td.message): void {
    this.show({ type: 'report', message });
  }

  openUser(userId: number): void {
    const stays = whileUserStays();
    // An unknown user opens nothing and gives no notice; a failed lookup is just logged.
    findUser(userId).then((user) => {
      if (user && stays()) this.show({ type: 'profile', user });
    }, logFailureAs('Failed to load user profile:'));
  }

  /**
   * Chooses by the state in the given message, and builds the texts from the verb: "pin" gives
   * "Message pinned", "unpin" gives "Message unpinned".
   */
  togglePin({ is_pinned, chat_id, id }: Td.message): Promise<void> {
    const verb = is_pinned ? 'unpin' : 'pin';
    const invoke = is_pinned ? invokeUnpinChatMessage : invokePinChatMessage;
    return this.attempt(
      invoke(chat_id, id).then(() => announce(`Message ${verb}ned`)),
      `Failed to ${verb} message:`,
      `Couldn't ${verb} the message`,
    );
  }

  /**
   * Returns quietly when the message has no main file.
   */
  async copyMedia(message: Td.message): Promise<void> {
    const fileId = mainFileIdOfMessage(message);
    if (!fileId) return;
    await this.attempt(
      window.zulvo.chats.media.copyImage(fileId),
      'Failed to copy media:',
      "Couldn't copy the picture",
    );
  }

  async saveMedia(message: Td.message): Promise<void> {
    const fileId = mainFileIdOfMessage(message);
    if (!fileId) return;
    await this.attempt(
      window.zulvo.chats.media.saveAs(fileId),
      'Failed to save file:',
      "Couldn't save the file",
    );
  }

  /**
   * Takes a request that is already running and turns its rejection into a log line and a notice.
   * The returned promise therefore resolves either way, and callers can't tell success from
   * failure by it.
   */
  private async attempt(request: Promise<unknown>, logLine: string, notice: string): Promise<void> {
    try {
      await request;
    } catch (error) {
      logFailure(logLine, error);
      this.set({ notice });
    }
  }

  /**
   * The one way to open or close a dialog. Raising the epoch cuts off an action still running for
   * the previous dialog, and clearing the flag keeps the next one from appearing busy.
   */
  private show(dialog: ActionDialog | null): void {
    this.dialogs.raise();
    this.set({ dialog, isConfirming: false });
  }

  /** Runs the action of the open dialog, and closes it unless another has taken its place. */
  private async confirm(request: Promise<unknown>, logLine: string, notice: string): Promise<void> {
    // Taken before waiting, so that any later `show` makes `isOpen` false and the dialog then on
    // screen is not closed by this action.
    const isOpen = this.dialogs.begin();
    this.set({ isConfirming: true });
    await this.attempt(request, logLine, notice);
    if (isOpen()) this.closeDialog();
  }

  /**
   * Compares as sets of keys, ignoring order and object identity: B, A matches A, B, and an edited
   * message still matches its older copy.
   */
  private isSelection(messages: Messages): boolean {
    const keys = new Set(messages.map(messageKey));
    return (
      keys.size === this.selected.length && this.selected.every((message) => keys.has(messageKey(message)))
    );
  }

  /** Whether the messages may be shared; if not, tells the user that the content is protected. */
  private async mayShare(messages: Messages, right: 'can_be_saved' | 'can_be_forwarded') {
    const answers = await Promise.all(messages.map(readProperties));
    // Only an explicit `false` forbids sharing; properties that couldn't be read let the action go
    // ahead. One protected message among several refuses them all.
    if (answers.every((properties) => properties?.[right] !== false)) return true;
    this.set({
      notice:
        messages.length === 1
          ? 'Sharing is disabled for this message'
          : 'Sharing is disabled for some of the selected messages',
    });
    return false;
  }
}

/**
 * Announces after the request has succeeded; a rejection passes through to the caller, which shows
 * the notice.
 */
async function deleteAndAnnounce(deletions: readonly Deletion[]): Promise<void> {
  await deleteMessages(deletions);
  announce(`${formatCount(deletions.length, 'message')} deleted`);
}

/** The chats' titles after a colon; empty if they can't be read. */
async function titlesOf(destinations: readonly ForwardDestination[]): Promise<string> {
  const chatIds = destinations.map(({ chatId }) => String(chatId));
  const summaries = await chatProjectionClient.getChatSummaries({ chatIds }).catch(() => null);
  // A chat without a title adds nothing, so the names listed can be fewer than the failures
  // counted before them.
  const titles = summaries?.items.flatMap(({ title }) => title || []) ?? [];
  return titles.length > 0 ? `: ${titles.join(', ')}` : '';
}
