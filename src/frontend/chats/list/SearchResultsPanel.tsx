/*
 * Draws the results of a chat search in up to three titled sections, or a short notice if there
 * are none. The three inputs are flattened into one keyed array, which `useSteadyList` steadies as
 * a whole, and only then are the rows split by section again. A press on a local chat goes to
 * `handleChatSelect`, while a press on any other result goes to `onSearchResultSelect`.
 */
import { Fragment, useMemo, useRef } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramEntitySearchItem } from '../../../shared/telegram-records';
import { Search } from '../../foundation/icons';
import { EmptyState, Gap, isGone, rowListProps, useSteadyList } from '../../foundation/ui';
import { chatOfSummary } from '../catalog';
import { ChatListItemBase, type ListDensity, PersonResultRow } from '../row';
import styles from './ChatList.module.css';
import type { SearchSections } from './searchSections';

interface SearchResultsPanelProps extends SearchSections {
  selectedChatId?: number | null;
  selectedChatList: Td.ChatList;
  density?: ListDensity;
  handleChatSelect(chatId: number, chat: Td.chat): void;
  onSearchResultSelect?(item: TelegramEntitySearchItem): Promise<void> | void;
}

/** More than a search returns. Before the first results, a short text may match thousands of loaded chats. */
const MAX_LOCAL_ROWS = 50;

/**
 * Local chats have only `chat`, people have only `found`, and the chats between them have both.
 * `drawResult` chooses the row by this, and its `chat!` relies on it.
 */
interface Result {
  key: string;
  section: 'Local chats' | 'Chats and channels' | 'People';
  chat?: Td.chat;
  found?: TelegramEntitySearchItem;
}

const SECTIONS: readonly Result['section'][] = ['Local chats', 'Chats and channels', 'People'];

/**
 * The prefixes keep the keys apart: local chat 5 is `5`, a found chat 5 is `found-5` and person 5
 * is `user-5`. A chat that moves between the first two sections therefore counts as another row.
 */
const resultsOf = ({ localChats, chatResults, peopleResults }: SearchSections): Result[] => [
  ...localChats
    .slice(0, MAX_LOCAL_ROWS)
    .map((chat) => ({ key: `${chat.id}`, section: 'Local chats' as const, chat })),
  ...chatResults.map((found) => ({
    key: `found-${found.chatId}`,
    section: 'Chats and channels' as const,
    chat: chatOfSummary(found.chat),
    found,
  })),
  ...peopleResults.map((found) => ({ key: `user-${found.userId}`, section: 'People' as const, found })),
];

export function SearchResultsPanel({
  localChats,
  chatResults,
  peopleResults,
  selectedChatId,
  selectedChatList,
  density = 'comfortable',
  handleChatSelect,
  onSearchResultSelect,
}: SearchResultsPanelProps) {
  const list = useRef<HTMLElement>(null);
  const current = useMemo(
    () => resultsOf({ localChats, chatResults, peopleResults }),
    [localChats, chatResults, peopleResults],
  );
  // What Telegram finds later must not push away what somebody is about to press.
  const results = useSteadyList(current, list, ({ key }) => key);
  // This return must stay below the hooks, which React needs to run in the same order on each
  // render.
  if (results.length === 0)
    return <EmptyState compact icon={<Search size={24} />} title="No results found." />;

  const rowProps = { selectedChatId: selectedChatId ?? 0, chatList: selectedChatList, density };
  const drawResult = ({ chat, found }: Result) => {
    if (found?.entityType === 'user')
      return <PersonResultRow item={found} density={density} onSelect={onSearchResultSelect} />;
    if (!found) return <ChatListItemBase {...rowProps} chat={chat!} handleChatSelect={handleChatSelect} />;
    // Only an explicit `isMember === false` turns the context menu off; an undefined value leaves
    // it on.
    return (
      <ChatListItemBase
        {...rowProps}
        chat={chat!}
        subtitle={found.username ? `@${found.username}` : undefined}
        hideArchive
        hideAddToFolder
        disableContextMenu={found.isMember === false}
        handleChatSelect={() => void onSearchResultSelect?.(found)}
      />
    );
  };
  return (
    <section ref={list} aria-label="Search results" className={styles.results} {...rowListProps}>
      {SECTIONS.map((section) => {
        // Filtering keeps the steadied order within a section, and a section without rows gets no
        // header.
        const rows = results.filter((result) => result.section === section);
        if (rows.length === 0) return null;
        return (
          <div key={section}>
            <h3 className={styles.header}>{section}</h3>
            {rows.map((result) =>
              isGone(result) ? (
                <Gap key={result.key}>{drawResult(result)}</Gap>
              ) : (
                <Fragment key={result.key}>{drawResult(result)}</Fragment>
              ),
            )}
          </div>
        );
      })}
    </section>
  );
}
SearchResultsPanel.displayName = 'SearchResultsPanel';
