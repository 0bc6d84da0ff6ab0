import type * as Td from 'tdlib-types';
import { createStore } from './createStore';

/** The fields of a Telegram folder that the chat list knows. */
export type ChatFolderRecord = Pick<Td.chatFolder, 'name' | 'icon' | 'included_chat_ids'>;

interface ChatFoldersState {
  /** By folder id, in the folders' order. */
  folders: ReadonlyMap<number, ChatFolderRecord>;
  replaceFolders(folders: ReadonlyMap<number, ChatFolderRecord>): void;
  addFolder(folderId: number, folder: ChatFolderRecord): void;
  removeFolder(folderId: number): void;
  /** This and the next method do nothing if the folder is not loaded or already in the requested state. */
  addChatToFolder(folderId: number, chatId: number): void;
  removeChatFromFolder(folderId: number, chatId: number): void;
}

export const useChatFoldersStore = createStore<ChatFoldersState>('telegram', (set, get) => {
  const setIncluded = (folderId: number, chatId: number, included: boolean) => {
    const folder = get().folders.get(folderId);
    if (!folder || folder.included_chat_ids.includes(chatId) === included) return;
    const others = folder.included_chat_ids.filter((id) => id !== chatId);
    get().addFolder(folderId, { ...folder, included_chat_ids: included ? [...others, chatId] : others });
  };
  return {
    folders: new Map(),
    replaceFolders: (folders) => set({ folders: new Map(folders) }),
    addFolder: (folderId, folder) => set({ folders: new Map(get().folders).set(folderId, folder) }),
    removeFolder: (folderId) =>
      set({ folders: new Map([...get().folders].filter(([id]) => id !== folderId)) }),
    addChatToFolder: (folderId, chatId) => setIncluded(folderId, chatId, true),
    removeChatFromFolder: (folderId, chatId) => setIncluded(folderId, chatId, false),
  };
});
