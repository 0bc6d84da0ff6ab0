import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { CoalescingTimer, systemClock } from '../../../shared/concurrency';
import type { ChatListFilters, ChatListKey } from '../../../shared/telegram-records';
import { onProjectionChange } from '../../telegram/data';
import { chatOfSummary } from '../catalog';
import { type ChatGroup, type ChatGroupRow, isPerson } from './chatGroup';
import { UNGROUPED_ID, WORKSPACE_ID, WorkspaceSections } from './workspaceSections';

interface WorkspaceGroupedChatsOptions {
  enabled: boolean;
  /** Whether there is one section per subgroup instead of a single one. */
  grouped?: boolean;
  listKey: ChatListKey;
  filters: Omit<ChatListFilters, 'subgroupId'>;
  subgroups: readonly { id: string; name: string }[];
  /** When this value changes, the loaded rows are reloaded. */
  membershipRevision?: unknown;
  openChatId?: number | null;
}

const CHANGE_BATCH_MS = 100;
const CATEGORIES_OF_PEOPLE = ['all', 'direct_messages', 'bots'];

/** A workspace's chats and people as the sections of a list. Each section loads when it becomes visible. */
export function useWorkspaceGroupedChats({
  enabled,
  grouped = true,
  listKey,
  filters: { category, classification, workspaceId },
  subgroups,
  membershipRevision,
  openChatId,
}: WorkspaceGroupedChatsOptions): ChatGroup[] {
  const isLive = enabled && Boolean(workspaceId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a list that was not followed starts from nothing.
  const sections = useMemo(
    () => new WorkspaceSections({ grouped, listKey, filters: { category, classification, workspaceId } }),
    [isLive, grouped, listKey, category, classification, workspaceId],
  );

  useEffect(() => {
    if (!isLive) return;
    const timer = new CoalescingTimer(systemClock, CHANGE_BATCH_MS, () => void sections.reload());
    const isUnread = category === 'unread';
    const unsubscribe = onProjectionChange(
      {
        chatsChanged: true,
        listsChanged: listKey,
        usersChanged: CATEGORIES_OF_PEOPLE.includes(category ?? 'all'),
        unreadCountsChanged: isUnread,
        forumTopicsChanged: true,
        supergroupsChanged: isUnread,
      },
      () => timer.schedule(),
    );
    return () => {
      unsubscribe();
      timer.cancel();
      sections.stop();
    };
  }, [isLive, sections, listKey, category]);

  useEffect(() => sections.setOpenChat(openChatId ? String(openChatId) : undefined), [sections, openChatId]);

  const subgroupIds = subgroups.map(({ id }) => id).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: other subgroups or memberships mean other rows.
  useEffect(() => {
    if (isLive) void sections.reload();
  }, [isLive, sections, subgroupIds, membershipRevision]);

  const { pages, counts, countsError } = useStore(sections.store);
  return useMemo(() => {
    const groupOf = (id: string, title: string): ChatGroup => {
      const held = pages[id];
      const rows = (held?.rows ?? []).map(
        (item): ChatGroupRow => (item.entityType === 'chat' ? chatOfSummary(item.chat) : item),
      );
      const totalCount = counts ? (counts[id] ?? 0) : undefined;
      return {
        id,
        title,
        rows,
        chats: rows.flatMap((row) => (isPerson(row) ? [] : row)),
        totalCount,
        // Not set for a mere reload: its status row would push the next section down with every message.
        isLoading: held?.pending === 'first' || held?.pending === 'more' || (!counts && !countsError),
        error: held?.error
          ? 'Could not load chats'
          : countsError
            ? 'Could not load subgroup counts'
            : undefined,
        hasMore: held?.loaded ? held.hasMore : Boolean(totalCount),
        onLoadMore: () => sections.loadMore(id),
      };
    };
    if (!grouped) return [groupOf(WORKSPACE_ID, '')];
    const groups = subgroups.map(({ id, name }) => groupOf(id, name));
    if (counts?.[UNGROUPED_ID]) return [...groups, groupOf(UNGROUPED_ID, 'Uncategorized')];
    // Without any section, the list could not show that it is loading, has failed or is empty.
    return groups.length > 0 ? groups : [groupOf(UNGROUPED_ID, '')];
  }, [sections, grouped, subgroups, pages, counts, countsError]);
}
