/*
 * Lays out the chats of one query as a grid of cards, with section headers when sorted by
 * subgroup. A controller created per query supplies the sections, which are flattened into cells;
 * the visible range reported by the grid then tells the controller which section needs its next
 * page. The chosen chat is held one level above the controller, so the information panel outlives
 * a change of query.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { ChevronRight } from '../../foundation/icons';
import { Button } from '../../foundation/ui';
import {
  CardGrid,
  type CellGroup,
  type GridCell,
  type GridMetrics,
  type VisibleRange,
  WorkspaceList,
} from '../common';
import { ChatInfoDialog } from './ChatInfoDialog';
import styles from './chats.module.css';
import type { OrgChatPageItem } from './orgChatItems';
import { type OrgChatSection, OrgChatsController, type OrgChatsQuery } from './orgChats';
import { WorkspaceChatRow } from './WorkspaceChatRow';

const METRICS: GridMetrics = { minColumnWidth: 370, rowHeight: 124 };
/** A section's next page is loaded once one of its last this many chats is laid out. */
const PREFETCH_CHATS = 10;

/**
 * A cell without an `item` is a section header. `remaining` counts the chats from this one to the
 * end of the loaded rows, itself included: with 50 rows it runs from 50 down to 1.
 */
type Cell = GridCell & { section: OrgChatSection; item?: OrgChatPageItem; remaining: number };

function groupsOf(
  sections: readonly OrgChatSection[],
  { sortMode, searchQuery }: OrgChatsQuery,
): CellGroup<Cell>[] {
  return sections.flatMap((section) => {
    const { key, rows, expanded } = section;
    // A search hides sections without matches; otherwise an empty section keeps its header.
    if (searchQuery && rows.length === 0) return [];
    const cards = expanded
      ? rows.map((item, index) => ({
          key: `${key}:${item.chatId}`,
          section,
          item,
          remaining: rows.length - index,
        }))
      : [];
    if (sortMode === 'position') return { key, cells: cards };
    // The infinite `remaining` keeps a header from ever asking for a page.
    return { key, cells: [{ key, isHeader: true, section, remaining: Number.POSITIVE_INFINITY }, ...cards] };
  });
}

interface OrgChatGridProps {
  query: OrgChatsQuery;
  /** Shown when there are no chats. */
  emptyText: string;
  /** Called after the user was taken to a chat. */
  onNavigateToChat?(): void;
}

/** The chats of a query as cards, and the panel that a card opens. A new query starts at the top. */
export function OrgChatGrid(props: OrgChatGridProps) {
  // Kept when the query changes: a search that takes effect just after a click must not close the panel.
  const [chosen, setChosen] = useState<OrgChatPageItem | null>(null);
  // The serialized query is the key, so a new object with equal contents keeps the list, while a
  // changed field remounts it with a new controller.
  return <ChatsOfQuery key={JSON.stringify(props.query)} {...props} chosen={chosen} setChosen={setChosen} />;
}

interface ChatsOfQueryProps extends OrgChatGridProps {
  /** The chat whose information panel is open. */
  chosen: OrgChatPageItem | null;
  setChosen(item: OrgChatPageItem | null): void;
}

function ChatsOfQuery({
  query: givenQuery,
  emptyText,
  onNavigateToChat,
  chosen,
  setChosen,
}: ChatsOfQueryProps) {
  // Fixed for the life of the mount. Parents pass a fresh object on each render, which would
  // otherwise rebuild the groups every time.
  const [query] = useState(givenQuery);
  const [controller] = useState(() => new OrgChatsController(query));
  // `start` returns its own cleanup, which the effect runs on unmount.
  useEffect(() => controller.start(), [controller]);
  const sections = useSyncExternalStore(controller.subscribe, controller.getSections);
  const groups = useMemo(() => groupsOf(sections, query), [sections, query]);
  const cells = useMemo(() => groups.flatMap((group) => group.cells), [groups]);

  // `endIndex` is inclusive, hence the + 1. If several sections in view are near their end, only
  // the last one is asked for more in this call.
  const prefetch = ({ startIndex, endIndex }: VisibleRange) => {
    const nearEnd = cells
      .slice(startIndex, endIndex + 1)
      .findLast(({ section, remaining }) => section.hasMore && remaining <= PREFETCH_CHATS);
    if (nearEnd) controller.loadMore(nearEnd.section.key);
  };

  const renderCell = ({ section, item }: Cell) =>
    item ? (
      <WorkspaceChatRow
        orgId={query.orgId}
        item={item}
        offersDetach={query.subgroupId !== undefined}
        onOpenInfo={setChosen}
      />
    ) : (
      <SectionHeader
        section={section}
        onToggle={controller.toggleSubgroupExpanded}
        onRetry={controller.retry}
      />
    );

  // Prefers the listed version of the chosen chat, so that the open panel follows updates. The
  // item that was clicked serves once the chat has left the cells, for example when its section is
  // collapsed.
  const shown = chosen && (cells.find(({ item }) => item?.chatId === chosen.chatId)?.item ?? chosen);
  // Headers count as cells, so with subgroup sorting the empty text appears only when no section
  // is left to show.
  return (
    <>
      <WorkspaceList
        orgId={query.orgId}
        noun="group chats"
        isEmpty={cells.length === 0}
        loading={sections.length === 0 || sections.some(({ loaded }) => !loaded)}
        error={sections.find(({ error }) => error)?.error}
        onRetry={controller.refresh}
        none={{ icon: '💬', title: 'No group chats found', description: emptyText }}
      >
        <CardGrid
          label="Group chats"
          groups={groups}
          metrics={METRICS}
          renderCell={renderCell}
          onRange={prefetch}
        />
      </WorkspaceList>
      {shown && (
        <ChatInfoDialog item={shown} onClose={() => setChosen(null)} onNavigateToChat={onNavigateToChat} />
      )}
    </>
  );
}

interface SectionHeaderProps {
  section: OrgChatSection;
  onToggle(key: string): void;
  onRetry(key: string): void;
}

/**
 * Offers a retry only for an open section that failed before it had any rows; a failure after that
 * leaves its cards without a message here.
 */
function SectionHeader({ section, onToggle, onRetry }: SectionHeaderProps) {
  const { key, label, expanded, unreadCount, rows, error } = section;
  return (
    <div className={styles.sectionRow}>
      <button type="button" className={styles.section} aria-expanded={expanded} onClick={() => onToggle(key)}>
        <ChevronRight size={16} />
        <span className={styles.line}>{label}</span>
        {unreadCount > 0 && <span className={styles.unread}>({unreadCount})</span>}
      </button>
      {expanded && rows.length === 0 && Boolean(error) && (
        <>
          <span role="alert" className={styles.error}>
            Could not load these chats.
          </span>
          <Button size="sm" variant="secondary" onClick={() => onRetry(key)}>
            Retry
          </Button>
        </>
      )}
    </div>
  );
}
