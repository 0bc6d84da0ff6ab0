/*
 * Checks what pages report about the chats and messages they show, and hands it to one ShownChats,
 * which also receives Telegram's updates. Reports of visibility and new watches need an active
 * account; ending a watch does not, so a page can still clean up after the account is gone. The
 * sender goes along with each call to tell the windows' pages apart. A reset ends the ShownChats
 * and puts a fresh one with the same session in its place.
 */
import type { AccountStoreGuard } from '../../core/account';
import type { ChannelRegistry } from '../../core/ipc';
import type { ShellWindows } from '../../platform/shell';
import { codedError } from '../../shared/coded-error';
import { type Clock, systemClock } from '../../shared/concurrency';
import { isRecord } from '../../shared/records';
import type { MessageInterest } from '../../shared/telegram-conversations';
import { PageService, requestsOfAccount } from '../page-service';
import type { TelegramObject } from '../port';
import type { SendRequest } from '../requests';
import { ShownChats, type ShownChatsOptions } from './shown-chats';

/**
 * A longer list is refused as a whole, not cut.
 */
const MAX_MESSAGE_IDS = 1_000;
/**
 * Has a name of its own because readMessageInterest demands a forumTopicId with it.
 */
const topicHistory = 'messageSourceForumTopicHistory';
/** Where messages can be seen other than in a chat's own history. */
const sources: readonly unknown[] = [
  topicHistory,
  'messageSourceMessageThreadHistory',
  'messageSourceOther',
] satisfies NonNullable<MessageInterest['source']>['_'][];

export interface ChatViewTrackerOptions {
  send: SendRequest;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  windows: Pick<ShellWindows, 'all'>;
  clock?: Clock;
}

/**
 * Tells Telegram which chats and messages are on screen in any window, and whether the user can see them:
 * read marks and the online status follow from it.
 */
export class ChatViewTracker extends PageService {
  private readonly session: ShownChatsOptions;
  /**
   * Replaced by reset(), so the handlers read this field at each call and do not keep the object.
   */
  private shown: ShownChats;

  constructor(private readonly options: ChatViewTrackerOptions) {
    super();
    const { account, clock = systemClock, send, windows } = options;
    this.session = { send: requestsOfAccount(send, account), windows, clock };
    this.shown = new ShownChats(this.session);
  }

  /** Takes an update of Telegram; to be called while the account is active. */
  update(update: TelegramObject): void {
    this.shown.onUpdate(update);
  }

  reset(): void {
    // The old one must end before its last reference is overwritten.
    this.shown.end();
    this.shown = new ShownChats(this.session);
  }

  protected handleChannels(registry: ChannelRegistry) {
    const { account } = this.options;
    return [
      registry.registerIpcHandler('view:visibility', ({ sender }, isHere) => {
        account.assertActive();
        // Anything but true counts as not being here.
        return this.shown.setPresence(sender, isHere === true);
      }),
      registry.registerIpcHandler('view:watchChat', ({ sender }, request) => {
        account.assertActive();
        // Chat ids may be negative, as those of groups are, so unlike message ids they need not be
        // above zero.
        if (typeof request?.subscriptionId !== 'string' || !Number.isSafeInteger(request.chatId)) {
          throw codedError('INVALID_CHAT_INTEREST');
        }
        const { subscriptionId, chatId, protect, isPart } = request;
        const view = { contents: sender, chatId, protect: protect === true, isPart: isPart === true };
        return this.shown.watch(subscriptionId, view);
      }),
      registry.registerIpcHandler('view:unwatchChat', ({ sender }, subscriptionId) =>
        this.shown.unwatch(sender, subscriptionId),
      ),
      registry.registerIpcHandler('view:watchMessages', ({ sender }, request) => {
        account.assertActive();
        return this.shown.watchMessages(sender, readMessageInterest(request));
      }),
      registry.registerIpcHandler('view:unwatchMessages', ({ sender }, subscriptionId) => {
        if (typeof subscriptionId !== 'string') throw codedError('INVALID_MESSAGE_INTEREST');
        this.shown.unwatchMessages(sender, subscriptionId);
      }),
    ];
  }
}

/** The interest as the page has sent it, checked and without repeated messages. */
function readMessageInterest(request: unknown): MessageInterest {
  // A request that is no object yields undefined fields and so fails with the same coded error as
  // other wrong input.
  const { subscriptionId, chatId, messageIds, source, forumTopicId } = isRecord(request) ? request : {};
  // Null stands for both no source and an unknown one; the check below tells them apart by looking
  // at source itself, and refuses undefined.
  const place = isRecord(source) && sources.includes(source._) ? (source as MessageInterest['source']) : null;
  const isValid =
    typeof subscriptionId === 'string' &&
    subscriptionId !== '' &&
    Number.isSafeInteger(chatId) &&
    Array.isArray(messageIds) &&
    messageIds.length >= 1 &&
    messageIds.length <= MAX_MESSAGE_IDS &&
    messageIds.every(isPositiveId) &&
    (source === null || place !== null) &&
    (place?._ !== topicHistory || forumTopicId !== undefined) &&
    (forumTopicId === undefined || isPositiveId(forumTopicId));
  if (!isValid) throw codedError('INVALID_MESSAGE_INTEREST');
  // Builds a new object from the checked fields: [5, 5, 7] becomes [5, 7], the source keeps just
  // its type, and forumTopicId is absent rather than undefined when not given. The limit above
  // counted the ids with their repeats.
  return {
    subscriptionId,
    chatId: chatId as number,
    messageIds: [...new Set(messageIds as number[])],
    source: place && { _: place._ },
    ...(forumTopicId !== undefined && { forumTopicId: forumTopicId as number }),
  };
}

/**
 * Also turns away numeric strings, fractions and zero.
 */
const isPositiveId = (id: unknown) => Number.isSafeInteger(id) && (id as number) > 0;
