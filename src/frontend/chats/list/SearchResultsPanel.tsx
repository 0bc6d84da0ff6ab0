import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramEntitySearchItem } from '../../../shared/telegram-records';
import { Search } from '../../foundation/icons';
import { EmptyState, rowListProps } from '../../foundation/ui';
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
  if (localChats.length + chatResults.length + peopleResults.length === 0)
    return <EmptyState compact icon={<Search size={24} />} title="No results found." />;

  const rowProps = { selectedChatId: selectedChatId ?? 0, chatList: selectedChatList, density };
  return (
    <section aria-label="Search results" className={styles.results} {...rowListProps}>
      <ResultSection title="Local chats">
        {localChats.slice(0, MAX_LOCAL_ROWS).map((chat) => (
          <ChatListItemBase key={chat.id} {...rowProps} chat={chat} handleChatSelect={handleChatSelect} />
        ))}
      </ResultSection>
      <ResultSection title="Chats and channels">
        {chatResults.map((item) => (
          <ChatListItemBase
            key={item.chatId}
            {...rowProps}
            chat={chatOfSummary(item.chat)}
            subtitle={item.username ? `@${item.username}` : undefined}
            hideArchive
            hideAddToFolder
            disableContextMenu={item.isMember === false}
            handleChatSelect={() => void onSearchResultSelect?.(item)}
          />
        ))}
      </ResultSection>
      <ResultSection title="People">
        {peopleResults.map((item) => (
          <PersonResultRow key={item.userId} item={item} density={density} onSelect={onSearchResultSelect} />
        ))}
      </ResultSection>
    </section>
  );
}
SearchResultsPanel.displayName = 'SearchResultsPanel';

function ResultSection({ title, children }: { title: string; children: ReactNode[] }) {
  if (children.length === 0) return null;
  return (
    <div>
      <h3 className={styles.header}>{title}</h3>
      {children}
    </div>
  );
}
