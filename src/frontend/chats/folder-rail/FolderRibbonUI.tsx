/*
 * Draws the folder rail and turns pointer, click and drag events into callbacks. The parent
 * decides what is selected and what a menu or a drop does; the state kept here only tells whether
 * something is dragged over the rail and which folder is under it. Drag events bubble to one set
 * of handlers on the `nav`, which find the folder through the `data-folder-id` attribute of its
 * button. While the rail is collapsed there are no folder buttons, so a drop then reports no
 * folder.
 */
import { type DragEvent, type MouseEvent, type ReactNode, useState } from 'react';
import type * as Td from 'tdlib-types';
import { Folder, Message, NewFolderIcon, PanelCollapse } from '../../foundation/icons';
import { rowListProps } from '../../foundation/ui';
import { readChatDrag } from '../row';
import styles from './FolderRibbonUI.module.css';
import type { RailExpansion } from './useRailExpansion';

export interface RailFolder {
  id: number;
  name: string;
  unreadCount: number;
}

interface FolderRibbonUIProps extends RailExpansion {
  allUnreadCount: number;
  folders: readonly RailFolder[];
  /** Null selects all chats. */
  selectedId: number | null;
  onPointerOver(): void;
  onCreateFolder(): void;
  onSelect(folderId: number | null): void;
  onFolderMenu(event: MouseEvent<HTMLElement>, folder: RailFolder): void;
  /** `folder` is undefined if the chat was dropped elsewhere on the rail. */
  onChatDrop(chat: Td.chat, folder?: RailFolder): void;
}

const ICON_PX = 22;

/**
 * `tabIndex: -1` takes the entries out of the Tab order, though scripts and clicks can still focus
 * them. `as const` keeps `type` a literal, which the button's props require.
 */
const entryProps = { type: 'button', className: styles.entry, tabIndex: -1, 'data-list-row': true } as const;

/**
 * 999 gives "999", while 1000 and 25000 both give "1K+".
 */
const formatUnreadBadge = (count: number) => (count >= 1000 ? '1K+' : String(count));

/**
 * The event's target is the innermost element, such as a label inside the button, so the search
 * climbs to the nearest ancestor with the attribute. Null means that no folder is there, as over
 * the toggle or "All Chats".
 */
function folderIdUnder({ target }: DragEvent): number | null {
  const id = (target as Element).closest<HTMLElement>('[data-folder-id]')?.dataset.folderId;
  return id ? Number(id) : null;
}

export function FolderRibbonUI({
  isExpanded,
  isLocked,
  allUnreadCount,
  folders,
  selectedId,
  onPointerOver,
  onToggleExpand,
  onCreateFolder,
  onSelect,
  onFolderMenu,
  onChatDrop,
}: FolderRibbonUIProps) {
  const [isDragOver, setIsDragOver] = useState(false);
  // Null while the drag is over a part of the rail without a folder, even though `isDragOver` is
  // true.
  const [hoveredId, setHoveredId] = useState<number | null>(null);

  // Without `preventDefault` on these events the browser would refuse the drop, and `drop` would
  // not run. Every kind of drag is accepted here; whether it carries a chat is only read in
  // `drop`.
  const acceptDrag = (event: DragEvent) => {
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    setIsDragOver(true);
    setHoveredId(folderIdUnder(event));
  };
  // The browser also sends a leave event when the pointer moves between children of the rail, so
  // the `nav` calls this only if the pointer has left it altogether.
  const endDrag = () => {
    setIsDragOver(false);
    setHoveredId(null);
  };
  // A drop is not followed by a leave event, so the highlight must be cleared here. Outside a
  // folder the id is null, which matches no entry, and `onChatDrop` gets undefined.
  const drop = (event: DragEvent) => {
    event.preventDefault();
    endDrag();
    const chat = readChatDrag(event);
    if (chat)
      onChatDrop(
        chat,
        folders.find(({ id }) => id === folderIdUnder(event)),
      );
  };

  // The flags use `|| undefined` because React would write a false `data-` attribute as the text
  // "false" instead of omitting it. A click on the folder that is already selected passes null and
  // so returns to all chats.
  return (
    <nav
      aria-label="Folders"
      className={styles.rail}
      data-expanded={isExpanded || undefined}
      data-drag-over={isDragOver || undefined}
      onPointerOver={onPointerOver}
      onDragEnter={acceptDrag}
      onDragOver={acceptDrag}
      onDragLeave={(event) => !event.currentTarget.contains(event.relatedTarget as Node | null) && endDrag()}
      onDrop={drop}
    >
      <button
        type="button"
        className={styles.toggle}
        aria-label={isExpanded ? 'Collapse folders' : 'Expand folders'}
        aria-expanded={isExpanded}
        aria-disabled={isLocked || undefined}
        onClick={onToggleExpand}
      >
        <PanelCollapse size={18} collapsed={!isExpanded} />
      </button>
      {isExpanded && (
        <div className={styles.entries} {...rowListProps}>
          <button {...entryProps} aria-label="Create folder" onClick={onCreateFolder}>
            <EntryFace icon={<NewFolderIcon size={ICON_PX} />} label="Create Folder" />
          </button>
          <button {...entryProps} aria-pressed={selectedId === null} onClick={() => onSelect(null)}>
            <EntryFace icon={<Message size={ICON_PX} />} label="All Chats" unreadCount={allUnreadCount} />
          </button>
          {folders.length > 0 && <hr className={styles.separator} />}
          {folders.map((folder) => (
            <button
              {...entryProps}
              key={folder.id}
              title={folder.name}
              aria-pressed={folder.id === selectedId}
              data-folder-id={folder.id}
              data-drop-target={folder.id === hoveredId || undefined}
              onClick={() => onSelect(folder.id === selectedId ? null : folder.id)}
              onContextMenu={(event) => onFolderMenu(event, folder)}
            >
              <EntryFace
                icon={<Folder size={ICON_PX} />}
                label={folder.name}
                unreadCount={folder.unreadCount}
              />
            </button>
          ))}
        </div>
      )}
    </nav>
  );
}
FolderRibbonUI.displayName = 'FolderRibbonUI';

/**
 * `bdi` isolates the label's text direction, so that a right-to-left name does not disturb the
 * badge beside it. A count of 0 shows no badge.
 */
function EntryFace({
  icon,
  label,
  unreadCount = 0,
}: {
  icon: ReactNode;
  label: string;
  unreadCount?: number;
}) {
  return (
    <>
      {icon}
      <bdi className={styles.label}>{label}</bdi>
      {unreadCount > 0 && <span className={styles.badge}>{formatUnreadBadge(unreadCount)}</span>}
    </>
  );
}
