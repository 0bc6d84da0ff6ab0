import type * as Td from 'tdlib-types';
import { createStore } from 'zustand/vanilla';
import type { ForwardDestination } from '../../../shared/telegram-conversations';
import { logFailure, logFailureAs } from '../../foundation/observability';
import { selectedMessagesText, toggleMessagesInSelection } from '../../telegram/content';
import { findUser, invokeStopPoll, messageKey } from '../../telegram/data';
import { applyUpdate, type HistoryUpdate } from '../history';
import {
  type Deletion,
  deleteMessages,
  forwardMessages,
  planDeletion,
  readProperties,
} from './messageRequests';

/** The selection of a message list, and the dialogs that are open over it. */
export interface ActionsState {
  /** In the order in which they were chosen. */
  selected: Td.message[];
  /** The messages whose destinations are being chosen. */
  pendingForward: readonly Td.message[];
  /** The part of the selection that waits for the user's word to be deleted. */
  deletable: readonly Deletion[];
  stopPollTarget: Td.message | null;
  /** The confirmed deletion or stop is under way. */
  isConfirming: boolean;
  reportTarget: Td.message | null;
  profileUser: Td.user | null;
  notice: string | null;
}

/** The actions on messages that take more than one step. */
export class ActionsController {
  readonly state = createStore<ActionsState>(() => ({
    selected: [],
    pendingForward: [],
    deletable: [],
    stopPollTarget: null,
    isConfirming: false,
    reportTarget: null,
    profileUser: null,
    notice: null,
  }));
  readonly set = this.state.setState;

  private get selected(): Td.message[] {
    return this.state.getState().selected;
  }

  toggle(messages: readonly Td.message[]): void {
    this.set({ selected: toggleMessagesInSelection(this.selected, messages) });
  }

  cancelSelection(): void {
    this.set({ selected: [], deletable: [] });
  }

  /** Keeps the selected messages as they are in the chat: edited, sent or gone. */
  follow(update: HistoryUpdate): void {
    const selected = applyUpdate(this.selected, update, false);
    if (selected === this.selected) return;
    const keys = new Set(selected.map(messageKey));
    this.set(({ deletable }) => ({
      selected: [...selected],
      deletable: deletable.filter((deletion) => keys.has(messageKey(deletion))),
    }));
  }

  async copySelection(): Promise<void> {
    const { selected } = this;
    if (!(await this.mayShare(selected, 'can_be_saved'))) return;
    try {
      await navigator.clipboard.writeText(selectedMessagesText(selected));
      if (this.isSelection(selected)) this.cancelSelection();
    } catch (error) {
      logFailure('Failed to copy selected messages:', error);
    }
  }

  async askToForward(messages: readonly Td.message[] = this.selected): Promise<void> {
    if (await this.mayShare(messages, 'can_be_forwarded')) this.set({ pendingForward: messages });
  }

  async forward(messages: readonly Td.message[], destinations: ForwardDestination[]): Promise<void> {
    const total = destinations.length;
    const failed = await forwardMessages(messages, destinations);
    if (failed < total && this.isSelection(messages)) this.cancelSelection();
    if (failed === 0) return;
    const partly = `Forwarded to ${total - failed} of ${total} chats; ${failed} failed`;
    this.set({ notice: failed === total ? 'Failed to forward message' : partly });
  }

  async askToDeleteSelection(): Promise<void> {
    const { selected } = this;
    const deletable = await planDeletion(selected);
    if (!this.isSelection(selected)) return;
    if (deletable.length > 0) return this.set({ deletable });
    const one = selected.length === 1;
    this.set({ notice: one ? "This message can't be deleted" : "The selected messages can't be deleted" });
  }

  async confirmDeletion(): Promise<void> {
    this.set({ isConfirming: true });
    try {
      await deleteMessages(this.state.getState().deletable);
      this.cancelSelection();
    } catch (error) {
      logFailure('Failed to delete selected messages:', error);
      this.set({ notice: 'Failed to delete the selected messages' });
    }
    this.set({ isConfirming: false, deletable: [] });
  }

  async stopPoll({ chat_id, id }: Td.message): Promise<void> {
    this.set({ isConfirming: true });
    try {
      await invokeStopPoll(chat_id, id);
    } catch (error) {
      logFailure('Failed to stop poll:', error);
      this.set({ notice: "Couldn't stop the poll" });
    }
    this.set({ isConfirming: false, stopPollTarget: null });
  }

  openUser(userId: number): void {
    findUser(userId).then(
      (profileUser) => this.set({ profileUser }),
      logFailureAs('Failed to load user profile:'),
    );
  }

  private isSelection(messages: readonly Td.message[]): boolean {
    const keys = new Set(messages.map(messageKey));
    return (
      keys.size === this.selected.length && this.selected.every((message) => keys.has(messageKey(message)))
    );
  }

  /** Tells the user when the content is protected. */
  private async mayShare(messages: readonly Td.message[], right: 'can_be_saved' | 'can_be_forwarded') {
    const answers = await Promise.all(messages.map(readProperties));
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
