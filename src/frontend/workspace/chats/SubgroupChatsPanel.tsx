/*
 * Shows one subgroup's chats through the shared grid, and words the empty text by whether the
 * viewer may create or import chats there.
 */
import type { Subgroup } from '../../../shared/workspace-records';
import { useSubgroupPermissions } from '../../workspace-kit/permissions';
import { OrgChatGrid } from './OrgChatGrid';

interface SubgroupChatsPanelProps {
  subgroup: Subgroup;
  /** Called after the user was taken to a chat. */
  onNavigateToChat(): void;
}

/** The group chats of one subgroup. */
export function SubgroupChatsPanel({ subgroup, onNavigateToChat }: SubgroupChatsPanelProps) {
  const { canCreateChat, canImportChat } = useSubgroupPermissions(subgroup);
  // Sorting by position leaves out section headers, and the subgroup id makes each card offer
  // detaching.
  return (
    <OrgChatGrid
      query={{ orgId: subgroup.organizationId, sortMode: 'position', subgroupId: subgroup.id }}
      emptyText={
        canCreateChat || canImportChat
          ? 'Create or add group chats to manage them'
          : 'You are unable to manage chats in this subgroup'
      }
      onNavigateToChat={onNavigateToChat}
    />
  );
}
