/*
 * Turns the selection, the workspace scope and the typed search into the props of the chat list.
 * One list key and one set of filters feed three sources: the catalog for a plain list, the
 * grouped chats for a list limited to a workspace, and the entity search. Only one of the first
 * two supplies chats at a time, depending on whether there is a `workspaceId`. The handlers for
 * choosing a result and for moving pinned chats are made here as well.
 */
import { useCallback, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramEntitySearchItem } from '../../../shared/telegram-records';
import { useDebouncedValue } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { whileChatOpens } from '../../foundation/routes';
import { usePersistentViewActive } from '../../foundation/ui';
import { chatListFromKey } from '../../telegram/content';
import { invokeCreatePrivateChat } from '../../telegram/data';
import { useEntitySearch } from '../../telegram/pickers';
import { chatOfSummary, useChatCatalog } from '../catalog';
import { type ChatListFilteredProps, reorderPinnedChats, useWorkspaceGroupedChats } from '../list';
import { type ListDensity, showListFailure } from '../row';
import { listKeyOf, mirrorCategoryOf, type SelectedCategory } from './categories';
import { useWorkspaceScope } from './useWorkspaceScope';

export interface ChatPanelSelection {
  selectedChatId: number | null;
  selectedFolderId: number | null;
  selectedCategory: SelectedCategory;
  /** With the chat object, the conversation can show its header before anything has loaded. */
  onChatSelected(chatId: number, chat?: Td.chat): void;
}

const SEARCH_DELAY_MS = 350;
const SEARCH_LIMIT = 40;
/**
 * One shared array keeps the `chats` prop identical between renders while a workspace list is
 * shown; a new `[]` would look like a change each time.
 */
const NO_CHATS: Td.chat[] = [];

/**
 * A result without an id is turned into an error, so the caller never selects a chat that does not
 * exist.
 */
async function openPrivateChat(userId: number): Promise<Td.chat> {
  const chat = await invokeCreatePrivateChat(userId);
  if (!chat?.id) throw new Error('Could not open chat');
  return chat;
}

/** Determines what the list shows, from the selection, the scope and the search. */
export function useUnifiedChatPanel({
  selectedChatId,
  selectedFolderId,
  selectedCategory,
  onChatSelected,
}: ChatPanelSelection) {
  // While the view is inactive, the workspace list and the search are disabled and no further
  // catalog pages are requested.
  const isActive = usePersistentViewActive();
  const { controls: scope, workspaceId, subgroups, membershipRevision } = useWorkspaceScope(isActive);
  const [density, setDensity] = useState<ListDensity>('comfortable');
  const [searchQuery, setSearchQuery] = useState('');
  const settledQuery = useDebouncedValue(searchQuery, SEARCH_DELAY_MS);
  const [urgentQuery, setUrgentQuery] = useState('');
  // Normally the search follows the typed text after 350 ms. If "ann" is typed and `searchNow` is
  // called, both sides are "ann" and it is searched at once. One more letter makes them differ,
  // and the delay applies again.
  const query = urgentQuery === searchQuery ? urgentQuery : settledQuery;

  const listKey = listKeyOf(selectedFolderId, selectedCategory);
  const selectedChatList = useMemo(() => chatListFromKey(listKey), [listKey]);
  // A classification counts only within a workspace. `all` becomes undefined, so that no such
  // filter is sent.
  const classification = workspaceId && scope.classification !== 'all' ? scope.classification : undefined;
  const filters = { category: mirrorCategoryOf(selectedCategory), classification, workspaceId };
  // Serves as the React key of the list, so a change of any part mounts a new list. All Chats
  // without a workspace gives `:main:all:`, and Unread gives `:main:unread:`. The search text and
  // the density are left out, because they must not reset the list.
  const listId = [workspaceId, listKey, filters.category, classification].join(':');

  const catalog = useChatCatalog({
    listKey,
    category: filters.category,
    enabled: !workspaceId,
    openChatId: selectedChatId,
  });
  const workspaceGroups = useWorkspaceGroupedChats({
    enabled: isActive,
    grouped: scope.groupBySubgroup,
    listKey,
    filters,
    subgroups,
    membershipRevision,
    openChatId: selectedChatId,
  });
  // Uses the same list key and filters as the list, so a search stays within the chosen view. The
  // membership revision is passed only with a workspace, where a change of members can change the
  // results.
  const search = useEntitySearch({
    query,
    listKey,
    filters,
    kind: 'both',
    limit: SEARCH_LIMIT,
    enabled: isActive,
    refreshKey: workspaceId && membershipRevision,
  });

  const onSearchResultSelect = useCallback(
    async (item: TelegramEntitySearchItem) => {
      // Three cases in order: a chat opens directly, a user with a known private chat opens that
      // one, and for other users the private chat is requested first. A missing `existingChatId`
      // becomes NaN, which fails the comparison and leads to the request.
      if (item.entityType === 'chat') return onChatSelected(Number(item.chatId), chatOfSummary(item.chat));
      if (Number(item.existingChatId) > 0) return onChatSelected(Number(item.existingChatId));
      const request = openPrivateChat(Number(item.userId));
      // Taken while the request is running, so that a user who goes elsewhere in the meantime is
      // not pulled back when the chat arrives.
      const stays = whileChatOpens(request);
      const chat = await request;
      if (stays()) onChatSelected(chat.id, chat);
    },
    [onChatSelected],
  );
  const onPinnedPositionChange = useCallback(
    (chatIds: number[]) => {
      // The rejection is handled here because the caller does not wait for the result.
      reorderPinnedChats(listKey, chatIds).catch((error) => {
        logFailure('Failed to reorder pinned chats:', error);
        showListFailure('Failed to reorder pinned chats.');
      });
    },
    [listKey],
  );

  // Results are passed on only if they belong to the typed text. After "an" becomes "ann", the
  // results for "an" are withheld until the query catches up; an added space withholds nothing,
  // since both sides are trimmed.
  const list: ChatListFilteredProps = {
    chats: workspaceId ? NO_CHATS : catalog.chats,
    isLoading: catalog.isLoadingInitial,
    subgroupGroups: workspaceId ? workspaceGroups : null,
    selectedChatId,
    selectedChatList,
    density,
    searchText: searchQuery,
    searchResults: query.trim() === searchQuery.trim() ? search.results : null,
    handleChatSelect: onChatSelected,
    onSearchResultSelect,
    onPinnedPositionChange,
    onEndReached: isActive && catalog.canLoadMore ? catalog.loadMore : undefined,
    onVisibleChatIdsChanged: catalog.setVisibleChatIds,
  };
  return {
    list,
    listId,
    scope,
    density,
    setDensity,
    searchQuery,
    setSearchQuery,
    /** Searches without waiting for more letters. */
    searchNow: () => setUrgentQuery(searchQuery),
    searchLoading: search.isLoading,
  };
}
