/*
 * Answers requests about the main list, the archive and the folders: which chats they hold, their
 * pins, and moving chats between them. A request's list is first turned into a key, which the
 * account's lists then use for order and pins. Changes are checked before anything is stored, and
 * afterwards each chat whose position may have changed is announced through chatMoved.
 */
import { folderIdOf, type ListKey, listObject } from '../account/chat-lists';
import { invalid, notFound } from '../refusal';
import { type Handlers, ok } from './handlers';

/** The most chats that Telegram returns at a time, regardless of the requested limit. */
const MAX_PAGE_SIZE = 100;
/** Without Telegram Premium. */
const pinLimits = { main: 5, archive: 100, folder: 100 };

const pinLimit = (key: ListKey) => (key === 'main' || key === 'archive' ? pinLimits[key] : pinLimits.folder);

export const chatListRequests = {
  loadChats({ chat_list, limit = 0 }, device) {
    const key = device.account.lists.keyOf(chat_list);
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // Nothing left to load is reported as a refusal, which tells the client that it has reached
    // the end of the list.
    if (device.briefing.load(key, Math.min(limit, MAX_PAGE_SIZE)) === 0) throw notFound();
    return ok;
  },

  getChats({ chat_list, limit = 0 }, device) {
    const { lists } = device.account;
    const key = lists.keyOf(chat_list);
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    const chats = lists.of(key);
    // The total counts the whole list, not just the ids returned.
    return { _: 'chats', total_count: chats.length, chat_ids: chats.slice(0, limit).map(({ id }) => id) };
  },

  setPinnedChats({ chat_list, chat_ids = [] }, device) {
    const { account } = device;
    const key = account.lists.keyOf(chat_list);
    const before = account.lists.pinned(key);
    // All chats are checked before the pins are replaced, so a refusal leaves the old ones in
    // place. An order of 0 means that the chat is not in this list.
    const now = chat_ids.map((id) => {
      const chat = device.chat(id);
      if (account.lists.orderOf(chat, key) === 0n) throw invalid("Chat can't be pinned");
      return chat.id;
    });
    if (now.length > pinLimit(key)) throw invalid('The maximum number of pinned chats exceeded');
    account.lists.setPinned(key, now);
    // Chats that lost their pin move as well as the new ones. With 1 and 2 pinned before and 2 and
    // 3 now, the chats 1, 2 and 3 are announced, each once.
    for (const id of new Set([...before, ...now])) account.chatMoved(account.chats.get(id));
    return ok;
  },

  toggleChatIsPinned({ chat_list, chat_id, is_pinned = false }, device) {
    const { account } = device;
    const key = account.lists.keyOf(chat_list);
    const chat = device.chat(chat_id);
    if (account.lists.orderOf(chat, key) === 0n) throw invalid("The chat can't be pinned");
    // Leaving out the chat itself keeps it from being listed twice or counted against the limit.
    // With five pins in the main list, pinning one of them again finds four others and moves it to
    // the top, while a sixth chat is refused.
    const others = account.lists.pinned(key).filter((id) => id !== chat.id);
    if (is_pinned && others.length >= pinLimit(key))
      throw invalid('The maximum number of pinned chats exceeded');
    account.lists.setPinned(key, is_pinned ? [chat.id, ...others] : others);
    for (const id of [chat.id, ...others]) account.chatMoved(account.chats.get(id));
    return ok;
  },

  getChatListsToAddChat({ chat_id }, device) {
    const chat = device.chat(chat_id);
    const { lists, viewerId } = device.account;
    if (chat.list === null) return { _: 'chatLists', chat_lists: [] };
    // Leaves out the list the chat is in, and the archive for the viewer's chat with themselves,
    // matching what addChatToList refuses.
    const others = lists.keys().filter((key) => {
      if (key === chat.list) return false;
      return !(key === 'archive' && chat.id === viewerId);
    });
    return { _: 'chatLists', chat_lists: others.map(listObject) };
  },

  addChatToList({ chat_id, chat_list }, device) {
    const { account } = device;
    const { lists } = account;
    const chat = device.chat(chat_id);
    const key = lists.keyOf(chat_list);
    if (chat.list === null) throw invalid("Chat can't be added to the chat list");
    // A chat is in either the main list or the archive, so adding it to one takes it out of the
    // other. Folders are independent of that.
    if (key === 'main' || key === 'archive') {
      if (key === 'archive' && chat.id === account.viewerId)
        throw invalid("Chat can't be added to the chat list");
      // The old list and its pins are read before the chat is moved, because they are needed to
      // remove its pin there.
      const from = chat.list;
      const pins = lists.pinned(from);
      chat.list = key;
      if (from !== key && pins.includes(chat.id)) {
        const others = pins.filter((id) => id !== chat.id);
        lists.setPinned(from, others);
        // The remaining pins are announced here, the moved chat itself at the end.
        for (const id of others) account.chatMoved(account.chats.get(id));
      }
    } else {
      const folder = lists.folders.get(folderIdOf(key))!;
      // Removed from the exclusions first, so that the folder does not both include and exclude
      // the chat.
      folder.excluded_chat_ids = folder.excluded_chat_ids.filter((id) => id !== chat.id);
      if (!folder.included_chat_ids.includes(chat.id)) folder.included_chat_ids.push(chat.id);
    }
    account.chatMoved(chat);
    return ok;
  },

  readChatList({ chat_list }, device) {
    const { account } = device;
    const key = account.lists.keyOf(chat_list);
    for (const chat of account.lists.of(key)) {
      // Chats with nothing unread are skipped; a chat that is only marked as unread is handled
      // too.
      if (chat.unreadCount > 0 || chat.isMarkedAsUnread) account.readChat(chat, chat.history.lastId);
    }
    return ok;
  },
} satisfies Handlers;
