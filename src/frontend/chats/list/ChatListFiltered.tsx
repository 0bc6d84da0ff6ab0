/*
 * Decides whether the chat column shows placeholder rows, search results or the list itself. Plain
 * chats and a workspace's sections are both passed on as groups, so one component draws either.
 * During a search the list stays mounted beneath the results and is only marked as covered, which
 * is why it can return unchanged when the text is cleared.
 */
import { memo, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramEntitySearchItem } from '../../../shared/telegram-records';
import { SkeletonRows } from '../../foundation/ui';
import { MAIN_LIST, ROW_HEIGHT_PX } from '../row';
import styles from './ChatList.module.css';
import type { ChatGroup } from './chatGroup';
import { GroupedChatList, type GroupedChatListProps } from './GroupedChatList';
import { SearchResultsPanel } from './SearchResultsPanel';
import { splitSearchResults } from './searchSections';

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
  /** Already sorted and filtered by the local mirror. */
  chats: readonly Td.chat[];
  /** Whether the first page of `chats` is loading. */
  isLoading?: boolean;
  handleChatSelect(chatId: number, chat: Td.chat): void;
  /** A workspace's sections, shown instead of `chats`. */
  subgroupGroups?: readonly ChatGroup[] | null;
  /** The search text; blank if there is no search. */
  searchText?: string;
  searchResults?: readonly TelegramEntitySearchItem[] | null;
  /**
   * Also called for people among the list's own rows, not just for those in the search results.
   */
  onSearchResultSelect?(item: TelegramEntitySearchItem): Promise<void> | void;
}

const SKELETON_ROWS = 12;

/** Shows a chat list, a workspace's sections, or the search results from these and from Telegram. */
export const ChatListFiltered = memo(function ChatListFiltered({
  chats,
  isLoading = false,
  handleChatSelect,
  selectedChatList = MAIN_LIST,
  subgroupGroups = null,
  density = 'comfortable',
  searchText = '',
  searchResults,
  onSearchResultSelect,
  onEndReached,
  ...list
}: ChatListFilteredProps) {
  // The plain list becomes one group whose empty title means no header and no collapsing. Only
  // null or undefined falls back to `chats`; an empty array of sections stays empty.
  const groups = useMemo(
    () => subgroupGroups ?? [{ title: '', chats, draggablePinned: true }],
    [subgroupGroups, chats],
  );
  const isSearching = searchText.trim() !== '';
  // Null means that no search is on. Matches among `chats` are available at once, while
  // `searchResults` may still be missing.
  const found = useMemo(
    () => (isSearching ? splitSearchResults(chats, searchText, searchResults) : null),
    [isSearching, chats, searchText, searchResults],
  );
  // Placeholders appear only if there is nothing to show: a reload with chats present keeps the
  // rows, and sections do not wait for `chats`.
  const isListAwaited = isLoading && !subgroupGroups && chats.length === 0;
  // With no local match and no `searchResults` yet, placeholders are shown. Two local matches are
  // shown without waiting, and an empty `searchResults` array counts as an answer, so the panel
  // appears.
  const isAwaited = found ? !searchResults && found.localChats.length === 0 : isListAwaited;

  // `onEndReached` is withheld from sections because it loads more of `chats`, which they do not
  // show. The placeholders and the list exclude each other unless a search is on.
  return (
    <>
      {isAwaited && (
        <SkeletonRows
          className={styles.skeleton}
          label="Loading chats…"
          count={SKELETON_ROWS}
          rowHeight={ROW_HEIGHT_PX[density]}
          avatarSize={density === 'compact' ? 26 : 48}
        />
      )}
      {found && !isAwaited && (
        <SearchResultsPanel
          {...found}
          selectedChatId={list.selectedChatId}
          selectedChatList={selectedChatList}
          density={density}
          handleChatSelect={handleChatSelect}
          onSearchResultSelect={onSearchResultSelect}
        />
      )}
      {!isListAwaited && (
        <GroupedChatList
          {...list}
          groups={groups}
          isCovered={isSearching}
          selectedChatList={selectedChatList}
          density={density}
          collapsible={groups.some((group) => group.title)}
          onSelect={handleChatSelect}
          onPersonSelect={onSearchResultSelect}
          onEndReached={subgroupGroups ? undefined : onEndReached}
        />
      )}
    </>
  );
});
ChatListFiltered.displayName = 'ChatListFiltered';
