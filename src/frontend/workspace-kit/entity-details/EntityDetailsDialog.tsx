/*
 * Shows one dialog for creating or editing a subgroup, a workspace or a chat. The options go
 * unchanged to the form hook, which holds the values, the errors and the right to save; the avatar
 * preview, the name field and the choices all read and write that one form object. The caller
 * keeps control of saving through `isLoading` and `error`.
 */
import { Alert, Dialog, SpokenText } from '../../foundation/ui';
import { AvatarChoices, EntityAvatar, EntityNameField } from './EntityFields';
import { type EntityDetailsOptions, useEntityDetailsForm } from './useEntityDetailsForm';

interface EntityDetailsDialogProps extends EntityDetailsOptions {
  onCancel(): void;
  /**
   * Replaces the heading in both modes, whereas `description` is used only when creating.
   */
  titleOverride?: string;
  /** For screen readers, when creating. */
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

const choiceLabels = { type: 'Avatar Type', color: 'Colors', icon: 'Choose Icon', image: 'Upload Image' };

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
  // An empty or null name counts as no name, so the dialog then shows the texts for creating.
  const isEdit = Boolean(options.initialData?.name);
  // A chat has just a name here, so both the preview above the title and the choices below the
  // name are left out.
  const hasAvatar = form.type !== 'chat';
  return (
    <Dialog
      isOpen
      disableOutsideClose
      holdWhileBusy
      aboveTitle={
        <>
          {form.error && <Alert severity="error">{form.error}</Alert>}
          {hasAvatar && <EntityAvatar form={form} pictureAlt={`${form.type} avatar`} />}
        </>
      }
      title={titleOverride ?? (isEdit ? heading.edit : heading.create)}
      description={isEdit ? heading.editSubtitle : description && <SpokenText>{description}</SpokenText>}
      busy={options.isLoading}
      busyLabel="Saving..."
      submitLabel={submitLabel}
      cancelLabel={null}
      submitDisabled={!form.canSave}
      onSubmit={form.save}
      onClose={onCancel}
    >
      <EntityNameField form={form} />
      {hasAvatar && <AvatarChoices form={form} labels={choiceLabels} />}
    </Dialog>
  );
}
