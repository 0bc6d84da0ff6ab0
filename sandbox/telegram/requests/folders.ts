/*
 * Answers the requests about chat folders, which live in a Map of id to folder under the account's
 * lists. Creating, editing and counting pass the incoming folder through toFolder, which checks it
 * and fills in missing fields, so nothing half-filled reaches the Map. Creating, editing and
 * deleting then end in tellFolders, while reordering sends just the folder list. The Map's
 * insertion order is the order that the user sees, so code that rewrites the Map has to keep that
 * order.
 */
import type { Account } from '../account';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

const FOLDER_LIMIT = 10;
const CHOSEN_CHAT_LIMIT = 100;
const NAME_LIMIT = 12;

/**
 * Builds the update from scratch out of the Map, in insertion order, so it has to be called after
 * the Map has its final content.
 */
export function foldersUpdate({ lists }: Account): Td.updateChatFolders {
  return {
    _: 'updateChatFolders',
    chat_folders: [...lists.folders].map(([id, folder]) => infoOf(id, folder)),
    main_chat_list_position: 0,
    are_tags_enabled: false,
  };
}

function infoOf(id: number, folder: Td.chatFolder): Td.chatFolderInfo {
  return {
    _: 'chatFolderInfo',
    id,
    name: folder.name,
    icon: folder.icon ?? { _: 'chatFolderIcon', name: 'Custom' },
    color_id: folder.color_id,
    is_shareable: folder.is_shareable,
    has_my_invite_links: false,
  };
}

function toFolder(folder: Td.chatFolder$Input | undefined, account: Account): Td.chatFolder {
  // A missing folder, a missing name and a name of blanks all end up as '' and get the same
  // refusal. The length limit applies to the trimmed text, which is also what gets stored.
  const text = folder?.name?.text?.text?.trim() ?? '';
  if (!folder || text === '') throw invalid('Folder name must be non-empty');
  if (text.length > NAME_LIMIT) throw invalid('Folder name is too long');
  const pinned_chat_ids = [...(folder.pinned_chat_ids ?? [])];
  // A chat both pinned and included is kept as pinned, so the limit below counts it once: pinned
  // [1, 2] with included [2, 3] leaves included [3] and a total of 3.
  const included = (folder.included_chat_ids ?? []).filter((id) => !pinned_chat_ids.includes(id));
  const excluded_chat_ids = [...(folder.excluded_chat_ids ?? [])];
  for (const id of [...pinned_chat_ids, ...included, ...excluded_chat_ids]) account.chats.get(id);
  if (pinned_chat_ids.length + included.length > CHOSEN_CHAT_LIMIT) {
    throw invalid('The maximum number of included chats exceeded');
  }
  if (excluded_chat_ids.length > CHOSEN_CHAT_LIMIT)
    throw invalid('The maximum number of excluded chats exceeded');
  const kinds = {
    include_contacts: folder.include_contacts ?? false,
    include_non_contacts: folder.include_non_contacts ?? false,
    include_bots: folder.include_bots ?? false,
    include_groups: folder.include_groups ?? false,
    include_channels: folder.include_channels ?? false,
  };
  // Excluded chats and the exclude_ switches do not count as content: a folder needs a chosen chat
  // or at least one kind of chat switched on.
  if (pinned_chat_ids.length + included.length === 0 && !Object.values(kinds).includes(true)) {
    throw invalid('Folder must contain at least 1 chat');
  }
  return {
    _: 'chatFolder',
    name: {
      _: 'chatFolderName',
      text: { _: 'formattedText', text, entities: [] },
      animate_custom_emoji: folder.name?.animate_custom_emoji ?? false,
    },
    icon: folder.icon?.name ? { _: 'chatFolderIcon', name: folder.icon.name } : undefined,
    color_id: folder.color_id ?? -1,
    is_shareable: folder.is_shareable ?? false,
    pinned_chat_ids,
    included_chat_ids: included,
    excluded_chat_ids,
    exclude_muted: folder.exclude_muted ?? false,
    exclude_read: folder.exclude_read ?? false,
    exclude_archived: folder.exclude_archived ?? false,
    ...kinds,
  };
}

function findFolder(id: number | undefined, { lists }: Account): Td.chatFolder {
  const folder = lists.folders.get(id ?? 0);
  if (!folder) throw invalid('Chat folder not found');
  return folder;
}

/** Must be called after a change of a folder, since any chat may have entered or left it. */
function tellFolders(account: Account): void {
  account.lists.forgetOrder();
  account.emit(foldersUpdate(account));
  account.allMoved();
}

export const folderRequests = {
  getChatFolder: ({ chat_folder_id }, { account }) => findFolder(chat_folder_id, account),

  createChatFolder({ folder }, { account }) {
    const { folders } = account.lists;
    if (folders.size >= FOLDER_LIMIT) throw invalid('The maximum number of chat folders exceeded');
    const made = toFolder(folder, account);
    // The first folder gets id 2, since the maximum of nothing but 1 is 1; with folders 2 and 5
    // the next is 6. Gaps are not filled, but the id of a deleted last folder is given out again.
    const id = Math.max(1, ...folders.keys()) + 1;
    folders.set(id, made);
    tellFolders(account);
    return infoOf(id, made);
  },

  editChatFolder({ chat_folder_id, folder }, { account }) {
    // Called for its refusal alone: without it, set would add a folder under an unknown id. For a
    // known id, set keeps the folder's place in the Map.
    findFolder(chat_folder_id, account);
    const made = toFolder(folder, account);
    account.lists.folders.set(chat_folder_id!, made);
    tellFolders(account);
    return infoOf(chat_folder_id!, made);
  },

  deleteChatFolder({ chat_folder_id, leave_chat_ids = [] }, device) {
    const { account } = device;
    findFolder(chat_folder_id, account);
    // The chats are looked up before anything changes, so an error on one of them leaves the
    // folder in place.
    const leaving = leave_chat_ids.map((id) => device.chat(id));
    account.lists.folders.delete(chat_folder_id!);
    tellFolders(account);
    for (const chat of leaving) account.leave(chat);
    return ok;
  },

  reorderChatFolders({ chat_folder_ids = [] }, { account }) {
    const { folders } = account.lists;
    // Ids given in the request come first, and folders it left out follow in their old order: [4]
    // over folders 2, 3, 4 gives 4, 2, 3. The Set drops the repeats.
    const order = [...new Set([...chat_folder_ids, ...folders.keys()])];
    // Must finish before the clear: it reads the folders from the same Map, and an unknown id
    // throws here while the Map is still whole.
    const reordered = order.map((id) => [id, findFolder(id, account)] as const);
    folders.clear();
    for (const [id, folder] of reordered) folders.set(id, folder);
    // No chat enters or leaves a folder through a reordering, so the list update is enough and
    // tellFolders is not needed.
    account.emit(foldersUpdate(account));
    return ok;
  },

  getRecommendedChatFolders: () => ({ _: 'recommendedChatFolders', chat_folders: [] }),

  getChatFolderChatCount({ folder }, { account }) {
    // The folder is counted without being saved, yet it passes the same checks as a saved one,
    // name included.
    return { _: 'count', count: account.lists.countOf(toFolder(folder, account)) };
  },
} satisfies Handlers;
