/*
 * Draws the dropdown of found messages, one button per message with avatar, sender, time and
 * preview. A row is identified to the search by its index in `results`, so that array must be the
 * one held in the state of `search`, in the same order. Scrolling near the end asks `search` for
 * the next page, and `loading` adds a hint below the rows already there.
 */
import { memo } from 'react';
import type * as Td from 'tdlib-types';
import { WEEK_MS } from '../../../shared/time-units';
import { AvatarTelegram } from '../../foundation/avatars';
import { calendarDaysAgo, formatDate, fromUnixTime } from '../../foundation/format';
import { useClock } from '../../foundation/kit';
import { messagePreviewText, SenderName } from '../../messages/search';
import type { ChatSearch } from './chatSearch';
import styles from './search.module.css';

interface SearchResultsProps {
  search: ChatSearch;
  results: readonly Td.message[];
  loading: boolean;
}

const LOAD_MORE_DISTANCE_PX = 100;

/**
 * Today and yesterday must be tested first, as they are also less than a week old. After them, a
 * message from three days ago gets its weekday and one from ten days ago its day and month.
 */
function formatSearchResultTime(date: Date): string {
  const daysAgo = calendarDaysAgo(date);
  if (daysAgo === 0) return formatDate(date, 'time');
  if (daysAgo === 1) return 'Yesterday';
  return Date.now() - date.getTime() < WEEK_MS
    ? formatDate(date, 'shortWeekday', 'en-US')
    : formatDate(date, 'dayMonth');
}

export const SearchResults = memo(function SearchResults({ search, results, loading }: SearchResultsProps) {
  return (
    <ul
      className={styles.dropdown}
      aria-label="Search results"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        // With a scrollHeight of 1000, a scrollTop of 550 and a clientHeight of 360, 90 pixels are
        // left and the next page is requested. Scroll events come in bursts, but `loadMore` does
        // nothing while a page is loading or when there is none left.
        if (scrollHeight - scrollTop - clientHeight < LOAD_MORE_DISTANCE_PX) void search.loadMore();
      }}
    >
      {results.map((message, index) => (
        <li key={message.id}>
          <button type="button" className={styles.entry} onClick={() => search.show(index)}>
            <Result message={message} />
          </button>
        </li>
      ))}
      {loading && <li className={styles.hint}>Loading more...</li>}
    </ul>
  );
});

const Result = memo(function Result({ message }: { message: Td.message }) {
  const sender = message.sender_id;
  const userId = sender._ === 'messageSenderUser' ? sender.user_id : undefined;
  const chatId = sender._ === 'messageSenderChat' ? sender.chat_id : undefined;
  // The text depends on the current time too, and this memoized component would not render again
  // just because midnight has passed.
  const time = useClock(() => formatSearchResultTime(fromUnixTime(message.date)));
  return (
    <>
      <AvatarTelegram user_id={userId} chat_id={chatId} size={40} />
      <span className={styles.result}>
        <SenderName userId={userId} chatId={chatId} className={styles.name} />
        <span className={styles.time}>{time}</span>
        <bdi className={styles.preview}>{messagePreviewText(message)}</bdi>
      </span>
    </>
  );
});
