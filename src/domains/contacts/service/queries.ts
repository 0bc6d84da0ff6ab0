/*
 * Maps each contact query to the function that answers it. Lists and counts come from the
 * repositories, with page cursors turned into tokens on the way out and back on the way in. The
 * two timeline queries share one reader that asks the backend, stores what it gets and falls back
 * on the stored entries if the first page fails.
 */
import type { ContactTimelineEntry } from '../../../shared/contact-records';
import type { ContactQueries, ContactQueryKey, ContactTimelinePage } from '../../../shared/contact-requests';
import { isRecord, parseRecord } from '../../../shared/records';
import type { RawTimelineItem } from '../backend/gateway';
import type { ServiceContext } from './context';
import { decodeAttributeOptionCursor, decodeContactCursor, encodeCursor } from './page-tokens';

/**
 * An answer may be given at once or as a promise, so callers have to await it in either case.
 */
type Query<Key extends ContactQueryKey> = (
  context: ServiceContext,
  viewerId: string,
  args: ContactQueries[Key]['args'],
) => ContactQueries[Key]['answer'] | Promise<ContactQueries[Key]['answer']>;

/**
 * Queries are answered from the local copy where possible, whatever its status; the others go to the backend.
 */
export const contactQueries: { [Key in ContactQueryKey]: Query<Key> } = {
  list({ contacts }, viewerId, args) {
    // The viewer and the cursor come after the spread, so nothing in the arguments can replace
    // them. A token that can't be decoded gives a null cursor and so the first page.
    const page = contacts.listPage({ ...args, viewerId, cursor: decodeContactCursor(args.nextToken) });
    return { ...page, nextToken: encodeCursor(page.nextCursor) };
  },
  get: ({ contacts }, viewerId, args) => contacts.get(viewerId, args.organizationId, args.contactId),
  activity: (context, viewerId, args) => readTimelinePage(context, viewerId, 'activity', args),
  timeline: (context, viewerId, args) => readTimelinePage(context, viewerId, 'timeline', args),
  attributeOptions({ labels }, viewerId, args) {
    const page = labels.listPage({ ...args, viewerId, cursor: decodeAttributeOptionCursor(args.nextToken) });
    return { ...page, nextToken: encodeCursor(page.nextCursor) };
  },
  importPresence: ({ contacts }, viewerId, args) =>
    contacts.importPresence(viewerId, args.organizationId, args.telegramUserIds ?? []),
  notifications: ({ api }, _viewerId, args) => api.request('notifications', args),
  transferCandidates: ({ api }, _viewerId, args) => api.request('transferCandidates', args),
  stats: ({ contacts }, viewerId, args) => contacts.stats(viewerId, args.organizationId),
  // Null until the state is initialized, which lets the caller tell counts that are not known yet
  // from counts of zero.
  subgroupCounts: ({ contacts }, viewerId, { organizationId }) =>
    contacts.getState(viewerId, organizationId)?.initialized
      ? contacts.subgroupCounts(viewerId, organizationId)
      : null,
};

async function readTimelinePage(
  { api, contacts }: ServiceContext,
  viewerId: string,
  key: 'activity' | 'timeline',
  args: ContactQueries['timeline']['args'],
): Promise<ContactTimelinePage | null> {
  const { organizationId, contactId } = args;
  try {
    const page = await api.request(key, args);
    // A missing page is passed on as null; the stored entries stand in only for a failure.
    if (!page) return null;
    const items = page.items.map(normalizeTimelineItem);
    // Entries are cached only for a contact that the local copy holds, but the page is returned
    // either way.
    if (contacts.get(viewerId, organizationId, contactId)) {
      contacts.cacheTimeline(viewerId, organizationId, contactId, items);
    }
    return { ...page, items };
  } catch (error) {
    // A later page can't be replaced by stored entries, which are read without a cursor: the
    // reader would get the start of the list again.
    if (args.nextToken) throw error;
    // The stored entries are shown when the first page can't be fetched.
    const items = contacts.readTimeline(viewerId, organizationId, contactId, args.limit || undefined);
    // The null token ends the paging here, as no backend cursor belongs to the stored entries.
    return { items, nextToken: null };
  }
}

/** The backend sends JSON values as text. */
function normalizeTimelineItem(item: RawTimelineItem): ContactTimelineEntry {
  // Text is parsed and other values are taken as they are. Whatever is not a record then, such as
  // null, becomes an empty object, so readers can rely on having one.
  const payload = typeof item.payload === 'string' ? parseRecord(item.payload) : item.payload;
  return { ...item, payload: isRecord(payload) ? payload : {} };
}
