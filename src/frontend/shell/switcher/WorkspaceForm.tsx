/*
 * Lays out the form for creating a workspace. The field values, validation and error live in
 * useEntityDetailsForm, and the avatar, name and choice controls share them by receiving the same
 * form object. Submitting the dialog calls the form's save, not onSubmit directly, so the parent's
 * handler is reached through the hook.
 */
import { legalDocumentLinks } from '../../foundation/config';
import { Alert, Dialog, ExternalLink } from '../../foundation/ui';
import {
  AvatarChoices,
  EntityAvatar,
  type EntityDetailsValues,
  EntityNameField,
  useEntityDetailsForm,
} from '../../workspace-kit/entity-details';
import styles from './WorkspaceForm.module.css';

interface WorkspaceFormProps {
  onSubmit(values: EntityDetailsValues): void;
  onCancel(): void;
  isLoading: boolean;
  error: string | null;
}

const choiceLabels = { type: 'Avatar type', color: 'Color', icon: 'Icon', image: 'Image' };

/**
 * The key type comes from the config object, so a document without a configured link doesn't
 * compile.
 */
const legalLink = (document: keyof typeof legalDocumentLinks, title: string) => (
  <ExternalLink href={legalDocumentLinks[document]}>{title}</ExternalLink>
);

/** A dialog for the name and avatar of a new workspace; open while mounted. */
export function WorkspaceForm({ onCancel, ...options }: WorkspaceFormProps) {
  // Only onCancel is kept back for the dialog; onSubmit, isLoading and error go to the hook. The
  // alert therefore shows form.error, not the error prop itself.
  const form = useEntityDetailsForm({ ...options, type: 'organization' });
  return (
    <Dialog
      isOpen
      disableOutsideClose
      holdWhileBusy
      title="Create a workspace"
      busy={options.isLoading}
      busyLabel="Creating..."
      submitLabel="Create workspace"
      cancelLabel={null}
      submitDisabled={!form.canSave}
      onSubmit={form.save}
      onClose={onCancel}
    >
      {form.error && <Alert severity="error">{form.error}</Alert>}
      <div className={styles.identity}>
        <EntityAvatar form={form} pictureAlt="workspace avatar" />
        <EntityNameField form={form} />
      </div>
      <AvatarChoices form={form} labels={choiceLabels} />
      <p className={styles.legal}>
        By creating this workspace, you agree to Zulvo's {legalLink('terms', 'Terms of Service')} and{' '}
        {legalLink('eula', 'End User License Agreement')}, and acknowledge our{' '}
        {legalLink('privacy', 'Privacy Policy')}.
      </p>
    </Dialog>
  );
}
