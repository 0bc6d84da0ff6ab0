/*
 * Edits the avatar of an existing workspace in the shared details dialog. The organization's
 * camelCase fields become the form's initial values, and on submit only the changes are sent,
 * while the full values are ignored. Pending and failed saves come back through the save hook.
 */
import type { Organization } from '../../../shared/workspace-records';
import { DEFAULT_WORKSPACE_AVATAR, updateOrganizationAvatar } from '../../workspace-kit/client';
import {
  type EntityDetailsChanges,
  EntityDetailsDialog,
  type EntityDetailsValues,
} from '../../workspace-kit/entity-details';
import { useWorkspaceSave } from './useWorkspaceSave';

interface EditWorkspaceDialogProps {
  open: boolean;
  onClose(): void;
  organization: Organization;
}

export function EditWorkspaceDialog({ open, onClose, organization }: EditWorkspaceDialogProps) {
  const save = useWorkspaceSave(
    { open, onClose },
    (_values: EntityDetailsValues, changes: EntityDetailsChanges) =>
      updateOrganizationAvatar(organization.id, changes),
    'Failed to update workspace. Please try again.',
  );
  // This must stay below the hook call, since hooks have to run on each render. Returning null
  // unmounts the form, so reopening starts from the organization's current fields.
  if (!open) return null;
  return (
    <EntityDetailsDialog
      type="organization"
      initialData={{
        name: organization.name,
        avatar_type: organization.avatarType,
        avatar_color: organization.avatarColor || DEFAULT_WORKSPACE_AVATAR.avatar_color,
        avatar_icon: organization.avatarIcon,
        avatar_image: organization.avatarImage,
      }}
      isLoading={save.busy}
      error={save.error}
      onSubmit={save.run}
      onCancel={onClose}
    />
  );
}
