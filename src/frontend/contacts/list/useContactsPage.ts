import { useEffect, useEffectEvent, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { useDebouncedValue, useScopeGuard } from '../../foundation/kit';
import { contactsClient, describeContactError, onTablesChanged, usePrivateChats } from '../model';
import { useContactList } from './useContactList';

const PAGE_SIZE = 50;
const SEARCH_DELAY_MS = 250;
const LIST_TABLES = ['workspace_contacts', 'contact_projection_state', 'contact_attribute_options'];

export type ContactsPageModel = ReturnType<typeof useContactsPage>;

/** The Contacts tab of one workspace and user; its view must be keyed by both. */
export function useContactsPage(organizationId: string, active: boolean) {
  const list = useContactList();
  const guard = useScopeGuard();
  const [search, setSearch] = useState('');
  const debouncedSearch = useDebouncedValue(search.trim(), SEARCH_DELAY_MS);
  const [nextToken, setNextToken] = useState<string | null>(null);
  const [pending, setPending] = useState<'list' | 'page' | null>('list');
  const [hasAnswered, setAnswered] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function load(mode: 'full' | 'append' | 'background'): Promise<void> {
    const isLatest = guard.beginLatest();
    const append = mode === 'append';
    if (mode !== 'background') setPending(append ? 'page' : 'list');
    setError(null);
    try {
      const page = await window.zulvo.contacts.list({
        organizationId,
        search: debouncedSearch || null,
        nextToken: append ? nextToken : null,
        limit: PAGE_SIZE,
      });
      if (!isLatest()) return;
      list.show(page.items, append);
      setNextToken(page.nextToken);
      // Until the first copy is complete, a short or empty list would be a guess.
      setPending(page.initialized ? null : 'list');
    } catch (failure) {
      if (!isLatest()) return;
      setError(describeContactError(failure));
      setPending(null);
    }
    setAnswered(true);
  }

  const start = useEffectEvent(() => void load('full'));
  const onChange = useEffectEvent(() => {
    void load('background');
    list.rereadSelected();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new search is a new list
  useEffect(() => {
    if (!active) return setAnswered(false);
    start();
    return onTablesChanged(organizationId, LIST_TABLES, () => onChange());
  }, [active, organizationId, debouncedSearch]);

  return {
    ...list,
    search,
    setSearch,
    debouncedSearch,
    loading: pending === 'list',
    loadingMore: pending === 'page',
    /** The first read has ended, either way. */
    hasAnswered,
    error,
    load,
    loadMore() {
      if (nextToken && !pending) void load('append');
    },
    dmByUserId: usePrivateChats(list.contacts.map((contact) => contact.telegramUserId)),
    openMessage(contact: ContactRecord) {
      contactsClient
        .openPrivateChat(contact.telegramUserId, guard.begin())
        .catch((failure) => setError(describeContactError(failure)));
    },
  };
}
