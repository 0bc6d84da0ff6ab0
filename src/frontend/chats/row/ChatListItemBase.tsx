/*
 * Draws one chat of a list as a draggable button inside a slot that takes drops. The row only
 * writes its chat and the pointer's place to the shared menu store, and while that menu is open it
 * keeps the stored chat current. Selection, pin moves and drag results go up to the parent through
 * callbacks, so the only state held here is whether this row is being dragged.
 */
import { type DragEvent, memo, useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useDraftAttachments } from '../../foundation/stores';
import { isSlip } from '../../foundation/ui';
import { draftOrLastMessagePreview } from '../../telegram/content';
import { ChatTile } from './ChatTile';
import { CHAT_DRAG_TYPE, startChatDrag } from './chatDrag';
import { type ChatMenuSubject, updateMenuChat, useChatMenuStore } from './chatMenuStore';
import { isPinnedInList } from './chatOrder';
import type { ListDensity } from './chatTraits';
import styles from './Row.module.css';
import { takeMenuPoint } from './usePointMenu';

interface ChatListItemProps extends ChatMenuSubject {
  /** 0 if no chat is selected. */
  selectedChatId: number;
  handleChatSelect(chatId: number, chat: Td.chat): void;
  onChatDragStart?(chat: Td.chat): void;
  /** `isDropped` is false if the user has cancelled the drag, or let go where nothing takes a chat. */
  onChatDragEnd?(isDropped: boolean): void;
  /** Called when a chat is dragged over this pinned row. */
  onDragOver?(chat: Td.chat): void;
  /** Called when Alt and an arrow key are pressed on this pinned row. */
  onPinStep?(chat: Td.chat, step: 1 | -1): void;
  /** Whether this is the pinned chat being dragged. */
  isDragged?: boolean;
  /** How far the row has moved aside, in pixels. */
  dragShift?: number;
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
  const isMenuOpen = useChatMenuStore(({ menu }) => menu?.chat.id === chat.id);
  // The menu holds the chat as it was at the right click, so each newer chat is copied in. The
  // copy changes the menu object but not `isMenuOpen`, so the effect does not trigger itself.
  useEffect(() => {
    if (isMenuOpen) updateMenuChat(chat);
  }, [isMenuOpen, chat]);
  const [isDragging, setIsDragging] = useState(false);
  const preview = draftOrLastMessagePreview(chat, useDraftAttachments(chat.id));
  const isPinned = isPinnedInList(chat, chatList);
  const isSelected = chat.id === selectedChatId;

  // Serves both dragenter and dragover, since the browser wants both cancelled before it allows a
  // drop. The parent is therefore called repeatedly for the same row, even while the pointer rests
  // on it.
  const acceptDrag = (event: DragEvent) => {
    // While a drag is in progress the browser reveals only the types of its data, so the content
    // cannot be checked until the drop.
    if (!isPinned || !onDragOver || !event.dataTransfer.types.includes(CHAT_DRAG_TYPE)) return;
    event.preventDefault();
    // Has to agree with the `effectAllowed` that `startChatDrag` sets, or the browser refuses the
    // drop.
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
        tabIndex={-1}
        data-list-row
        data-chat-id={chat.id}
        data-density={density}
        data-menu-open={isMenuOpen || undefined}
        data-dragging={isDragging || undefined}
        data-lifted={isDragged || undefined}
        data-shifted={dragShift !== 0 || undefined}
        onClick={() => handleChatSelect(chat.id, chat)}
        onContextMenu={(event) => {
          // Runs before the check, so the event is handled in the same way when the menu is
          // disabled.
          const point = takeMenuPoint(event);
          if (disableContextMenu) return;
          useChatMenuStore.setState({ menu: { point, chat, chatList, hideArchive, hideAddToFolder } });
        }}
        onKeyDown={(event) => {
          if (!isPinned || !event.altKey || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
          event.preventDefault();
          // The step follows the list's direction: -1 is towards the top, 1 towards the bottom.
          onPinStep?.(chat, event.key === 'ArrowUp' ? -1 : 1);
        }}
        onDragStart={(event) => {
          // Clones the row before the new state is drawn, so the drag image does not carry
          // `data-dragging`.
          startChatDrag(event, chat, isPinned);
          setIsDragging(true);
          onChatDragStart?.(chat);
        }}
        onDragEnd={(event) => {
          setIsDragging(false);
          onChatDragEnd?.(event.dataTransfer.dropEffect !== 'none' && !isSlip(event));
          // A browser sends no click after a drag, so a slip has to select the chat here. It has
          // already been reported to the parent as not dropped.
          if (isSlip(event)) handleChatSelect(chat.id, chat);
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
    </div>
  );
});
ChatListItemBase.displayName = 'ChatListItemBase';
