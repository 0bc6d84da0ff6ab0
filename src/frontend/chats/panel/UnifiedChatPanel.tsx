/*
 * Lays out the chat list column: search field, controls, the list itself, the row menu and,
 * outside single-pane mode, a grip for the width. What the list shows is worked out by
 * `useUnifiedChatPanel`; this component adds keyboard handling, the creation dialog and the
 * resizing. Enter in the search can arrive before the results do, so the wish to open the first
 * one is kept in a ref until an effect sees results. After a chat is created, the filters that
 * could hide it are taken back.
 */
import { type KeyboardEvent, memo, useEffect, useRef, useState } from 'react';
import { deviceStorageKeys } from '../../../shared/web-storage';
import { type UserStays, whileUserStays } from '../../foundation/routes';
import { useChatFoldersStore } from '../../foundation/stores';
import {
  firstResult,
  lazyScreen,
  type ResizablePanelBinding,
  reachResults,
  SearchBar,
  useResizablePanel,
} from '../../foundation/ui';
import { ChatListFiltered } from '../list';
import { ChatListActions } from '../row';
import { ChatListControls, type NewChatKind } from './ChatListControls';
import type { ChatCategory } from './categories';
import styles from './UnifiedChatPanel.module.css';
import { type ChatPanelSelection, useUnifiedChatPanel } from './useUnifiedChatPanel';

/**
 * The dialog's code is loaded separately; pointing at the panel's header starts the load, before
 * the create menu is used.
 */
const NewChatDialog = lazyScreen(async () => (await import('./NewChatDialog')).NewChatDialog, null);

/**
 * The selection belongs to the parent: its fields are passed on unchanged to
 * `useUnifiedChatPanel`.
 */
interface UnifiedChatPanelProps extends ChatPanelSelection {
  onCategorySelect(category: ChatCategory): void;
  /** Whether the panel fills its column and cannot be resized. */
  isSinglePane?: boolean;
  /** Whether the chosen folder is named here, since the rail does not show it. */
  areFoldersHidden?: boolean;
}

export const UnifiedChatPanel = memo(function UnifiedChatPanel({
  onCategorySelect,
  isSinglePane = false,
  areFoldersHidden = false,
  ...selection
}: UnifiedChatPanelProps) {
  const panel = useUnifiedChatPanel(selection);
  const size = useResizablePanel({ storageKey: deviceStorageKeys.chatPanelWidth });
  const root = useRef<HTMLDivElement>(null);
  const { selectedCategory, selectedFolderId } = selection;
  // Selecting just the one folder from the store keeps changes to other folders from rendering the
  // panel again, as long as this entry stays the same object.
  const folder = useChatFoldersStore(({ folders }) =>
    selectedFolderId === null ? undefined : folders.get(selectedFolderId),
  );
  /** Set by Enter in a search that has no results yet: the first one is opened once it comes. */
  const awaitsResult = useRef<UserStays | null>(null);
  // A kind mounts the dialog and null removes it, so each opening starts with fresh dialog state.
  const [newChatKind, setNewChatKind] = useState<NewChatKind | null>(null);

  /** Clears the filters that would hide a new chat: a user who does not see it may create it again. */
  const leaveWhatHides = (kind: NewChatKind) => {
    panel.setSearchQuery('');
    panel.scope.setWorkspaceOnly(false);
    // A view that shows the new chat is kept: a new group leaves Group Chats open, while from
    // Channels, Unread or a folder the panel goes to All Chats.
    const ownView = kind === 'group' ? 'group_chats' : 'channels';
    if (selectedCategory !== ownView) onCategorySelect('all');
  };

  const onSearchKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // Moving from the field into the results comes first. When a row is returned, the key has been
    // dealt with and must not also search or clear.
    const row = reachResults(event, root.current);
    // What is typed next belongs to the chosen chat, not to the search.
    if (row) return row.focus();
    // While an input method is composing, Enter and Escape belong to it: they confirm or drop the
    // composed text. With an empty query there is nothing to search or clear.
    if (event.nativeEvent.isComposing || !panel.searchQuery) return;
    if (event.key === 'Enter') {
      // Remembers where the user was at the time of the key press, so that results arriving after
      // they have moved on open nothing. `searchNow` then skips the typing delay.
      awaitsResult.current = whileUserStays();
      panel.searchNow();
    } else if (event.key === 'Escape') panel.setSearchQuery('');
    else return;
    // Only Enter and Escape with a query get here; other keys keep their normal effect in the
    // field.
    event.preventDefault();
  };

  const { searchResults } = panel.list;
  useEffect(() => {
    // Null means that there are no results for the typed text yet. Returning here leaves the wish
    // from Enter in place for the next run.
    if (!searchResults) return;
    // The ref holds a check, not a flag: it is called now to ask whether the user is still there.
    // Without a preceding Enter it is null, and new results just appear in the list.
    const row = awaitsResult.current?.() ? firstResult(root.current) : undefined;
    // What Telegram finds later was not what the user meant to open unseen.
    awaitsResult.current = null;
    // The click selects the chat as a user's click would, and the focus moves out of the search
    // field, so that further letters do not change the query.
    row?.click();
    row?.focus();
  }, [searchResults]);

  return (
    <div ref={root} className={styles.panel} style={isSinglePane ? undefined : size.style}>
      <div className={styles.header} onPointerOver={NewChatDialog.preload}>
        <SearchBar
          fullWidth
          showClearButton
          aria-label="Search chats"
          value={panel.searchQuery}
          onSearch={panel.setSearchQuery}
          onClear={() => panel.setSearchQuery('')}
          onKeyDown={onSearchKey}
        />
        <ChatListControls
          selectedView={selectedCategory === 'folder' ? 'all' : selectedCategory}
          folderSelected={selectedCategory === 'folder' || selectedFolderId !== null}
          folderName={areFoldersHidden ? folder?.name.text.text : undefined}
          onViewChange={onCategorySelect}
          scope={panel.scope}
          density={panel.density}
          onDensityChange={panel.setDensity}
          onCreateChat={setNewChatKind}
        />
        {panel.searchLoading && (
          <div role="progressbar" aria-label="Searching" className={styles.searching} />
        )}
      </div>
      <div className={styles.list}>
        {/* Another list starts at its top. */}
        <ChatListFiltered key={panel.listId} {...panel.list} />
      </div>
      <ChatListActions />
      {newChatKind && (
        <NewChatDialog
          kind={newChatKind}
          onCreated={() => leaveWhatHides(newChatKind)}
          onClose={() => setNewChatKind(null)}
        />
      )}
      {!isSinglePane && <ResizeGrip size={size} />}
    </div>
  );
});
UnifiedChatPanel.displayName = 'UnifiedChatPanel';

/**
 * A focusable `hr` acts as an adjustable separator, which is why it reports its lowest, highest
 * and current width. Mouse, touch and keyboard handling all come from the `size` binding, whose
 * width is stored per device.
 */
function ResizeGrip({ size }: { size: ResizablePanelBinding }) {
  return (
    <hr
      tabIndex={0}
      className={styles.grip}
      title="Drag to resize; double-click or press Enter to reset"
      aria-label="Resize chat list"
      aria-orientation="vertical"
      aria-valuemin={size.minWidthPx}
      aria-valuemax={size.maxWidthPx}
      aria-valuenow={size.width}
      aria-keyshortcuts="Enter"
      onMouseDown={size.onGripMouseDown}
      onTouchStart={size.onGripTouchStart}
      onKeyDown={size.onGripKeyDown}
      onDoubleClick={size.onGripDoubleClick}
    />
  );
}
