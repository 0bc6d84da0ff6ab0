/*
 * Reads the user's chat folders through the projection client and shares them between components.
 * A finished read replaces the folders in a store, and the hook returns what that store holds,
 * while the loading flag belongs to each component that uses the hook. Reads start on mount, after
 * a reported change of folders and on request.
 */
import { useCallback, useEffect, useState } from 'react';
import type { ChatFolderSummary } from '../../../../shared/telegram-records';
import { chatProjectionClient } from '../../../foundation/clients';
import { logFailureAs } from '../../../foundation/observability';
import { type ChatFolderRecord, guardSession, useChatFoldersStore } from '../../../foundation/stores';
import { onProjectionChange } from '../updates/projectionChanges';

type Folders = ReadonlyMap<number, ChatFolderRecord>;

interface ChatFolders {
  /** By folder id, in the folders' order. */
  folders: Folders;
  isLoadingFolders: boolean;
  /** Reads the folders again and returns them; throws when the read fails. */
  reloadFolders(): Promise<Folders>;
}

/**
 * An empty title becomes "Folder". The list of included chats stays empty here, so it says nothing
 * about what a folder contains.
 */
const toChatFolderRecord = ({ title, iconName }: ChatFolderSummary): ChatFolderRecord => ({
  name: {
    _: 'chatFolderName',
    text: { _: 'formattedText', text: title || 'Folder', entities: [] },
    animate_custom_emoji: false,
  },
  icon: { _: 'chatFolderIcon', name: iconName ?? '' },
  included_chat_ids: [],
});

async function loadFolders(): Promise<Folders> {
  // Taken before the request, so that an answer arriving after the session has ended is returned
  // but not stored.
  const isCurrent = guardSession();
  const { items } = await chatProjectionClient.listFolders();
  const folders = new Map(items.map((summary) => [summary.folderId, toChatFolderRecord(summary)]));
  if (isCurrent()) useChatFoldersStore.getState().replaceFolders(folders);
  return folders;
}

/** The user's chat folders, kept current. After a failed read the previous ones stay. */
export function useChatFolders(): ChatFolders {
  const folders = useChatFoldersStore((state) => state.folders);
  const [isLoadingFolders, setIsLoadingFolders] = useState(true);

  const reloadFolders = useCallback(() => {
    setIsLoadingFolders(true);
    return loadFolders().finally(() => setIsLoadingFolders(false));
  }, []);

  useEffect(() => {
    const reload = () => {
      reloadFolders().catch(logFailureAs('Failed to load folders from projection:'));
    };
    // Subscribed before the first read, so that a change during that read causes another one.
    const unsubscribe = onProjectionChange({ foldersChanged: true }, reload);
    reload();
    return unsubscribe;
  }, [reloadFolders]);

  return { folders, isLoadingFolders, reloadFolders };
}
