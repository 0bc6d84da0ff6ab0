import { type DragEvent, memo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useDraftAttachments } from '../../foundation/stores';
import { draftOrLastMessagePreview } from '../../telegram/content';
import { ChatRowActions } from './ChatRowActions';
import { ChatTile } from './ChatTile';
import { CHAT_DRAG_TYPE, startChatDrag } from './chatDrag';
import { isPinnedInList } from './chatOrder';
import type { ListDensity } from './chatTraits';
import styles from './Row.module.css';
import { usePointMenu } from './usePointMenu';

export interface ChatListItemProps {
  chat: Td.chat;
  /** 0 for none. */
  selectedChatId: number;
  /** The list that the row is shown in; its pin is that list's. */
  chatList: Td.ChatList;
  handleChatSelect(chatId: number, chat: Td.chat): void;
  onChatDragStart?(chat: Td.chat): void;
  onChatDragEnd?(): void;
  /** A chat is dragged over this row, which is pinned. */
  onDragOver?(chat: Td.chat): void;
  /** Alt and an arrow key were pressed on this row, which is pinned. */
  onPinStep?(chat: Td.chat, step: 1 | -1): void;
  /** This is the pinned chat that is being dragged. */
  isDragged?: boolean;
  /** Pixels by which the row has moved aside. */
  dragShift?: number;
  hideArchive?: boolean;
  hideAddToFolder?: boolean;
  disableContextMenu?: boolean;
  subtitle?: string;
  density?: ListDensity;
}

export const ChatListItemBase = memo(function ChatListItemBase({
  chat,
  selectedChatId,
  chatList,
  handleChatSelect,
  onChatDragStart,
  onChatDragEnd,
  onDragOver,
  onPinStep,
  isDragged = false,
  dragShift = 0,
  hideArchive,
  hideAddToFolder,
  disableContextMenu = false,
  subtitle,
  density = 'comfortable',
}: ChatListItemProps) {
  const { menu, open: openMenu, close: closeMenu } = usePointMenu<null>();
  // Most rows are only scrolled past; the menu's hooks and dialogs exist from its first opening on.
  const [hasActions, setHasActions] = useState(false);
  const [isDragging, setIsDragging] = useState(false);
  const preview = draftOrLastMessagePreview(chat, useDraftAttachments(chat.id));
  const isPinned = isPinnedInList(chat, chatList);
  const isSelected = chat.id === selectedChatId;

  const acceptDrag = (event: DragEvent) => {
    if (!isPinned || !onDragOver || !event.dataTransfer.types.includes(CHAT_DRAG_TYPE)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    onDragOver(chat);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a drop target; the keyboard moves pins from the button.
    <div className={styles.slot} onDragEnter={acceptDrag} onDragOver={acceptDrag}>
      <button
        type="button"
        draggable
        className={styles.row}
        style={dragShift ? { translate: `0 ${dragShift}px` } : undefined}
        aria-current={isSelected || undefined}
        aria-keyshortcuts={isPinned && onPinStep ? 'Alt+ArrowUp Alt+ArrowDown' : undefined}
        data-list-row
        data-chat-id={chat.id}
        data-density={density}
        data-menu-open={menu ? '' : undefined}
        data-dragging={isDragging || undefined}
        data-lifted={isDragged || undefined}
        data-shifted={dragShift !== 0 || undefined}
        onClick={() => handleChatSelect(chat.id, chat)}
        onContextMenu={(event) => {
          if (disableContextMenu) return event.preventDefault();
          setHasActions(true);
          openMenu(event, null);
        }}
        onKeyDown={(event) => {
          if (!isPinned || !event.altKey || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
          event.preventDefault();
          onPinStep?.(chat, event.key === 'ArrowUp' ? -1 : 1);
        }}
        onDragStart={(event) => {
          startChatDrag(event, chat, isPinned);
          setIsDragging(true);
          onChatDragStart?.(chat);
        }}
        onDragEnd={() => {
          setIsDragging(false);
          onChatDragEnd?.();
        }}
      >
        <ChatTile
          chat={chat}
          lastMessage={preview.text}
          isDraft={preview.isDraft}
          isPinned={isPinned}
          subtitle={subtitle}
          density={density}
        />
      </button>
      {hasActions && (
        <ChatRowActions
          chat={chat}
          chatList={chatList}
          menuPoint={menu?.point ?? null}
          onMenuClose={closeMenu}
          hideArchive={hideArchive}
          hideAddToFolder={hideAddToFolder}
        />
      )}
    </div>
  );
});
ChatListItemBase.displayName = 'ChatListItemBase';
