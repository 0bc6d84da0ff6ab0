import { useMemo, useState } from 'react';
import { chatProjectionClient } from '../../foundation/clients';
import { useDebouncedValue, useFollow } from '../../foundation/kit';
import { logged } from '../../foundation/observability';
import { useUserStore } from '../../foundation/stores';
import { hydrateUsers } from '../data';
import { hasUserIdKey, type MemberItem, memberMatcher, memberOfSummary } from './memberItems';
import { useEntitySearch } from './useEntitySearch';

export interface PeopleSearchOptions {
  enabled: boolean;
  /** Finds people with whom the user works, by a part of their names. */
  searchColleagues?(text: string): Promise<readonly MemberItem[]>;
}

interface PeopleSearch {
  /** Colleagues before all others. During a search, also those found before who still match. */
  people: readonly MemberItem[];
  isLoading: boolean;
  /** Also true until the user pauses in typing. */
  isSearching: boolean;
}

const SEARCH_DELAY_MS = 300;
const SEARCH_LIMIT = 40; // people
const NOBODY: readonly never[] = [];

/** Searches the private chats that this device knows, whose people Telegram's search does not return as such. */
async function searchPrivateChats(query: string): Promise<MemberItem[]> {
  const { items } = await chatProjectionClient.searchTelegramEntities({
    query,
    kind: 'private',
    limit: SEARCH_LIMIT,
    includeGlobal: false,
    includeRecentlyFound: false,
  });
  const users = await hydrateUsers(items.flatMap((item) => (item.entityType === 'chat' ? item.chatId : [])));
  return users.filter(({ type }) => type._ === 'userTypeRegular');
}

/** Finds people who may not be among the user's contacts. */
export function usePeopleSearch(
  typed: string,
  { enabled, searchColleagues }: PeopleSearchOptions,
): PeopleSearch {
  const searched = useDebouncedValue(typed, SEARCH_DELAY_MS);
  const strangers = useEntitySearch({ query: searched, kind: 'private', limit: SEARCH_LIMIT, enabled });
  // Read together, so that neither pushes the other down.
  const known = useFollow(enabled && searched ? searched : null, {
    read: () =>
      logged('Failed to search colleagues and private chats:', async () => {
        const found = await Promise.all([
          searchColleagues?.(searched) ?? NOBODY,
          searchPrivateChats(searched),
        ]);
        return found.flat();
      }),
  });
  const ownId = useUserStore((state) => state.user_id);
  const isLoading = strangers.isLoading || known.loading;
  const isSearching = isLoading || typed !== searched;

  const found = useMemo(() => {
    const users = (strangers.results ?? NOBODY).flatMap((item) =>
      item.entityType === 'user' ? memberOfSummary(item.user) : [],
    );
    return [...(known.value ?? NOBODY), ...users].filter(
      (person) => hasUserIdKey(person) && String(person.id) !== ownId,
    );
  }, [known.value, strangers.results, ownId]);
  const [lastFound, setLastFound] = useState(found);
  if (!isSearching && lastFound !== found) setLastFound(found);

  const people = useMemo(() => {
    // Telegram knows more spellings of a name, so the result of a search is not narrowed.
    if (!isSearching) return found;
    return typed ? [...found, ...lastFound].filter(memberMatcher(typed)) : NOBODY;
  }, [isSearching, found, lastFound, typed]);
  return { people, isLoading, isSearching };
}
