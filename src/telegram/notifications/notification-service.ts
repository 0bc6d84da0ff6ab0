import { join } from 'node:path';
import type { AccountContext } from '../../core/account';
import type { OpenChatTarget } from '../../core/bridge/contract/telegram';
import type { Broadcasts } from '../../core/ipc';
import { followTimeZone } from '../../core/process';
import { JsonSettingsFile } from '../../platform/settings-file';
import type { DesktopShell, ShellNotification } from '../../platform/shell';
import { type Db, prepared } from '../../services/sqlite';
import { type Clock, CoalescingTimer, wallClock } from '../../shared/concurrency';
import { errorName } from '../../shared/error-text';
import { logEvent } from '../../shared/log-record';
import { LruMap } from '../../shared/lru-map';
import {
  mergeNotificationPreferences,
  type NotificationPreferences,
  normalizeNotificationPreferences,
} from '../../shared/preferences';
import { parseRecord } from '../../shared/records';
import {
  effectiveNotificationSettings,
  forumTopicIdOfMessage,
  idText,
  isMuted,
  type Loose,
  type Td,
  typeName,
} from '../mirror';
import type { TelegramObject } from '../port';
import { describeMessageForNotification, isServiceMessage } from './describe-message';
import { NotificationWindows } from './notification-windows';
import { isInQuietHours } from './quiet-hours';

/** Messages that are remembered, so that one that arrives twice is shown once. */
const SEEN_MESSAGES = 500;
/** Notifications that stay on screen, or in the desktop's list, until the user closes them. */
const HELD_NOTIFICATIONS = 100;

const appName = 'Zulvo';
/** Telegram's sound id for "no sound". */
const noSound = '0';

const systemSettingsAddresses: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'x-apple.systempreferences:com.apple.preference.notifications',
  win32: 'ms-settings:notifications',
};

/** Older messages were missed: they come in bulk once the computer or the connection is awake again. */
const MISSED_AFTER_MS = 60_000;
/** From a missed message to the summary; the rest and what was read elsewhere come meanwhile. */
const SUMMARY_DELAY_MS = 2_000;
/** From the first message of a new chat to its notification; the chat's name and settings are stored meanwhile. */
const NEW_CHAT_DELAY_MS = 300;

const chatState = `SELECT title, raw_json -> '$.notification_settings' AS settings,
  raw_json -> '$.last_read_inbox_message_id' AS lastReadId FROM td_chats WHERE chat_id = ?`;
const topicState = `SELECT raw_json -> '$.notification_settings' AS settings,
  raw_json -> '$.last_read_inbox_message_id' AS lastReadId FROM td_forum_topics
  WHERE chat_id = ? AND message_thread_id = ?`;
const mainUnreadCount =
  "SELECT unread_unmuted_count AS unread FROM td_unread_counts WHERE list_kind = 'main' AND folder_id = -1";

/** What the mirror holds of a chat or of a topic. */
interface StoredState {
  title?: string | null;
  settings: string | null;
  lastReadId: string | null;
}

interface MessageChat {
  title: string;
  settings: Loose<Td.chatNotificationSettings> | null;
  isRead: boolean;
  isStored: boolean;
}

export interface DesktopNotificationOptions {
  shell: Pick<DesktopShell, 'app' | 'windows' | 'notifications' | 'attention' | 'opener'>;
  account: Pick<AccountContext, 'accountLifecycle' | 'accountStore'>;
  broadcasts: Pick<Broadcasts, 'onTdChanged'>;
  getDb: () => Db;
  profileFolder: string;
  clock?: Clock;
}

/**
 * Notifies the user of new messages as the preferences say, and updates the unread badge. Lives as long as
 * the process.
 */
export class DesktopNotificationService {
  readonly windows: NotificationWindows;
  private readonly file: JsonSettingsFile<NotificationPreferences>;
  private readonly seen = new LruMap<string, true>(SEEN_MESSAGES);
  // Kept with their unread messages, since nothing else may refer to a notification on screen: collected as garbage, it
  // would miss its click.
  private readonly liveNotifications = new Map<ShellNotification, Loose<Td.message>[]>();
  private readonly clock: Clock;
  private isConnected = true;
  /** How far this computer's clock is ahead of Telegram's, in ms; below 0 when it is behind. */
  private clockAheadMs = 0;
  private missed: Loose<Td.message>[] = [];
  private readonly summary: CoalescingTimer;

  constructor(private readonly options: DesktopNotificationOptions) {
    this.clock = options.clock ?? wallClock;
    this.summary = new CoalescingTimer(this.clock, SUMMARY_DELAY_MS, () => this.notifyOfMissed());
    this.windows = new NotificationWindows(options.shell);
    this.file = new JsonSettingsFile(
      join(options.profileFolder, 'desktop-notifications.json'),
      normalizeNotificationPreferences,
    );
    // A count that was read before newer ones were stored is corrected as soon as they are.
    options.broadcasts.onTdChanged(({ unreadCountsChanged }) => {
      if (unreadCountsChanged) this.updateBadgeFromDb();
    });
    options.account.accountLifecycle.subscribe(({ state }) => {
      if (state !== 'active' && state !== 'shutting-down') this.withdrawAll();
    });
  }

  /** Takes every update of the active account's Telegram, and always its connection and options; never fails. */
  handleTdlibUpdate(update: TelegramObject): void {
    const type = typeName(update);
    if (type === 'updateNewMessage') {
      try {
        this.handleNewMessage((update as Loose<Td.updateNewMessage>).message);
      } catch (error) {
        logFailure('[desktop-notifications] failed to handle new message', error);
      }
    } else if (type === 'updateConnectionState') {
      this.isConnected =
        typeName((update as Loose<Td.updateConnectionState>).state) === 'connectionStateReady';
      if (this.isConnected && this.missed.length > 0) this.summary.schedule();
    } else if (type === 'updateOption') {
      const { name, value } = update as Loose<Td.updateOption>;
      const seconds = Number((value as Loose<Td.optionValueInteger> | undefined)?.value);
      if (name === 'unix_time' && seconds) this.clockAheadMs = this.clock.now() - seconds * 1_000;
    } else if (type === 'updateChatReadInbox') {
      const { chat_id, last_read_inbox_message_id } = update as Loose<Td.updateChatReadInbox>;
      this.withdrawRead(chat_id, null, last_read_inbox_message_id);
    } else if (type === 'updateForumTopic') {
      const topic = update as Loose<Td.updateForumTopic>;
      this.withdrawRead(topic.chat_id, idText(topic.forum_topic_id), topic.last_read_inbox_message_id);
    } else if (type === 'updateUnreadChatCount') {
      const { chat_list, unread_unmuted_count: count } = update as Loose<Td.updateUnreadChatCount>;
      const isMainCount = typeName(chat_list) === 'chatListMain' && typeof count === 'number';
      if (isMainCount) this.setBadgeCount(this.getPreferences().badgeEnabled ? count : 0);
      else this.updateBadgeFromDb();
    }
  }

  getPreferences(): NotificationPreferences {
    return this.file.read();
  }

  setPreferences(patch?: Partial<NotificationPreferences> | null): NotificationPreferences {
    const preferences = this.file.update(mergeNotificationPreferences(this.getPreferences(), patch ?? {}));
    this.updateBadgeFromDb();
    return preferences;
  }

  /** False when the system has no notifications. */
  showTestNotification(): boolean {
    const { notifications } = this.options.shell;
    if (!notifications.isSupported()) return false;
    notifications.show({
      title: appName,
      body: 'Desktop notifications are enabled.',
      silent: this.playToneForNotification(this.getPreferences()),
    });
    return true;
  }

  /** False when the system has no such settings. */
  async openSystemSettings(): Promise<boolean> {
    const { app, opener } = this.options.shell;
    const address = systemSettingsAddresses[app.platform];
    if (address) await opener.openExternal(address);
    return address !== undefined;
  }

  private handleNewMessage(message: Loose<Td.message> | undefined): void {
    const chatId = idText(message?.chat_id);
    const messageId = idText(message?.id);
    if (!message || !chatId || !messageId) return;
    const key = `${chatId}:${messageId}`;
    if (this.seen.has(key)) return;
    this.seen.set(key, true); // before any other test: a message held back now must not be shown later

    if (message.is_outgoing || isServiceMessage(message)) return;

    const isOld =
      message.date !== undefined &&
      message.date * 1_000 < this.clock.now() - this.clockAheadMs - MISSED_AFTER_MS;
    if (this.isConnected && !isOld) {
      if (this.chatOf(message).isStored) this.notify([message]);
      else this.clock.after(NEW_CHAT_DELAY_MS, () => this.notifyIfSignedIn([message]));
    } else {
      this.missed.push(message);
      this.summary.schedule();
    }
  }

  private notifyOfMissed(): void {
    if (!this.isConnected) return; // more may come; the connection's return schedules this again
    const { missed } = this;
    this.missed = [];
    this.notifyIfSignedIn(missed);
  }

  private notifyIfSignedIn(messages: readonly Loose<Td.message>[]): void {
    try {
      this.options.account.accountStore.assertActive();
    } catch {
      return; // the account was signed out meanwhile
    }
    this.notify(messages);
  }

  /** Shows one notification for those of the messages that need one. */
  private notify(messages: readonly Loose<Td.message>[]): void {
    const { notifications } = this.options.shell;
    const preferences = this.getPreferences();
    followTimeZone(); // for the quiet hours
    if (
      !preferences.enabled ||
      !notifications.isSupported() ||
      isInQuietHours(preferences, new Date(this.clock.now()))
    ) {
      return;
    }
    const heard = messages
      .filter(({ chat_id }) => !this.windows.isChatActiveAndFocused(String(chat_id)))
      .map((message) => ({ message, chat: this.chatOf(message) }))
      .filter(({ chat }) => !chat.isRead && !isMuted(chat.settings));
    const last = heard.at(-1);
    if (!last) return;

    const chatCount = new Set(heard.map(({ message }) => message.chat_id)).size;
    const showsPreview = preferences.showPreview && last.chat.settings?.show_preview !== false;
    const isSilent = heard.every(({ chat }) => chat.settings?.sound_id === noSound);
    const notification = notifications.show({
      title: (chatCount === 1 && last.chat.title) || appName,
      body:
        heard.length > 1
          ? `${heard.length} new messages${chatCount > 1 ? ` in ${chatCount} chats` : ''}`
          : showsPreview
            ? describeMessageForNotification(last.message)
            : 'New message',
      silent: isSilent || this.playToneForNotification(preferences),
    });
    this.retainUntilDismissed(
      notification,
      heard.map(({ message }) => message),
    );
    this.requestAttention(preferences);
    this.updateBadgeFromDb();
  }

  /** The settings that apply to the message: those of its topic before those of its chat. */
  private chatOf(message: Loose<Td.message>): MessageChat {
    const { account, getDb } = this.options;
    const chatId = String(message.chat_id);
    const topicId = forumTopicIdOfMessage(message);
    try {
      return account.accountStore.read(getDb(), (db) => {
        const chat = prepared<StoredState>(db, chatState).get(chatId);
        const topic = topicId ? prepared<StoredState>(db, topicState).get(chatId, topicId) : undefined;
        const ofChat = parseRecord(chat?.settings) as MessageChat['settings'];
        const ofTopic = parseRecord(topic?.settings) as MessageChat['settings'];
        const { lastReadId } = (topicId ? topic : chat) ?? {};
        return {
          title: chat?.title?.trim() ?? '',
          settings: effectiveNotificationSettings(ofTopic, ofChat) ?? ofChat,
          isRead: Number(message.id) <= Number(lastReadId ?? 0),
          isStored: chat !== undefined,
        };
      });
    } catch {
      // better one notification too many than a missed message
      return { title: '', settings: null, isRead: false, isStored: true };
    }
  }

  /** Plays the chosen tone if it is one of the program's own; returns whether the system must be silent. */
  private playToneForNotification({ tone }: NotificationPreferences): boolean {
    if (tone === 'none') return true;
    return tone !== 'default' && this.windows.playTone(tone);
  }

  private retainUntilDismissed(notification: ShellNotification, messages: Loose<Td.message>[]): void {
    const last = messages.at(-1);
    const messageId = Number(last?.id);
    const target: OpenChatTarget = {
      chatId: Number(last?.chat_id),
      messageId: Number.isFinite(messageId) ? messageId : null,
    };
    const release = () => this.liveNotifications.delete(notification);
    const [oldest] = this.liveNotifications.keys();
    if (oldest && this.liveNotifications.size >= HELD_NOTIFICATIONS) {
      this.liveNotifications.delete(oldest);
      oldest.close(); // until then the browser and its page keep it, too
    }
    this.liveNotifications.set(notification, messages);
    notification.on('close', release);
    notification.on('failed', release);
    notification.on('click', () => {
      release();
      this.windows
        .openChat(target)
        .catch((error) => logFailure('[desktop-notifications] failed to route notification click', error));
    });
  }

  private requestAttention({ bounceDockIcon }: NotificationPreferences): void {
    const { app, attention, windows } = this.options.shell;
    if (app.platform === 'darwin' && bounceDockIcon) attention.bounceDock();
    if (app.platform !== 'win32') return;
    for (const window of windows.all()) if (!window.isFocused()) attention.flashFrame(window, true);
  }

  /** Closes the notifications whose messages have all been read, here or on another device. */
  private withdrawRead(chatId: unknown, topicId: string | null, lastReadId: unknown): void {
    const isRead = (message: Loose<Td.message>) =>
      message.chat_id === chatId &&
      forumTopicIdOfMessage(message) === topicId &&
      Number(message.id) <= Number(lastReadId);
    for (const [notification, messages] of this.liveNotifications) {
      const unread = messages.filter((message) => !isRead(message));
      this.liveNotifications.set(notification, unread);
      if (unread.length > 0) continue;
      this.liveNotifications.delete(notification);
      notification.close();
    }
  }

  /** The desktop would go on showing messages of an account that is locked or has left. */
  private withdrawAll(): void {
    for (const notification of this.liveNotifications.keys()) notification.close();
    this.liveNotifications.clear();
  }

  private updateBadgeFromDb(): void {
    if (!this.getPreferences().badgeEnabled) {
      this.setBadgeCount(0);
      return;
    }
    const { account, getDb } = this.options;
    let main: { unread: number } | undefined;
    try {
      main = account.accountStore.read(getDb(), (db) =>
        prepared<{ unread: number }>(db, mainUnreadCount).get(),
      );
    } catch {
      return; // without an active account the badge stays as it is
    }
    this.setBadgeCount(main?.unread ?? 0);
  }

  private setBadgeCount(value: number): void {
    const { app, attention, windows } = this.options.shell;
    const count = Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
    if (app.platform === 'darwin') attention.setBadge(count);
    if (app.platform !== 'win32') return;
    const description = count > 0 ? `${count} unread messages` : null;
    for (const window of windows.all()) attention.setTaskbarOverlay(window, description);
  }
}

function logFailure(event: string, error: unknown): void {
  logEvent('error', event, { error_name: errorName(error) });
}
