import { memo, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramEntitySearchItem } from '../../../shared/telegram-records';
import type { ChatFolderRecord } from '../../foundation/stores';
import { SkeletonRows } from '../../foundation/ui';
import { MAIN_LIST, ROW_HEIGHT_PX } from '../row';
import styles from './ChatList.module.css';
import type { ChatGroup } from './chatGroup';
import { GroupedChatList, type GroupedChatListProps } from './GroupedChatList';
import { SearchResultsPanel } from './SearchResultsPanel';
import { shownChats, splitSearchResults } from './shownChats';

export interface ChatListFilteredProps
  extends Pick<
    GroupedChatListProps,
    | 'selectedChatId'
    | 'selectedChatList'
    | 'density'
    | 'onPinnedPositionChange'
    | 'onEndReached'
    | 'onVisibleChatIdsChanged'
  > {
  chats: readonly Td.chat[];
  /** The first page of `chats` is on its way. */
  isLoading?: boolean;
  handleChatSelect(chatId: number, chat: Td.chat): void;
  selectedFolder?: ChatFolderRecord | null;
  selectedCategory?: string;
  /** The mirror has already ordered and narrowed the chats. */
  projectionFiltered?: boolean;
  /** A workspace's sections, shown in place of `chats`. */
  subgroupGroups?: readonly ChatGroup[] | null;
  isSearchMode?: boolean;
  searchResults?: readonly TelegramEntitySearchItem[] | null;
  onSearchResultSelect?(item: TelegramEntitySearchItem): Promise<void> | void;
}

const SKELETON_ROWS = 12;

/** Chooses what a category, a folder, a workspace or a search shows. */
export const ChatListFiltered = memo(function ChatListFiltered({
  chats,
  isLoading = false,
  handleChatSelect,
  selectedFolder = null,
  selectedChatList = MAIN_LIST,
  selectedCategory = 'all',
  projectionFiltered = false,
  subgroupGroups = null,
  density = 'comfortable',
  isSearchMode = false,
  searchResults,
  onSearchResultSelect,
  onEndReached,
  ...list
}: ChatListFilteredProps) {
  const shown = useMemo(
    () =>
      projectionFiltered ? chats : shownChats(chats, selectedChatList, selectedFolder, selectedCategory),
    [projectionFiltered, chats, selectedChatList, selectedFolder, selectedCategory],
  );
  const groups = useMemo(
    () => subgroupGroups ?? [{ title: '', chats: shown, draggablePinned: true }],
    [subgroupGroups, shown],
  );

  const isAwaited = isSearchMode ? !searchResults : isLoading && !subgroupGroups;
  if (isAwaited && shown.length === 0)
    return (
      <SkeletonRows
        className={styles.skeleton}
        label="Loading chats…"
        count={SKELETON_ROWS}
        rowHeight={ROW_HEIGHT_PX[density]}
        avatarSize={density === 'compact' ? 26 : 48}
      />
    );

  if (isSearchMode)
    return (
      <SearchResultsPanel
        {...splitSearchResults(shown, searchResults)}
        selectedChatId={list.selectedChatId}
        selectedChatList={selectedChatList}
        density={density}
        handleChatSelect={handleChatSelect}
        onSearchResultSelect={onSearchResultSelect}
      />
    );

  return (
    <GroupedChatList
      {...list}
      groups={groups}
      selectedChatList={selectedChatList}
      density={density}
      collapsible={groups.some((group) => group.title)}
      onSelect={handleChatSelect}
      onPersonSelect={onSearchResultSelect}
      onEndReached={subgroupGroups ? undefined : onEndReached}
    />
  );
});
ChatListFiltered.displayName = 'ChatListFiltered';
