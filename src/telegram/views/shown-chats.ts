import { WatchRegistry } from '../../core/ipc';
import type { ShellContents, ShellWindows } from '../../platform/shell';
import { type Clock, KeyedLanes, SerialLane } from '../../shared/concurrency';
import type { MessageInterest } from '../../shared/telegram-conversations';
import type { TelegramObject } from '../port';
import type { SendRequest } from '../requests';
import { type ChatView, ContentProtection } from './content-protection';

/** What Telegram is told of a chat on screen: only that it is open, its new messages too, or all of them again. */
type Extent = 'none' | 'delta' | 'full';

/** The messages of one chat that are seen in the same place. */
interface MessageGroup {
  source: MessageInterest['source'];
  messageIds: Set<number>;
}

export interface ShownChatsOptions {
  /** Sends a request in the account's name. */
  send: SendRequest;
  windows: Pick<ShellWindows, 'all'>;
  clock: Clock;
}

/**
 * What all windows show in one session of the account, and what Telegram has been told of it. Interests change while
 * requests are under way: every step looks again at what is shown now.
 */
export class ShownChats {
  private readonly views = new WatchRegistry<ChatView>((view) => this.onViewGone(view));
  private readonly interests = new WatchRegistry<MessageInterest>(({ chatId }) => this.forgetHidden(chatId));
  private readonly protection: ContentProtection;
  /** The visible windows, each with what stops listening for its end. */
  private readonly visibleWindows = new Map<ShellContents, () => void>();

  /** The chats that are open for Telegram. */
  private readonly opened = new Set<number>();
  /** The messages on screen that Telegram has been told of, by chat and group. */
  private readonly sent = new Map<number, Map<string, Set<number>>>();
  /** The chats whose messages Telegram must be told of again as soon as the user is online. */
  private readonly outdated = new Set<number>();
  /** What Telegram was told last; null before the first time. */
  private isOnline: boolean | null = null;

  private readonly chatLanes = new KeyedLanes<number>();
  /** Work that has not begun yet, and that later changes of the messages can therefore share. */
  private readonly waitingDeltas = new Map<number, Promise<void>>();
  private readonly onlineLane = new SerialLane();
  private hasEnded = false;

  constructor(private readonly options: ShownChatsOptions) {
    this.protection = new ContentProtection({ ...options, views: () => this.allViews() });
  }

  /** Forgets everything without telling Telegram; work under way stops at its next step. */
  end(): void {
    this.hasEnded = true;
    this.protection.end();
    this.views.clear();
    this.interests.clear();
    for (const stopListening of this.visibleWindows.values()) stopListening();
  }

  // ------------------------------------------------------------------------------------------------- chats

  /** Resolves when Telegram has opened the chat. */
  async watch(
    contents: ShellContents,
    subscriptionId: string,
    chatId: number,
    protect: boolean,
  ): Promise<void> {
    this.views.watch(contents, subscriptionId, { contents, chatId, protect });
    this.protection.follow(contents);
    if (protect) void this.protection.check(chatId);
    await this.reconcile(chatId, 'none');
  }

  unwatch(contents: ShellContents, subscriptionId: string): void {
    this.views.unwatch(contents, subscriptionId);
  }

  private onViewGone({ contents, chatId }: ChatView): void {
    if (this.hasEnded) return;
    if (contents.isDestroyed()) this.protection.forget(contents);
    else this.protection.follow(contents);
    this.reconcile(chatId, 'none').catch(() => {}); // no caller waits for it, and the next change tries again
  }

  // ---------------------------------------------------------------------------------------------- messages

  /** Resolves when Telegram has been told of the messages, or at once while their chat is not shown. */
  watchMessages(contents: ShellContents, interest: MessageInterest): Promise<void> {
    this.interests.watch(contents, interest.subscriptionId, interest);
    const { chatId } = interest;
    const waiting = this.waitingDeltas.get(chatId);
    if (waiting) return waiting;
    const delta = this.reconcile(chatId, 'delta', () => this.waitingDeltas.delete(chatId));
    this.waitingDeltas.set(chatId, delta);
    return delta;
  }

  unwatchMessages(contents: ShellContents, subscriptionId: string): void {
    this.interests.unwatch(contents, subscriptionId);
  }

  // -------------------------------------------------------------------------------------------- visibility

  /**
   * The user is online while any window is visible. Resolves when Telegram has been told of that and of what
   * is on screen.
   */
  setVisible(contents: ShellContents, isVisible: boolean): Promise<void> {
    this.visibleWindows.get(contents)?.();
    this.visibleWindows.delete(contents);
    if (isVisible) {
      const hide = () => this.setVisible(contents, false).catch(() => {}); // the next change tries again
      this.visibleWindows.set(contents, contents.on('destroyed', hide));
    }
    const isAnyVisible = this.visibleWindows.size > 0;
    return this.onlineLane.run(() => this.followVisibility(isAnyVisible));
  }

  private async followVisibility(isAnyVisible: boolean): Promise<void> {
    if (this.hasEnded) return;
    const hasChanged = this.isOnline !== isAnyVisible;
    if (hasChanged) {
      await this.options.send('setOption', {
        name: 'online',
        value: { _: 'optionValueBoolean', value: isAnyVisible },
      });
      if (this.hasEnded) return;
      this.isOnline = isAnyVisible;
    }
    const shown = new Set([...this.allViews()].map(({ chatId }) => chatId));
    if (!isAnyVisible) {
      if (hasChanged) for (const chatId of shown) this.requireAll(chatId);
      return;
    }
    const due = [...shown].filter(
      (chatId) => hasChanged || this.outdated.has(chatId) || !this.opened.has(chatId),
    );
    await Promise.all(due.map((chatId) => this.reconcile(chatId, 'full')));
  }

  /** Messages that came into view while the user was away must count as read when they are back. */
  private requireAll(chatId: number): void {
    this.outdated.add(chatId);
    this.sent.delete(chatId);
  }

  // --------------------------------------------------------------------------------------------- protection

  onUpdate(update: TelegramObject): void {
    if (update._ !== 'updateChatHasProtectedContent') return;
    this.protection.learn(update.chat_id as number, update.has_protected_content);
  }

  // ------------------------------------------------------------------------------------------ reconciliation

  /** Tells Telegram what is now shown of one chat, after earlier work on the same chat has ended. */
  private reconcile(chatId: number, extent: Extent, onBegin = () => {}): Promise<void> {
    return this.chatLanes.run(chatId, async () => {
      onBegin();
      if (this.hasEnded) return;
      const isOverdue = this.isOnline === true && this.outdated.has(chatId) && this.groupsOf(chatId).size > 0;
      if (!this.isShown(chatId)) return this.close(chatId);
      const isNew = !this.opened.has(chatId);
      if (isNew) await this.open(chatId);
      if (!this.isShown(chatId)) return;
      const isFull = extent === 'full' || isNew || isOverdue;
      if (isFull) this.sent.delete(chatId);
      if (isFull || extent === 'delta') await this.sendViews(chatId);
      if (isOverdue && !this.hasEnded) this.outdated.delete(chatId);
    });
  }

  private async open(chatId: number): Promise<void> {
    await this.options.send('openChat', { chat_id: chatId });
    if (this.hasEnded) return;
    this.opened.add(chatId);
    if (this.isOnline === false) this.outdated.add(chatId);
    if (!this.isShown(chatId)) return;
    await this.options.send('toggleChatIsMarkedAsUnread', { chat_id: chatId, is_marked_as_unread: false });
  }

  private async close(chatId: number): Promise<void> {
    if (this.opened.has(chatId)) {
      await this.options.send('closeChat', { chat_id: chatId });
      if (this.hasEnded) return;
      this.opened.delete(chatId);
      this.sent.delete(chatId);
    }
    this.outdated.delete(chatId);
  }

  private async sendViews(chatId: number): Promise<void> {
    this.forgetHidden(chatId);
    for (const key of this.groupsOf(chatId).keys()) {
      if (!this.isShown(chatId)) return;
      const group = this.groupsOf(chatId).get(key);
      if (!group) continue;
      const known = this.sentOf(chatId, key);
      const message_ids = [...group.messageIds].filter((messageId) => !known.has(messageId));
      if (message_ids.length === 0) continue;
      try {
        await this.options.send('viewMessages', {
          chat_id: chatId,
          message_ids,
          source: group.source,
          force_read: true,
        });
      } catch (error) {
        if (this.isShown(chatId)) this.outdated.add(chatId);
        throw error;
      }
      if (this.hasEnded) return;
      const stillShown = this.groupsOf(chatId).get(key)?.messageIds;
      const sent = this.sentOf(chatId, key);
      for (const messageId of message_ids) if (stillShown?.has(messageId)) sent.add(messageId);
    }
  }

  /** A message that leaves the screen and comes back counts as seen again. */
  private forgetHidden(chatId: number): void {
    const sent = this.sent.get(chatId);
    if (!sent) return;
    const groups = this.groupsOf(chatId);
    for (const [key, messageIds] of sent) {
      const shown = groups.get(key)?.messageIds;
      for (const messageId of messageIds) if (!shown?.has(messageId)) messageIds.delete(messageId);
      if (!shown) sent.delete(key);
    }
    if (sent.size === 0) this.sent.delete(chatId);
  }

  // ------------------------------------------------------------------------------------------- what is shown

  private *allViews(): IterableIterator<ChatView> {
    for (const [, view] of this.views.entries()) yield view;
  }

  private isShown(chatId: number): boolean {
    if (this.hasEnded) return false;
    for (const view of this.allViews()) if (view.chatId === chatId) return true;
    return false;
  }

  private groupsOf(chatId: number): Map<string, MessageGroup> {
    const groups = new Map<string, MessageGroup>();
    for (const [, interest] of this.interests.entries()) {
      if (interest.chatId !== chatId) continue;
      const key = chatViewSourceKey(interest);
      const group = groups.get(key) ?? { source: interest.source, messageIds: new Set() };
      for (const messageId of interest.messageIds) group.messageIds.add(messageId);
      groups.set(key, group);
    }
    return groups;
  }

  private sentOf(chatId: number, key: string): Set<number> {
    const groups = this.sent.get(chatId) ?? new Map<string, Set<number>>();
    this.sent.set(chatId, groups);
    const messageIds = groups.get(key) ?? new Set<number>();
    groups.set(key, messageIds);
    return messageIds;
  }
}

/** Names where messages are seen; Telegram is told of each place by itself. */
function chatViewSourceKey({
  source,
  forumTopicId,
}: Pick<MessageInterest, 'source' | 'forumTopicId'>): string {
  return `${source?._ ?? 'default'}:${forumTopicId ?? 'none'}`;
}
