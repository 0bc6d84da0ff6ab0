/*
 * Searches the messages of one chat or topic, optionally narrowed to one sender, and steps through
 * the results or jumps to a date. The outer component owns a single search object whose store
 * holds query, results, position and notice; the inner one renders that store and turns keys and
 * clicks into calls on it. Choosing a sender swaps the inner component for the member picker,
 * while the search object lives on. Unmounting closes the search and returns the focus.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { AvatarTelegram } from '../../foundation/avatars';
import { ArrowDown, ArrowUp, Calendar, Close, Search, User } from '../../foundation/icons';
import { announce, useLatest } from '../../foundation/kit';
import { findReturnPath, IconButton, returnFocus, useEscape, useFocusWhen } from '../../foundation/ui';
import { MonthCalendar, messagePreviewText } from '../../messages/search';
import { NoticeSnackbar } from '../../telegram/content';
import { ChatSearch, type ChatSearchState, type SearchScope } from './chatSearch';
import { MemberPicker } from './MemberPicker';
import { SearchResults } from './SearchResults';
import styles from './search.module.css';

/**
 * The chat id is left out of the scope because it is taken from the chat itself.
 */
export interface ChatSearchBarProps extends Omit<SearchScope, 'chatId'> {
  chat: Td.chat;
  onClose(): void;
}

/** The search ends when this bar is unmounted. Must be keyed by chat and topic. */
export function ChatSearchBar({ chat, messageThreadId, onNavigate, onClose }: ChatSearchBarProps) {
  // Held here and not in the search field, which is unmounted while a member is being picked; the
  // query and results therefore survive that detour.
  const search = useChatSearch({ chatId: chat.id, messageThreadId, onNavigate });
  const notice = useStore(search.state, (state) => state.notice);
  const [isPickingSender, setIsPickingSender] = useState(false);
  // Taken during the first render, before the search field can take the focus, so it still
  // describes where the user came from.
  const [returnPath] = useState(findReturnPath);
  useEffect(() => () => returnFocus(returnPath), [returnPath]);
  useEscape(onClose);

  return (
    <>
      {isPickingSender ? (
        <MemberPicker
          chat={chat}
          onCancel={() => setIsPickingSender(false)}
          onSelect={(member) => {
            setIsPickingSender(false);
            search.setSenderFilter(member);
          }}
        />
      ) : (
        <MessageSearch
          search={search}
          onPickSender={chat.type._ === 'chatTypePrivate' ? undefined : () => setIsPickingSender(true)}
          onClose={onClose}
        />
      )}
      <NoticeSnackbar
        open={notice !== null}
        message={notice}
        severity="info"
        onClose={() => search.clearNotice()}
      />
    </>
  );
}

/**
 * Creates the search once per mount. The chat and topic are fixed at that moment, which is why the
 * bar needs a key, while navigation goes through the latest ref and so reaches the current
 * callback.
 */
function useChatSearch(scope: SearchScope): ChatSearch {
  const latest = useLatest(scope);
  const [search] = useState(
    () => new ChatSearch({ ...scope, onNavigate: (...target) => latest.current.onNavigate(...target) }),
  );
  useEffect(() => () => search.close(), [search]);
  return search;
}

/**
 * The index counts from 0 and the display from 1: index 4 of 120 results reads "5 of 120", with a
 * "+" if the total is unknown and more can be loaded. A total of 0 gives "0 of 0".
 */
function counterText({ loading, currentIndex, totalCount, isTotalCountUnknown, hasMore }: ChatSearchState) {
  if (loading) return '...';
  const position = totalCount > 0 ? currentIndex + 1 : 0;
  return `${position.toLocaleString()} of ${totalCount.toLocaleString()}${isTotalCountUnknown && hasMore ? '+' : ''}`;
}

interface MessageSearchProps {
  search: ChatSearch;
  /** Undefined if there are no members to choose from. */
  onPickSender?: () => void;
  onClose(): void;
}

/**
 * Focus moves between the field and the calendar as the date picker opens and closes, and both
 * arrow buttons and keys go through goOn.
 */
function MessageSearch({ search, onPickSender, onClose }: MessageSearchProps) {
  const state = useStore(search.state);
  const { query, senderFilter, results, currentIndex, totalCount, hasMore, isDatePickerOpen } = state;
  const hasQuery = query.trim() !== '';
  // While the results panel is listed, the arrow buttons are not disabled at either end of the
  // results; only a total of 0 disables them then.
  const isListing = state.showResultsPanel && results.length > 0;

  const field = useRef<HTMLInputElement>(null);
  useFocusWhen(!isDatePickerOpen, () => field.current?.focus());

  const calendar = useRef<HTMLDivElement>(null);
  // Finds the day that the calendar marks as the current date; if there is none, the focus stays
  // where it is.
  const focusToday = () => calendar.current?.querySelector<HTMLElement>('[aria-current="date"]')?.focus();
  // A mouse press leaves the focus in the field.
  useFocusWhen(isDatePickerOpen, () => document.activeElement !== field.current && focusToday());

  /** Shows the next result, and has it read out, since the focus stays here. */
  async function goOn(isOlder: boolean) {
    // Going to an older result is awaited, so the position below is read only once that step has
    // finished.
    if (isOlder) await search.goNext();
    else search.goPrev();
    // Read from the store, because the state captured by this render still holds the position from
    // before the step. With no result at that index, nothing is announced.
    const { results: found, currentIndex: index } = search.state.getState();
    const message = found[index];
    if (message) announce(messagePreviewText(message));
  }

  // Enter and ArrowDown go to the newer result, Shift+Enter and ArrowUp to the older one. With the
  // calendar open, ArrowDown moves into it instead. Keys pressed during input composition are left
  // alone, since Enter then confirms the composed text.
  function step(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || !['Enter', 'ArrowUp', 'ArrowDown'].includes(event.key)) return;
    event.preventDefault();
    if (isDatePickerOpen && event.key === 'ArrowDown') focusToday();
    else void goOn(event.key === 'ArrowUp' || (event.key === 'Enter' && event.shiftKey));
  }

  // Handles Escape for the whole bar, since key events bubble up from its controls.
  function dismiss(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    // Otherwise the chat would close as well.
    event.preventDefault();
    // Escape inside the open calendar closes just the calendar. From the field it ends the search,
    // even if the calendar is open.
    if (isDatePickerOpen && event.target !== field.current) search.toggleDatePicker();
    else onClose();
  }

  return (
    <search className={styles.bar} onKeyDown={dismiss}>
      <div className={styles.field}>
        <Search size={16} />
        {senderFilter && (
          <button
            type="button"
            className={styles.chip}
            aria-label={`Remove filter: ${senderFilter.first_name}`}
            onClick={() => search.setSenderFilter(null)}
          >
            <AvatarTelegram user={senderFilter} size={20} />
            <bdi className={styles.name}>{senderFilter.first_name}</bdi>
            <Close size={12} />
          </button>
        )}
        <input
          ref={field}
          aria-label="Search messages"
          placeholder={senderFilter ? "Search this user's messages..." : 'Search messages...'}
          value={query}
          onChange={(event) => search.setQuery(event.target.value)}
          onKeyDown={step}
        />
        {(hasQuery || senderFilter) && <output className={styles.time}>{counterText(state)}</output>}
      </div>
      <IconButton
        size="sm"
        aria-label="Older result"
        disabled={totalCount === 0 || (!isListing && currentIndex >= results.length - 1 && !hasMore)}
        onClick={() => void goOn(true)}
      >
        <ArrowUp />
      </IconButton>
      <IconButton
        size="sm"
        aria-label="Newer result"
        disabled={totalCount === 0 || (!isListing && currentIndex <= 0)}
        onClick={() => void goOn(false)}
      >
        <ArrowDown />
      </IconButton>
      {onPickSender && (
        <IconButton
          size="sm"
          aria-label="Search by member"
          active={senderFilter !== null}
          onClick={onPickSender}
        >
          <User />
        </IconButton>
      )}
      <IconButton
        size="sm"
        aria-label="Jump to date"
        active={isDatePickerOpen}
        disabled={hasQuery}
        onClick={() => search.toggleDatePicker()}
      >
        <Calendar />
      </IconButton>
      <IconButton size="sm" aria-label="Close search" onClick={onClose}>
        <Close />
      </IconButton>
      {isListing && <SearchResults search={search} results={results} loading={state.loading} />}
      {isDatePickerOpen && (
        <div ref={calendar} className={styles.calendar}>
          <MonthCalendar onSelect={(day) => void search.jumpToDate(day)} />
        </div>
      )}
    </search>
  );
}
