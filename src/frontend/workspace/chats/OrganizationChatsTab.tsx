/*
 * Combines the toolbar, the chat grid and the add dialogs of a workspace's chat tab. The search
 * field, the sort mode and the dashboard's health filter are merged into one query for the grid,
 * which starts afresh when any of them changes. The toolbar buttons only set which dialog is open;
 * the dialogs themselves are rendered next to the grid.
 */
import { memo, useState } from 'react';
import { Add, AddGroupChat } from '../../foundation/icons';
import { useDashboardTabsStore } from '../../foundation/stores';
import { Button, Checkbox } from '../../foundation/ui';
import { useWorkspacePermissions } from '../../workspace-kit/permissions';
import { HealthFilterPill, TabToolbar, useSearchField } from '../common';
import { type ChatDialog, ChatDialogs } from './ChatDialogs';
import { OrgChatGrid } from './OrgChatGrid';
import type { SortMode } from './orgChats';

const SORT_MODE_KEY = 'orgChats:sortMode';

/**
 * Remembers the choice in session storage, so it survives a remount of the tab. The stored value
 * is read once, on mount; anything but 'subgroup', including no value, means 'position'.
 */
function useSortMode(): [SortMode, (mode: SortMode) => void] {
  const [mode, setMode] = useState<SortMode>(() =>
    sessionStorage.getItem(SORT_MODE_KEY) === 'subgroup' ? 'subgroup' : 'position',
  );
  const choose = (next: SortMode) => {
    setMode(next);
    sessionStorage.setItem(SORT_MODE_KEY, next);
  };
  return [mode, choose];
}

/** All group chats of a workspace, by recent activity or by subgroup. */
export const OrganizationChatsTab = memo(function OrganizationChatsTab({ orgId }: { orgId: string }) {
  const { canCreateGroupChat, canImportGroupChat } = useWorkspacePermissions();
  // The filter lives in the dashboard's store, not in this tab. Here it can only be cleared,
  // through the pill that is shown while it is active.
  const isFiltered = useDashboardTabsStore((state) => state.healthFilters.chats === 'non_admin_chats');
  const clearHealthFilter = useDashboardTabsStore((state) => state.clearHealthFilter);
  const { field, query: searchQuery } = useSearchField('Search chats by name');
  const [sortMode, setSortMode] = useSortMode();
  const [dialog, setDialog] = useState<ChatDialog | null>(null);

  // Creating and importing are separate permissions, so either button can appear alone; with
  // neither, the toolbar gets no actions.
  return (
    <>
      <TabToolbar
        actions={
          (canCreateGroupChat || canImportGroupChat) && (
            <>
              {canCreateGroupChat && (
                <Button size="lg" icon={<Add />} onClick={() => setDialog('create')}>
                  Create Chat
                </Button>
              )}
              {canImportGroupChat && (
                <Button
                  size="lg"
                  variant="secondary"
                  icon={<AddGroupChat />}
                  onClick={() => setDialog('import')}
                >
                  Import Chats
                </Button>
              )}
            </>
          )
        }
        search={field}
        trailing={
          <>
            {isFiltered && (
              <HealthFilterPill onClear={() => clearHealthFilter('chats')}>
                Without admin access
              </HealthFilterPill>
            )}
            <Checkbox
              variant="pill"
              label="Subgrouping"
              checked={sortMode === 'subgroup'}
              onChange={(checked) => setSortMode(checked ? 'subgroup' : 'position')}
            />
          </>
        }
      />
      <OrgChatGrid
        query={{ orgId, sortMode, searchQuery, membershipFilter: isFiltered ? 'non_admin' : undefined }}
        emptyText={
          searchQuery ? 'No chats matched your search.' : 'Create or import group chats to manage them'
        }
      />
      <ChatDialogs orgId={orgId} open={dialog} onClose={() => setDialog(null)} />
    </>
  );
});
