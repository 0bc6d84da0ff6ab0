import { Dialog } from '../../foundation/ui';
import { EntityFields } from './EntityFields';
import { type EntityDetailsOptions, useEntityDetailsForm } from './useEntityDetailsForm';

interface EntityDetailsDialogProps extends EntityDetailsOptions {
  onCancel(): void;
  titleOverride?: string;
  /** Shown below the title when creating. */
  description?: string;
  submitLabel?: string;
}

const headings = {
  subgroup: { create: 'Create Subgroup', edit: 'Edit Subgroup', editSubtitle: 'Update your team details' },
  organization: {
    create: 'Create a Workspace',
    edit: 'Edit Workspace',
    editSubtitle: 'Update your workspace details',
  },
  chat: { create: 'New Group Chat', edit: 'Edit Chat', editSubtitle: 'Update your chat details' },
};

const fieldLabels = { type: 'Avatar Type', color: 'Colors', icon: 'Choose Icon', image: 'Upload Image' };

/** Edits if there is an initial name, and creates otherwise. Open while mounted. */
export function EntityDetailsDialog({
  onCancel,
  titleOverride,
  description,
  submitLabel = 'Save',
  ...options
}: EntityDetailsDialogProps) {
  const form = useEntityDetailsForm(options);
  const heading = headings[form.type];
  const isEdit = Boolean(options.initialData?.name);
  return (
    <Dialog
      isOpen
      disableOutsideClose
      holdWhileBusy
      title={titleOverride ?? (isEdit ? heading.edit : heading.create)}
      description={isEdit ? heading.editSubtitle : description}
      error={form.error}
      busy={options.isLoading}
      busyLabel="Saving..."
      submitLabel={submitLabel}
      submitDisabled={!form.canSave}
      onSubmit={form.save}
      onClose={onCancel}
    >
      <EntityFields form={form} labels={{ ...fieldLabels, picture: `${form.type} avatar` }} />
    </Dialog>
  );
}
