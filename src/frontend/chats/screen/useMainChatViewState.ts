/*
 * Holds the state behind the chats screen: the listed folder or category, the open chat, the
 * active pane and the current notice. The open chat's id lives in a shared store, the rest is
 * local. A chosen row, a link in the address, Escape and the redirect of an upgraded group all go
 * through one function, which changes the id, the snapshot and the active pane together. The page
 * mode and the active pane then decide what is shown.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useLocation } from 'react-router';
import type * as Td from 'tdlib-types';
import { always, CLEAR_CHAT, navigate, paths } from '../../foundation/routes';
import { useMainChatStore } from '../../foundation/stores';
import { type Severity, usePersistentViewActive } from '../../foundation/ui';
import { includeChatInFolder } from '../../telegram/data';
import type { ChatDrop } from '../folder-rail';
import type { ChatCategory, SelectedCategory } from '../panel';
import { type ActivePane, computeChatPageLayout, isSinglePaneMode, usePageMode } from './chatPageLayout';
import { useUpgradeRedirect } from './useUpgradeRedirect';

interface Notice {
  message: string;
  severity: Severity;
}

/**
 * The two change together: a folder id goes with 'folder', and null goes with a category.
 */
interface ShownList {
  selectedFolderId: number | null;
  selectedCategory: SelectedCategory;
}

/**
 * A failed request becomes an error notice instead of a rejection, so the caller can show whatever
 * comes back. A null folder stands for All Chats and needs no request.
 */
async function moveToFolder({ chatId, chatTitle, folderId, folderName }: ChatDrop): Promise<Notice> {
  if (folderId === null) return { message: 'Chat already in All Chats', severity: 'info' };
  const folder = folderName || 'Unknown Folder';
  return includeChatInFolder(chatId, folderId).then(
    () => ({ message: `Chat "${chatTitle}" moved to folder "${folder}"`, severity: 'success' }),
    () => ({ message: `Failed to move chat "${chatTitle}" to folder "${folder}"`, severity: 'error' }),
  );
}

/** The selected list and chat. The handlers are stable. */
export function useMainChatViewState() {
  const selectedChatId = useMainChatStore((state) => state.mainSelectedChatId);
  const [snapshot, setSnapshot] = useState<Td.chat>();
  const [list, setList] = useState<ShownList>({ selectedFolderId: null, selectedCategory: 'all' });
  const [activePane, setActivePane] = useState<ActivePane>('list');
  const [notification, setNotification] = useState<Notice | null>(null);

  const mode = usePageMode();
  const isSinglePane = isSinglePaneMode(mode);
  const [wasSinglePane, setWasSinglePane] = useState(isSinglePane);
  // Set during the render, so React renders again at once with the right pane; storing the new
  // value first keeps this from looping. With a chat open, shrinking from 1000 to 700 pixels
  // activates the conversation, which then stays in view below 640. Going from 700 to 600 changes
  // nothing here, as both count as single-pane.
  if (isSinglePane !== wasSinglePane) {
    setWasSinglePane(isSinglePane);
    setActivePane(isSinglePane && selectedChatId !== null ? 'chat' : 'list');
  }

  // Reads the store at the time of the call, so the callback has no dependencies and the effects
  // that use it are not set up again.
  const selectChat = useCallback((chatId: number | null, chat?: Td.chat) => {
    const store = useMainChatStore.getState();
    if (chatId === null) store.clearMainSelectedChatId();
    else store.setMainSelectedChatId(chatId);
    setSnapshot(chat);
    setActivePane(chatId === null ? 'list' : 'chat');
  }, []);

  useUpgradeRedirect(selectedChatId, selectChat);

  // Also runs for navigation to the address that is already shown.
  const location = useLocation();
  useEffect(() => {
    const link = location.pathname === paths.chats && new URLSearchParams(location.search).get('chatId');
    // Replacing the address changes the location and runs this effect once more, which then finds
    // no chat id and stops. An id such as "abc" is not a finite number and is ignored.
    if (link === CLEAR_CHAT) {
      selectChat(null);
      navigate(paths.chats, always, { replace: true });
    } else if (link && Number.isFinite(Number(link))) selectChat(Number(link));
  }, [location, selectChat]);

  const isShown = usePersistentViewActive();
  useEffect(() => {
    // The listener is on the window, so without this check Escape would close the chat while
    // another view is active.
    if (!isShown) return;
    const closeOnEscape = (event: KeyboardEvent) => {
      // Dialogs and menus call preventDefault for the keys that they handle.
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) selectChat(null);
    };
    window.addEventListener('keydown', closeOnEscape);
    return () => window.removeEventListener('keydown', closeOnEscape);
  }, [selectChat, isShown]);

  const handlers = useMemo(() => {
    const showList = (selectedFolderId: number | null, selectedCategory: SelectedCategory) => {
      setList({ selectedFolderId, selectedCategory });
      setActivePane('list');
    };
    return {
      handleChatSelected: selectChat,
      handleBackToList: () => setActivePane('list'),
      handleViewSelect: (category: ChatCategory) => showList(null, category),
      handleFolderSelect: (folderId: number | null) =>
        showList(folderId, folderId === null ? 'all' : 'folder'),
      handleChatDrop: (drop: ChatDrop) => void moveToFolder(drop).then(setNotification),
      handleCloseNotification: () => setNotification(null),
    };
  }, [selectChat]);

  // The snapshot is passed on only if it belongs to the selected chat, because the store's id can
  // change without it.
  return {
    ...handlers,
    ...list,
    ...computeChatPageLayout(mode, activePane, selectedChatId !== null),
    mode,
    isSinglePane,
    selectedChatId,
    selectedChatSnapshot: snapshot?.id === selectedChatId ? snapshot : undefined,
    notification,
  };
}
