/*
 * Lets the user find a member of the chat by typing and hands the chosen one to the caller. The
 * text goes through a paused search whose outcome carries the query it belongs to. Comparing that
 * query with the current text tells whether the list is up to date, and a failure arrives as an
 * ordinary outcome with a sentence to show.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { telegramFailure } from '../../../shared/telegram-failures';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { Close, Search } from '../../foundation/icons';
import { useAnnouncement, useSearch } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { IconButton } from '../../foundation/ui';
import styles from './search.module.css';
import { searchMembers } from './searchMembers';

interface MemberPickerProps {
  chat: Td.chat;
  onSelect(member: Td.user): void;
  onCancel(): void;
}

const TYPING_PAUSE_MS = 200;

/** Replaces the search field while the user chooses whose messages to search. */
export function MemberPicker({ chat, onSelect, onCancel }: MemberPickerProps) {
  const [text, setText] = useState('');
  const { members, failure, isSearching } = useMemberSearch(chat, text);
  // Requires a finished search, no failure and a text that is not blank, so neither an outdated
  // list nor an untouched field claims that nobody exists.
  const hasFoundNobody = !isSearching && !failure && text.trim() !== '' && members.length === 0;
  // The focus stays in the field, so the empty result is announced as well as shown.
  useAnnouncement(hasFoundNobody ? 'Nobody found' : null);

  return (
    <search
      className={styles.bar}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        // Marks the key as handled, so that Escape cancels only the member search and handlers
        // that respect this leave the surrounding view open.
        event.preventDefault();
        onCancel();
      }}
    >
      <div className={styles.field}>
        <Search size={16} />
        <input
          // biome-ignore lint/a11y/noAutofocus: the user has just asked for this field
          autoFocus
          aria-label="Search members"
          placeholder="Search members..."
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </div>
      <IconButton size="sm" aria-label="Cancel member search" onClick={onCancel}>
        <Close />
      </IconButton>
      <div className={styles.dropdown}>
        {members.map((member) => (
          <button key={member.id} type="button" className={styles.entry} onClick={() => onSelect(member)}>
            <AvatarTelegram user={member} size={28} />
            <bdi className={styles.name}>{fullName(member)}</bdi>
          </button>
        ))}
        {isSearching && <p className={styles.hint}>Searching...</p>}
        {!isSearching && failure && (
          <p className={styles.hint} role="alert">
            {failure}
          </p>
        )}
        {hasFoundNobody && <p className={styles.hint}>No members found</p>}
      </div>
    </search>
  );
}

/**
 * Only missing rights get a specific sentence, because trying again would not help there; other
 * errors share the general one.
 */
const describeFailure = (error: unknown): string =>
  telegramFailure(error) === 'insufficient_rights'
    ? 'Only administrators can search by member here'
    : "Couldn't search the members";

/** The previous members stay until the new ones arrive or the search fails. */
function useMemberSearch(chat: Td.chat, text: string) {
  // Failures are caught in here and returned as a value, so they replace the previous outcome: the
  // old members vanish and the error is shown in their place.
  const found = useSearch(text, TYPING_PAUSE_MS, async (query) => {
    try {
      // The query travels with the members so that the comparison below can recognise an outcome
      // that belongs to earlier text.
      return { query, members: await searchMembers(chat, query), failure: null };
    } catch (error) {
      logFailure('Member search failed:', error);
      return { query, members: [], failure: describeFailure(error) };
    }
  });
  // If the text is "ann" while the last outcome is for "an", its members are still listed and
  // isSearching is true. Before the first outcome, the missing query differs from even an empty
  // text, so that counts as searching too.
  return {
    members: found?.members ?? [],
    failure: found?.failure,
    isSearching: found?.query !== text,
  };
}
