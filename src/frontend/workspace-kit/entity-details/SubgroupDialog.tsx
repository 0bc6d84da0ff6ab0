/*
 * Creates a subgroup or edits an existing one, depending on whether `subgroup` is given. The
 * shared dialog collects the values; `submit` then checks the name against the other active
 * subgroups and starts the request. Failures come back to the dialog through the action's `error`,
 * and success closes it.
 */
import { normalizeName } from '../../../shared/fold';
import type { Subgroup } from '../../../shared/workspace-records';
import { useAsyncAction } from '../../foundation/kit';
import { activeSubgroupsOf, useOrganizationsStore, useUserStore } from '../../foundation/stores';
import { createSubgroupWithDefaults, updateSubgroupDetails } from '../client';
import { EntityDetailsDialog } from './EntityDetailsDialog';
import type { EntityDetailsChanges, EntityDetailsValues } from './useEntityDetailsForm';

interface SubgroupDialogProps {
  open: boolean;
  onClose(): void;
  /** The subgroup to edit; without it, a new one is created. */
  subgroup?: Subgroup | null;
  organizationId?: string | null;
}

export function SubgroupDialog({ open, ...props }: SubgroupDialogProps) {
  // The form reads its initial data once, so it is mounted afresh on each opening, and the key
  // remounts it when another subgroup is passed while it is open.
  return open ? <SubgroupForm key={props.subgroup?.id ?? props.organizationId} {...props} /> : null;
}

function SubgroupForm({ onClose, subgroup, organizationId }: Omit<SubgroupDialogProps, 'open'>) {
  const save = useAsyncAction(
    (orgId: string, details: EntityDetailsValues, changes: EntityDetailsChanges) =>
      subgroup
        ? updateSubgroupDetails(orgId, subgroup.id, changes)
        : createSubgroupWithDefaults(orgId, details),
    {
      describeError: `Failed to ${subgroup ? 'update' : 'create'} team. Please try again.`,
      done: subgroup ? 'Subgroup saved' : 'Subgroup created',
      onSuccess: () => onClose(),
    },
  );

  function submit(values: EntityDetailsValues, changes: EntityDetailsChanges): void {
    // When editing, the subgroup's own workspace takes precedence over the prop.
    const orgId = subgroup?.organizationId ?? organizationId;
    // The form passes the name as typed, so it is trimmed here, before both the comparison and the
    // request.
    const name = values.name.trim();
    const isTaken = activeSubgroupsOf(useOrganizationsStore.getState(), orgId).some(
      (other) => other.id !== subgroup?.id && normalizeName(other.name) === normalizeName(name),
    );
    // An untouched name stays out of the changes; adding it here would overwrite a rename made
    // elsewhere in the meantime.
    if (!orgId || !useUserStore.getState().user_id) save.setError('Missing organization or user information');
    else if (isTaken) save.setError(`A team with the name "${name}" already exists in this organization.`);
    else save.run(orgId, { ...values, name }, changes.name === undefined ? changes : { ...changes, name });
  }

  return (
    <EntityDetailsDialog
      type="subgroup"
      allowImageUpload={false}
      initialData={{
        name: subgroup?.name,
        avatar_type: subgroup?.avatarType,
        avatar_color: subgroup?.avatarColor,
        avatar_icon: subgroup?.avatarIcon,
      }}
      isLoading={save.busy}
      error={save.error}
      onSubmit={submit}
      onCancel={onClose}
    />
  );
}
