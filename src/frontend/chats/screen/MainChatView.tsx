/*
 * Lays out the chats screen: the folder rail, the list column and the conversation. Choices in the
 * rail and the panel go to the handlers of one view state, which come back as the selected chat,
 * the page mode and the panes to show. This component itself looks after the focus, which follows
 * the conversation when it replaces the list and goes back to a chat's row when that chat closes.
 */
import { memo, useEffect, useRef } from 'react';
import { Message } from '../../foundation/icons';
import { EmptyState, lazyScreen, returnFocus, Snackbar, useFocusWhen } from '../../foundation/ui';
import { FolderRibbonVertical, useRailExpansion } from '../folder-rail';
import { UnifiedChatPanel } from '../panel';
import styles from './MainChatView.module.css';
import { useMainChatViewState } from './useMainChatViewState';

const NOTICE_MS = 3000;

/**
 * The pane is loaded by a dynamic import. Moving the pointer over the list column calls its
 * preload, so the code can be there before the click.
 */
const ChatConversationPane = lazyScreen(
  async () => (await import('../../conversation/pane')).ChatConversationPane,
);

/**
 * Looked up in the document at the time of the call, as the rows belong to other components. The
 * same chat may have several rows, hence an array.
 */
const rowsOf = (chatId: number | null) => [
  ...document.querySelectorAll<HTMLElement>(`[data-list-row][data-chat-id="${chatId}"]`),
];

/**
 * Takes no props, so with memo a render of the parent does not reach it; only its own hooks make
 * it render.
 */
export const MainChatView = memo(function MainChatView() {
  const view = useMainChatViewState();
  const rail = useRailExpansion();
  const { selectedChatId, notification } = view;
  // Null while no conversation is mounted, which is why the focus callback checks it first. The
  // element gets tabIndex -1 while the list is hidden, since a plain div could not take the focus
  // otherwise.
  const chatArea = useRef<HTMLDivElement>(null);
  // When the conversation replaces the list, the focus moves along with it.
  useFocusWhen(!view.showChatList, () => chatArea.current && returnFocus([chatArea.current]));
  // A chat that closes takes the focus with it, and its row gets it.
  useEffect(() => () => returnFocus(rowsOf(selectedChatId)), [selectedChatId]);

  // On the narrowest page without a chat, the list fills the page and the hint is left out. The
  // snackbar is keyed by its message, so a notice with another text mounts a new one instead of
  // changing the old one.
  return (
    <div id="main-chat-view" className={styles.view} data-mode={view.mode}>
      <FolderRibbonVertical
        {...rail}
        selectedFolderId={view.selectedFolderId}
        onFolderSelect={view.handleFolderSelect}
        onChatDrop={view.handleChatDrop}
      />
      {/* Hidden rather than removed: the search, the scope and the place in the list are there on return. */}
      <div
        className={styles.listColumn}
        inert={!view.showChatList}
        onPointerOver={ChatConversationPane.preload}
      >
        <UnifiedChatPanel
          selectedChatId={selectedChatId}
          selectedFolderId={view.selectedFolderId}
          selectedCategory={view.selectedCategory}
          isSinglePane={view.isSinglePane}
          areFoldersHidden={!rail.isExpanded}
          onCategorySelect={view.handleViewSelect}
          onChatSelected={view.handleChatSelected}
        />
      </div>
      {view.showChatArea && selectedChatId ? (
        <div
          ref={chatArea}
          id="chat-area"
          data-open-chat-id={selectedChatId}
          className={styles.chatArea}
          tabIndex={view.showChatList ? undefined : -1}
        >
          <ChatConversationPane
            chatId={selectedChatId}
            initialChat={view.selectedChatSnapshot}
            onBack={view.mode === 'one-pane' ? view.handleBackToList : undefined}
          />
        </div>
      ) : (
        (view.mode !== 'one-pane' || view.showChatArea) && (
          <EmptyState
            className={styles.hint}
            icon={<Message size={24} />}
            title="Select a chat to start messaging"
          />
        )
      )}
      {notification && (
        <Snackbar
          key={notification.message}
          isOpen
          placement="top"
          severity={notification.severity}
          duration={NOTICE_MS}
          onClose={view.handleCloseNotification}
        >
          {notification.message}
        </Snackbar>
      )}
    </div>
  );
});
