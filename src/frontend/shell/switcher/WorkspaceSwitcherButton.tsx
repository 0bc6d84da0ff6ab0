/*
 * Holds the state that decides which switcher dialog is open. The menu only reports what was
 * chosen: creating is a flag, editing is the id of the edited workspace, and deleting is a stage
 * kept by useWorkspaceDeletion. That stage shows the password prompt first and the animation
 * afterwards, so the two don't appear together. The edit and delete callbacks are passed only when
 * a workspace is selected and the user has the matching right.
 */
import { useState } from 'react';
import { CaretDown } from '../../foundation/icons';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { PasswordPromptDialog } from '../../foundation/ui';
import { OrganizationAvatar } from '../../workspace-kit/avatar';
import { createOrganization } from '../../workspace-kit/client';
import { useWorkspacePermissions } from '../../workspace-kit/permissions';
import { CreateWorkspaceDialog } from './CreateWorkspaceDialog';
import { DeletionAnimation } from './DeletionAnimation';
import { EditWorkspaceDialog } from './EditWorkspaceDialog';
import { useWorkspaceDeletion } from './useWorkspaceDeletion';
import styles from './WorkspaceSwitcherButton.module.css';
import { WorkspaceSwitcherMenu } from './WorkspaceSwitcherMenu';

/** Shows the selected workspace, and renders the switcher's menu and dialogs. */
export function WorkspaceSwitcherButton() {
  const workspace = useSelectedWorkspaceStore((state) => state.organization);
  const { canUpdateOrganization, isOwner } = useWorkspacePermissions();
  // Selecting a boolean rather than the list means that going from one invitation to two doesn't
  // re-render the button through this subscription.
  const hasInvitations = useOrganizationsStore((state) => state.workspaceInvitations.length > 0);
  const deletion = useWorkspaceDeletion();
  const [isCreating, setIsCreating] = useState(false);
  // An id, not a flag, so that an edit belongs to one workspace and can't carry over to the next
  // one selected.
  const [editedId, setEditedId] = useState<string | null>(null);
  // Setting state while rendering makes React render again at once, before the stale dialog is
  // shown. The null check ends the loop. If 'w1' is being edited and 'w2' becomes selected, the id
  // is cleared, and the dialog also stays closed when 'w1' is selected again.
  if (editedId !== null && editedId !== workspace?.id) setEditedId(null);

  return (
    <>
      <WorkspaceSwitcherMenu
        trigger={
          <button
            type="button"
            className={styles.button}
            aria-label="Switch Organization"
            aria-description={hasInvitations ? 'You have pending invitations' : undefined}
            title="Switch Organization"
          >
            {workspace ? (
              <OrganizationAvatar organization={workspace} size={20} />
            ) : (
              <span className={styles.noWorkspace}>Z</span>
            )}
            <span className={styles.name} dir="auto">
              {workspace?.name || 'Select Workspace'}
            </span>
            {hasInvitations && <span className={styles.invitations} />}
            <CaretDown size={14} className={styles.chevron} />
          </button>
        }
        onNewWorkspace={() => setIsCreating(true)}
        onEditWorkspace={workspace && canUpdateOrganization ? () => setEditedId(workspace.id) : undefined}
        onDeleteWorkspace={workspace && isOwner ? () => deletion.request(workspace) : undefined}
      />
      <CreateWorkspaceDialog
        open={isCreating}
        onClose={() => setIsCreating(false)}
        onCreateOrganization={createOrganization}
      />
      {workspace && (
        <EditWorkspaceDialog
          key={workspace.id}
          open={editedId !== null}
          onClose={() => setEditedId(null)}
          organization={workspace}
        />
      )}
      <PasswordPromptDialog
        open={deletion.stage === 'asking'}
        title="Confirm Workspace Deletion"
        description={`“${deletion.name}” will be deleted. Please enter your password to confirm deleting this workspace.`}
        errorMessage={deletion.error}
        busy={deletion.busy}
        onSubmit={deletion.submit}
        onClose={deletion.close}
      />
      {(deletion.stage === 'deleting' || deletion.stage === 'deleted') && (
        <DeletionAnimation
          itemName={deletion.name}
          isDeleted={deletion.stage === 'deleted'}
          onAnimationComplete={deletion.close}
        />
      )}
    </>
  );
}
