/*
 * Draws groups of chats as one virtual list, with section headers if any group has a title. The
 * incoming groups are first steadied and then laid out as sections; the item counts, the keys and
 * the row for an index all come from that same layout and must stay in step with it. Hooks handle
 * focus, paging and the dragging of pinned chats, and this component connects them to the rows.
 */
import { useMemo, useRef, useState } from 'react';
import { GroupedVirtuoso, Virtuoso } from 'react-virtuoso';
import type * as Td from 'tdlib-types';
import type { UserSearchItem } from '../../../shared/telegram-records';
import { CaretDown } from '../../foundation/icons';
import { isTypingNowhere } from '../../foundation/routes';
import {
  isGone,
  returnFocus,
  useFocusWhen,
  usePersistentViewActive,
  useSteadyList,
} from '../../foundation/ui';
import { ChatListItemBase, type ListDensity, MAIN_LIST, PersonResultRow, ROW_HEIGHT_PX } from '../row';
import styles from './ChatList.module.css';
import {
  type ChatGroup,
  groupKey,
  type ItemRange,
  isPerson,
  itemKey,
  keepRowOrder,
  layOutSections,
  locateGroupedItem,
  type Section,
} from './chatGroup';
import { useListLoading } from './useListLoading';
import { usePinnedReorder } from './usePinnedReorder';
import { useRowFocus } from './useRowFocus';

export interface GroupedChatListProps {
  groups: readonly ChatGroup[];
  /** Whether search results cover the list, which then keeps its scroll position. */
  isCovered?: boolean;
  selectedChatId?: number | null;
  selectedChatList?: Td.ChatList;
  onSelect(chatId: number, chat: Td.chat): void;
  onPersonSelect?(item: UserSearchItem): Promise<void> | void;
  /** Receives the visible pinned chats in their new order. */
  onPinnedPositionChange?(chatIds: number[]): void;
  collapsible?: boolean;
  density?: ListDensity;
  /** The number of rows rendered beyond each edge of the view. */
  overscan?: number;
  onEndReached?(): Promise<void>;
  onVisibleChatIdsChanged?(chatIds: number[]): void;
}

/** Renders only the rows near the view, and loads further pages as the user scrolls. */
export function GroupedChatList({
  groups: currentGroups,
  isCovered = false,
  selectedChatId,
  selectedChatList = MAIN_LIST,
  onSelect,
  onPersonSelect,
  onPinnedPositionChange,
  collapsible = false,
  density = 'comfortable',
  overscan = 6,
  onEndReached,
  onVisibleChatIdsChanged,
}: GroupedChatListProps) {
  const frame = useRef<HTMLElement>(null);
  // Everything below works from this result and not from `currentGroups`. It can contain rows and
  // groups marked as gone, for which `drawItem` leaves a blank.
  const groups = useSteadyList(currentGroups, frame, groupKey, { update: keepRowOrder });
  const [collapsedKeys, setCollapsedKeys] = useState<ReadonlySet<string>>(new Set());
  // If the list is not collapsible, the collapsed keys are withheld but not forgotten, so they
  // apply again once it is.
  const sections = useMemo(
    () => layOutSections(groups, collapsible ? collapsedKeys : undefined),
    [groups, collapsible, collapsedKeys],
  );
  // Sections with 3 and 2 items give [3, 2] and a total of 5. Item 3 is then the first one of the
  // second section, since headers are not counted.
  const counts = useMemo(() => sections.map(({ itemCount }) => itemCount), [sections]);
  const totalCount = counts.reduce((sum, count) => sum + count, 0);
  const frameProps = useRowFocus(frame, totalCount, ROW_HEIGHT_PX[density]);
  const onRangeChanged = useListLoading(sections, onEndReached, onVisibleChatIdsChanged);
  // Set when the virtual list first reports a range. Focus waits for this, because before it there
  // may be no rows to receive it.
  const [isDrawn, setDrawn] = useState(false);
  const isOnScreen = usePersistentViewActive();
  // Whoever has no chat open begins in the list. With one open, letters typed anywhere go to its composer.
  useFocusWhen(isDrawn && isOnScreen && !selectedChatId, () => {
    if (frame.current && !isTypingNowhere()) returnFocus([frame.current]);
  });
  // Only the first group that allows dragging can be reordered; the others get no drag handlers.
  const draggableGroup = groups.find((group) => group.draggablePinned);
  const reorder = usePinnedReorder(draggableGroup?.chats ?? [], selectedChatList, onPinnedPositionChange);
  const hasHeaders = groups.some((group) => group.title);

  // `delete` returns false if the key was absent, and only then is it added. The set is copied
  // because React ignores a state update with the same object.
  const toggle = (key: string) => {
    const keys = new Set(collapsedKeys);
    if (!keys.delete(key)) keys.add(key);
    setCollapsedKeys(keys);
  };

  // The order of the checks matters. A collapsed section must be caught before the missing row, or
  // it would show a status line instead of a hairline. In an open section, an index without a row
  // stands for the status line.
  const drawItem = (index: number) => {
    const { groupIdx, indexInGroup } = locateGroupedItem(counts, index);
    const section = sections[groupIdx];
    const row = section?.rows[indexInGroup];
    if (!section || section.isCollapsed) return <div className={styles.hairline} />;
    if (!row) return <ChatGroupStatusRow group={section.group} />;
    // The blank is as high as a row, so the rows below do not jump when a chat disappears.
    if (isGone(row) || isGone(section.group)) return <div style={{ height: ROW_HEIGHT_PX[density] }} />;
    // People must be sorted out here, since the code below treats the row as a chat.
    if (isPerson(row)) return <PersonResultRow item={row} onSelect={onPersonSelect} density={density} />;
    // Rows that are not selected get 0 instead of the selected id. `displacementOf` counts in
    // rows, so it is multiplied by the row height to get pixels.
    return (
      <ChatListItemBase
        chat={row}
        // When the selection changes, only the two affected rows get new props.
        selectedChatId={row.id === selectedChatId ? row.id : 0}
        chatList={selectedChatList}
        handleChatSelect={onSelect}
        density={density}
        {...(section.group === draggableGroup && {
          ...reorder.rowHandlers,
          isDragged: row.id === reorder.draggedId,
          dragShift: reorder.displacementOf(row.id) * ROW_HEIGHT_PX[density],
        })}
      />
    );
  };

  // With the default `overscan` of 6, the view is extended by two row heights at each edge (6 /
  // 3), and scrolling draws a further six rows' worth ahead.
  const listProps = {
    className: styles.scroller,
    tabIndex: -1,
    defaultItemHeight: ROW_HEIGHT_PX[density],
    // New rows are drawn some at a time, which costs half as much while scrolling, and always before they are in view.
    increaseViewportBy: (overscan / 3) * ROW_HEIGHT_PX[density],
    overscan: overscan * ROW_HEIGHT_PX[density],
    computeItemKey: (index: number) => itemKey(sections, index, hasHeaders),
    itemContent: drawItem,
    // Called again as the user scrolls. Setting `isDrawn` to true once more changes nothing, but
    // paging needs every range.
    rangeChanged: (range: ItemRange) => {
      setDrawn(true);
      onRangeChanged(range);
    },
  };

  // `inert` keeps focus and clicks away from the covered list while it stays mounted. Without
  // headers the plain list is enough, as its only input is the total count.
  return (
    <section
      aria-label="Chats"
      className={styles.list}
      inert={isCovered}
      {...frameProps}
      onDragLeave={reorder.onListDragLeave}
    >
      {hasHeaders ? (
        <GroupedVirtuoso
          {...listProps}
          groupCounts={counts}
          groupContent={(index) => (
            <SectionHeader section={sections[index]} onToggle={collapsible ? toggle : undefined} />
          )}
        />
      ) : (
        <Virtuoso {...listProps} totalCount={totalCount} />
      )}
    </section>
  );
}

function SectionHeader({ section, onToggle }: { section?: Section; onToggle?(key: string): void }) {
  // The list cannot measure an item without height.
  if (!section?.group.title) return <div className={styles.hairline} />;
  // The count prefers `totalCount`, even if it is 0. Without it, a group that can load more shows
  // "…", because the 40 chats loaded so far, say, need not be all of them; otherwise the number of
  // loaded chats is shown.
  const { title, totalCount, onLoadMore, chats } = section.group;
  if (!onToggle) return <h3 className={styles.header}>{title}</h3>;
  return (
    <button
      type="button"
      className={styles.header}
      tabIndex={-1}
      data-list-row
      aria-expanded={!section.isCollapsed}
      onClick={() => onToggle(section.key)}
    >
      <CaretDown size={14} className={styles.chevron} />
      <bdi className={styles.headerTitle}>{title}</bdi>
      <span className={styles.count}>{totalCount ?? (onLoadMore ? '…' : chats.length)}</span>
    </button>
  );
}

/**
 * Draws the item after a group's last row. An error gives way to the loading text while a retry is
 * running.
 */
function ChatGroupStatusRow({ group }: { group: ChatGroup }) {
  if (group.error && !group.isLoading)
    return (
      <button
        type="button"
        className={styles.retry}
        tabIndex={-1}
        data-list-row
        onClick={() => void group.onLoadMore?.()}
      >
        Retry: {group.error}
      </button>
    );
  // `hasMore` alone is enough, so a group whose next page has not been requested yet does not
  // claim to have no matches.
  if (group.isLoading || group.hasMore)
    return (
      <p role="status" className={styles.status}>
        Loading chats…
      </p>
    );
  // `rows` takes precedence over `chats` if the group has it. A group with content needs no
  // message, but its last item must still have some height.
  if ((group.rows ?? group.chats).length > 0) return <div className={styles.hairline} />;
  return <p className={styles.status}>No matching chats</p>;
}
