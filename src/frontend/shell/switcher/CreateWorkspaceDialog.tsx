/*
 * Checks a new workspace's name before it is saved. A submitted name is trimmed and compared with
 * the organizations already in the store; a clash is reported through the save's own error, and a
 * free name goes on to its run.
 */
import { normalizeName } from '../../../shared/fold';
import { useOrganizationsStore } from '../../foundation/stores';
import type { EntityDetailsValues } from '../../workspace-kit/entity-details';
import { useWorkspaceSave } from './useWorkspaceSave';
import { WorkspaceForm } from './WorkspaceForm';

interface CreateWorkspaceDialogProps {
  open: boolean;
  onClose(): void;
  /** Resolves once the workspace exists. */
  onCreateOrganization(values: EntityDetailsValues): Promise<void>;
}

export function CreateWorkspaceDialog({ open, onClose, onCreateOrganization }: CreateWorkspaceDialogProps) {
  const save = useWorkspaceSave(
    { open, onClose },
    onCreateOrganization,
    'Failed to create workspace. Please try again.',
  );

  function submit(values: EntityDetailsValues): void {
    const name = values.name.trim();
    // The list is read at submit time, so the dialog doesn't subscribe to the store. Both names
    // pass through normalizeName, and a missing name counts as empty.
    const isTaken = useOrganizationsStore
      .getState()
      .organizations.some((other) => normalizeName(other.name ?? '') === normalizeName(name));
    if (isTaken) save.setError(`An organization named "${name}" already exists.`);
    else save.run({ ...values, name });
  }

  return (
    open && <WorkspaceForm onSubmit={submit} onCancel={onClose} isLoading={save.busy} error={save.error} />
  );
}
