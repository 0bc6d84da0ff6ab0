/*
 * Decides whether a request can be answered at once or has to wait for Telegram. Some methods are
 * always local, some only after the same question was asked before, and the others always wait.
 * The memory belongs to one instance, so each client has to ask for itself.
 */
import type { TelegramObject } from '../../src/telegram/port';

/** What the library answers by itself: what it has stored, and what it does first and tells Telegram afterwards. */
const answeredByLibrary = new Set([
  'addChatToList',
  'addMessageReaction',
  'addRecentlyFoundChat',
  'cancelDownloadFile',
  'clearRecentlyFoundChats',
  'close',
  'closeChat',
  'createBasicGroupChat',
  'createPrivateChat',
  'createSupergroupChat',
  'deleteFile',
  'deleteMessages',
  'destroy',
  'downloadFile',
  'forwardMessages',
  'getAuthorizationState',
  'getBasicGroup',
  'getChat',
  'getChatFolder',
  'getChatFolderChatCount',
  'getChatListsToAddChat',
  'getChats',
  'getCurrentState',
  'getFile',
  'getForumTopicLink',
  'getMe',
  'getMessageLink',
  'getMessageLocally',
  'getMessageProperties',
  'getNetworkStatistics',
  'getOption',
  'getRemoteFile',
  'getStorageStatisticsFast',
  'getSupergroup',
  'getUser',
  'openChat',
  'openMessageContent',
  'removeMessageReaction',
  'removeRecentlyFoundChat',
  'resendMessages',
  'searchChats',
  'searchRecentlyFoundChats',
  'sendMessage',
  'sendMessageAlbum',
  'setChatDraftMessage',
  'setChatNotificationSettings',
  'setOption',
  'setPinnedChats',
  'setTdlibParameters',
  'toggleChatIsMarkedAsUnread',
  'toggleChatIsPinned',
  'viewMessages',
]);

/** What the library asks Telegram only once, and then knows. */
const remembered = new Set([
  'getBasicGroupFullInfo',
  'getChatAdministrators',
  'getChatPinnedMessage',
  'getContacts',
  'getCustomEmojiStickers',
  'getDefaultMessageAutoDeleteTime',
  'getEmojiCategories',
  'getFavoriteStickers',
  'getForumTopic',
  'getInstalledStickerSets',
  'getMessage',
  'getMessageAvailableReactions',
  'getMessages',
  'getRecentStickers',
  'getRepliedMessage',
  'getSavedAnimations',
  'getScopeNotificationSettings',
  'getStickerSet',
  'getSupergroupFullInfo',
  'getUserFullInfo',
  'getUserPrivacySettingRules',
  'searchEmojis',
  'searchPublicChat',
]);

/** What one client of the library can answer without waiting for Telegram. */
export class OwnKnowledge {
  private readonly asked = new Set<string>();

  /**
   * Not a pure check: the first call for a remembered method records the question, so a second
   * call for the same request gives another answer. Call it once per request. A first getMessage
   * for message 5 gives false, the next one true, and one for message 6 false again.
   */
  covers(request: TelegramObject): boolean {
    // Requests that ask for local data only are covered whatever their method, and leave no trace
    // in the memory.
    if (answeredByLibrary.has(request._) || request.only_local || request.return_local) return true;
    if (!remembered.has(request._)) return false;
    // The whole request is the key, including the order of its fields, so equal fields in another
    // order count as a new question.
    const question = JSON.stringify(request);
    if (this.asked.has(question)) return true;
    this.asked.add(question);
    return false;
  }
}
