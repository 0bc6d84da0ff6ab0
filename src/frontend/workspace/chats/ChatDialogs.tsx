/*
 * Shows the dialog that `open` names, or nothing when it is null. Importing hands the workspace
 * and optional subgroup to the onboarding wizard. Creating uses a dialog that searches colleagues
 * of this workspace only and creates the chat in the same place. The parent owns `open` and has to
 * change it in `onClose`.
 */
import type { Subgroup } from '../../../shared/workspace-records';
import { createWorkspaceChat } from '../../workspace-kit/client';
import { CreateGroupChatDialog } from '../../workspace-kit/create-chat';
import { ChatOnboardingWizard } from '../../workspace-kit/onboarding';
import { useSubgroupPermissions, useWorkspacePermissions } from '../../workspace-kit/permissions';
import { searchColleagues } from '../../workspace-kit/picking';

export type ChatDialog = 'create' | 'import';

interface ChatDialogsProps {
  orgId: string;
  /** The subgroup to add the chats to; without it, they are added to the workspace only. */
  subgroup?: Subgroup;
  open: ChatDialog | null;
  onClose(): void;
}

/** The two ways to add chats to a workspace or subgroup: create a new one, or pick existing ones. */
export function ChatDialogs({ orgId, subgroup, open, onClose }: ChatDialogsProps) {
  // Both hooks run on every render, as React requires; the subgroup, if given, decides which
  // result counts.
  const inSubgroup = useSubgroupPermissions(subgroup);
  const inWorkspace = useWorkspacePermissions();
  const mayAdd = subgroup ? inSubgroup.canCreateChat : inWorkspace.canCreateGroupChat;
  // While permissions are still loading, the create dialog is not blocked, so a right that is
  // merely not known yet is not reported as lost.
  const isChecking = subgroup ? inSubgroup.permissionsLoading : inWorkspace.permissionsLoading;
  if (open === 'import') {
    return (
      <ChatOnboardingWizard
        organization_id={orgId}
        subgroup={subgroup}
        onSubmitSucceeded={onClose}
        onClose={onClose}
      />
    );
  }
  if (open !== 'create') return null;
  return (
    <CreateGroupChatDialog
      destination={`${orgId}:${subgroup?.id}`}
      title="Create Group Chat"
      memberSelectionTitle="Add Members"
      memberSelectionDescription={
        subgroup
          ? 'Select members to add to this new chat.'
          : 'Search and select members to add to this new chat.'
      }
      memberSelectionSubmitLabel="Create"
      searchColleagues={(text) => searchColleagues([orgId], text)}
      blockedReason={mayAdd || isChecking ? null : 'You no longer have permission to add chats here.'}
      onCreate={(title, description) =>
        createWorkspaceChat({ organizationId: orgId, subgroupId: subgroup?.id, title, description })
      }
      onClose={onClose}
    />
  );
}
