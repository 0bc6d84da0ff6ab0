/*
 * Draws the contacts as a virtualized table that asks for the next page before the user reaches
 * the end. The index of the last row in range is kept in a ref, and both scrolling and a change in
 * the number of rows compare it with the length of the list. Rows pass through useSteadyList
 * first, and one that is gone is drawn as an empty cell. The cells read names, chats, states and
 * menus from the page model and hold no state.
 */
import { useEffect, useRef } from 'react';
import { TableVirtuoso } from 'react-virtuoso';
import type { ContactRecord } from '../../../shared/contact-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { formatCount } from '../../foundation/format';
import { Lock } from '../../foundation/icons';
import { Badge, isGone, useSteadyList } from '../../foundation/ui';
import { summaryLastMessagePreview } from '../../telegram/content';
import { ListDate } from '../../telegram/media';
import { ContactStatePill } from '../detail';
import { formatUsername, isContactUnreachable, knownByUserIds } from '../model';
import styles from './ContactsTable.module.css';
import { KnownBy, LabelSummary, MessageButton, RowMenu, type RowProps } from './rowParts';
import type { ContactsPageModel } from './useContactsPage';

/**
 * The virtualizer takes this height as given and does not measure, so the styles must keep each
 * row at 56 pixels or the scroll positions drift. The loading skeleton in ContactsPage uses the
 * same number.
 */
const ROW_HEIGHT_PX = 56;
/** The next page is loaded this many rows before the end is reached. */
const PREFETCH_ROWS = 10;
/**
 * The order must match the cells in Cells. The two control columns come after these and are added
 * in Header, as they have only an aria-label.
 */
const COLUMNS = ['Name', 'Company', 'Position', 'Subgroup', 'Visibility', 'Known by', 'Last message'];

/**
 * Shared by useSteadyList and the virtualizer, which must agree on which row is which.
 */
const contactKey = ({ id }: ContactRecord) => id;

function Header() {
  return (
    <tr>
      {COLUMNS.map((title) => (
        <th key={title} scope="col">
          {title}
        </th>
      ))}
      <th aria-label="Message" className={styles.control} />
      <th aria-label="Actions" className={styles.control} />
    </tr>
  );
}

export function ContactsTable({ page }: { page: ContactsPageModel }) {
  // A ref and not state, so that scrolling alone does not rerender the table.
  const lastShown = useRef(0);
  const table = useRef<HTMLElement>(null);
  const { canLoadMore, loadMore } = page;
  const contacts = useSteadyList(page.contacts, table, contactKey);
  // With 50 rows, loading starts once index 40 is in range, as 40 >= 50 - 10. A list of 10 rows or
  // fewer passes at once, even with the initial 0.
  const loadAhead = () => {
    if (canLoadMore && lastShown.current >= contacts.length - PREFETCH_ROWS) loadMore();
  };
  // The user may already be near the end when a page has loaded, without scrolling any further.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the end depends on
  useEffect(() => loadAhead(), [canLoadMore, contacts.length]);

  return (
    <>
      <TableVirtuoso
        className={styles.table}
        scrollerRef={(scroller) => {
          // The callback's type also allows a window, hence the cast; this table scrolls inside
          // its own element.
          table.current = scroller as HTMLElement | null;
        }}
        tabIndex={-1}
        data={contacts}
        fixedItemHeight={ROW_HEIGHT_PX}
        computeItemKey={(_, contact) => contactKey(contact)}
        fixedHeaderContent={Header}
        itemContent={(_, contact) => (isGone(contact) ? <td /> : <Cells contact={contact} page={page} />)}
        rangeChanged={({ endIndex }) => {
          // Stored before the check, which reads it.
          lastShown.current = endIndex;
          loadAhead();
        }}
      />
      {page.loadingMore && (
        <p role="status" className={styles.more}>
          Loading more contacts…
        </p>
      )}
    </>
  );
}

function Cells({ contact, page }: { contact: ContactRecord; page: ContactsPageModel }) {
  const { subgroupId } = contact;
  // Falls back to the id when the name is not known, so that the contact does not appear to have
  // no subgroup.
  const subgroupName = subgroupId && (page.subgroupNames.get(subgroupId) ?? subgroupId);
  const chat = page.dmByUserId.get(contact.telegramUserId);
  // Without a preview the cell stays blank as long as the map has no entry for the user, and shows
  // a dash once it has one.
  const preview = summaryLastMessagePreview(chat);
  return (
    <>
      <td>
        <button type="button" className={styles.person} onClick={() => page.openContact(contact)}>
          <span aria-hidden="true">
            <AvatarTelegram user_id={Number(contact.telegramUserId)} name={contact.name} size={34} />
          </span>
          <span className={styles.lines}>
            <strong>
              <bdi>{contact.name}</bdi>
            </strong>
            <small>{formatUsername(contact.username)}</small>
          </span>
        </button>
      </td>
      <td data-empty={contact.companies.length === 0}>
        <LabelSummary labels={contact.companies} />
      </td>
      <td data-empty={contact.positions.length === 0}>
        <LabelSummary labels={contact.positions} />
      </td>
      <td data-empty={!subgroupId}>
        {subgroupName ? (
          <Badge size="sm" variant="neutral" className={styles.subgroup}>
            <bdi title={subgroupName}>{subgroupName}</bdi>
          </Badge>
        ) : (
          'None'
        )}
      </td>
      <td>
        <Visibility contact={contact} list={page} />
      </td>
      <td>{knownByUserIds(contact).length > 0 ? <KnownBy contact={contact} list={page} /> : '—'}</td>
      <td data-empty={!preview}>
        <span className={styles.lines}>
          <bdi>{preview ?? (chat === undefined ? '' : '—')}</bdi>
          {preview && !!chat?.lastMessageDate && (
            <small>
              <ListDate date={chat.lastMessageDate} />
            </small>
          )}
        </span>
      </td>
      <td className={styles.control}>
        <MessageButton contact={contact} list={page} onClick={() => page.openMessage(contact)} />
      </td>
      <td className={styles.control}>
        <RowMenu contact={contact} items={page.menuOf(contact)} />
      </td>
    </>
  );
}

/**
 * Reachability is checked first, so an unreachable contact shows its state pill in place of its
 * visibility. Only the limited kind has a count: 3 reads “Limited · 3”, while a private contact
 * gets 0 and so shows neither a number nor a title.
 */
function Visibility({ contact, list }: RowProps) {
  const state = list.stateOf(contact);
  if (isContactUnreachable(state)) return <ContactStatePill state={state} />;
  if (state.kind === 'none') return 'Shared';
  const count = state.kind === 'limited' ? state.count : 0;
  return (
    <span
      className={styles.restricted}
      title={count > 0 ? `Visible to ${formatCount(count, 'person', 'people')}` : undefined}
    >
      <Lock size={14} />
      {state.kind === 'private' ? 'Private' : 'Limited'}
      {count > 0 && ` · ${count}`}
    </span>
  );
}
