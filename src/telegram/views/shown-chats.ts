import { WatchRegistry } from '../../core/ipc';
import type { ShellContents, ShellWindows } from '../../platform/shell';
import { type Clock, KeyedLanes, SerialLane } from '../../shared/concurrency';
import type { MessageInterest } from '../../shared/telegram-conversations';
import type { TelegramObject } from '../port';
import type { SendRequest } from '../requests';
import { type ChatView, ContentProtection } from './content-protection';

/** What Telegram is told of a chat on screen: only that it is open, its new messages too, or all of them again. */
type Extent = 'none' | 'delta' | 'full';

interface SeenMessages extends MessageInterest {
  contents: ShellContents;
}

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
  private readonly interests = new WatchRegistry<SeenMessages>(({ chatId }) => this.forgetHidden(chatId));
  private readonly protection: ContentProtection;
  /** Whether the user is at a window, as its page has reported, with what stops listening for the window's end. */
  private readonly presence = new Map<ShellContents, { isHere: boolean; stopListening: () => void }>();

  /** The chats that are open for Telegram. */
  private readonly opened = new Set<number>();
  /** Those among them whose mark as unread has been taken away. */
  private readonly entered = new Set<number>();
  /** The messages on screen that Telegram has been told of, by chat and group. */
  private readonly sent = new Map<number, Map<string, Set<number>>>();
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
    for (const { stopListening } of this.presence.values()) stopListening();
  }

  // ------------------------------------------------------------------------------------------------- chats

  /** Resolves when Telegram has opened the chat. */
  async watch(subscriptionId: string, view: ChatView): Promise<void> {
    const { contents, chatId, protect } = view;
    this.views.watch(contents, subscriptionId, view);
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
    this.interests.watch(contents, interest.subscriptionId, { ...interest, contents });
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

  // ---------------------------------------------------------------------------------------------- presence

  /**
   * The user is online while they are at any window, and sees only what that one shows. Resolves when Telegram has been
   * told of both.
   */
  setPresence(contents: ShellContents, isHere: boolean): Promise<void> {
    const stopListening =
      this.presence.get(contents)?.stopListening ??
      contents.on('destroyed', () => {
        this.setPresence(contents, false).catch(() => {}); // the next change tries again
        this.presence.delete(contents);
      });
    this.presence.set(contents, { isHere, stopListening });
    for (const chatId of this.sent.keys()) this.forgetHidden(chatId);
    const isOnline = [...this.presence.values()].some((window) => window.isHere);
    return this.onlineLane.run(() => this.followPresence(isOnline));
  }

  private async followPresence(isOnline: boolean): Promise<void> {
    if (this.hasEnded) return;
    const hasChanged = this.isOnline !== isOnline;
    try {
      if (hasChanged) await this.tellOnline(isOnline);
    } finally {
      // What came while the user was away counts as read now that they see it.
      const shown = new Set([...this.allViews()].map(({ chatId }) => chatId));
      const extent = hasChanged ? 'full' : 'delta';
      if (isOnline) await Promise.all([...shown].map((chatId) => this.reconcile(chatId, extent)));
    }
  }

  private async tellOnline(isOnline: boolean): Promise<void> {
    await this.options.send('setOption', {
      name: 'online',
      value: { _: 'optionValueBoolean', value: isOnline },
    });
    this.isOnline = isOnline;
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
      if (!this.isShown(chatId)) return this.close(chatId);
      const isNew = !this.opened.has(chatId);
      if (isNew) await this.options.send('openChat', { chat_id: chatId });
      if (this.hasEnded) return;
      this.opened.add(chatId);
      await this.enter(chatId);
      if (!this.isShown(chatId)) return;
      if (extent === 'full') this.sent.delete(chatId);
      if (isNew || extent !== 'none') await this.sendViews(chatId);
    });
  }

  /** Takes away the mark as unread, unless only a part of the chat is shown. */
  private async enter(chatId: number): Promise<void> {
    const isEntered = [...this.allViews()].some((view) => view.chatId === chatId && !view.isPart);
    if (!isEntered || this.entered.has(chatId)) return;
    await this.options.send('toggleChatIsMarkedAsUnread', { chat_id: chatId, is_marked_as_unread: false });
    this.entered.add(chatId);
  }

  private async close(chatId: number): Promise<void> {
    if (!this.opened.has(chatId)) return;
    await this.options.send('closeChat', { chat_id: chatId });
    if (this.hasEnded) return;
    this.opened.delete(chatId);
    this.entered.delete(chatId);
    this.sent.delete(chatId);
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
      await this.options.send('viewMessages', {
        chat_id: chatId,
        message_ids,
        source: group.source,
        force_read: true,
      });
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

  /** The messages of a chat that the user sees: those in windows where they are. */
  private groupsOf(chatId: number): Map<string, MessageGroup> {
    const groups = new Map<string, MessageGroup>();
    for (const [, interest] of this.interests.entries()) {
      if (interest.chatId !== chatId || this.presence.get(interest.contents)?.isHere === false) continue;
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
