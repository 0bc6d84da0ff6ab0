import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import { useDebouncedValue, useLatest, usePagedList, useScopeGuard } from '../../foundation/kit';
import { contactsClient, describeContactError, onTablesChanged, usePrivateChats } from '../model';
import { CONTACT_TABLES, useContactList } from './useContactList';

const PAGE_SIZE = 50;
/** The most contacts that the main process returns at once. */
const MAX_PAGE_SIZE = 200;
const SEARCH_DELAY_MS = 250;

export type ContactsPageModel = ReturnType<typeof useContactsPage>;

/** The Contacts tab of one workspace and user; its view must be keyed by both. */
export function useContactsPage(organizationId: string, active: boolean) {
  const [search, setSearch] = useState('');
  const debouncedSearch = useDebouncedValue(search.trim(), SEARCH_DELAY_MS);
  // Until the first sync is complete, a short or empty list may be missing contacts.
  const [firstSync, setFirstSync] = useState<'complete' | 'running' | 'failed'>('complete');
  const isActive = useLatest(active);
  const hasMissedChange = useRef(false);

  const pages = usePagedList<ContactRecord>(`search:${debouncedSearch}`, {
    pageSize: PAGE_SIZE,
    maxPageSize: MAX_PAGE_SIZE,
    keyOf: ({ id }) => id,
    async readPage(nextToken, limit) {
      const request = { organizationId, search: debouncedSearch || null, nextToken, limit };
      const page = await window.zulvo.contacts.list(request);
      setFirstSync(page.initialized ? 'complete' : page.errorCode ? 'failed' : 'running');
      return { rows: page.items, nextCursor: page.nextToken };
    },
    subscribe: ({ reload }) =>
      onTablesChanged(organizationId, CONTACT_TABLES, () => {
        if (isActive.current) void reload();
        else hasMissedChange.current = true;
      }),
  });
  const catchUp = useEffectEvent(() => {
    if (hasMissedChange.current) void pages.reload();
    hasMissedChange.current = false;
  });
  useEffect(() => {
    if (active) catchUp();
  }, [active]);

  const list = useContactList({ organizationId, rows: pages.rows });
  const messages = useScopeGuard();
  const [unopened, setUnopened] = useState<{ contact: ContactRecord; reason: string } | null>(null);
  /** The last press counts, also while Telegram has not answered an earlier one. */
  function openMessage(contact: ContactRecord): void {
    const isLatest = messages.beginLatest();
    setUnopened(null);
    contactsClient.message(contact.telegramUserId).catch((error) => {
      if (isLatest()) setUnopened({ contact, reason: describeContactError(error) });
    });
  }

  return {
    ...list,
    search,
    setSearch,
    debouncedSearch,
    loading: pages.loading || firstSync !== 'complete',
    /** The first sync fails, and is tried again. */
    hasFailed: firstSync === 'failed',
    loadingMore: pages.pending === 'more',
    /** The first load has ended, successfully or not. */
    hasAnswered: !pages.loading,
    error: unopened?.reason ?? (pages.error ? describeContactError(pages.error) : null),
    retry() {
      if (unopened) openMessage(unopened.contact);
      else void pages.reload(pages.rows.length + 1);
    },
    canLoadMore: pages.hasMore && !pages.pending && !pages.error,
    loadMore: () => void pages.loadMore(),
    dmByUserId: usePrivateChats(list.contacts.map((contact) => contact.telegramUserId)),
    openMessage,
  };
}
