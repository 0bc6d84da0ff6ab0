import { legalDocumentLinks } from '../../foundation/config';
import { Dialog, ExternalLink } from '../../foundation/ui';
import {
  type EntityDetailsValues,
  EntityFields,
  useEntityDetailsForm,
} from '../../workspace-kit/entity-details';
import styles from './WorkspaceForm.module.css';

interface WorkspaceFormProps {
  onSubmit(values: EntityDetailsValues): void;
  onCancel(): void;
  isLoading: boolean;
  error: string | null;
}

const labels = {
  type: 'Avatar type',
  color: 'Color',
  icon: 'Icon',
  image: 'Image',
  picture: 'workspace avatar',
};

const legalLink = (document: keyof typeof legalDocumentLinks, title: string) => (
  <ExternalLink href={legalDocumentLinks[document]}>{title}</ExternalLink>
);

/** A dialog for the name and avatar of a new workspace; open while mounted. */
export function WorkspaceForm({ onCancel, ...options }: WorkspaceFormProps) {
  const form = useEntityDetailsForm({ ...options, type: 'organization' });
  return (
    <Dialog
      isOpen
      disableOutsideClose
      holdWhileBusy
      title="Create a workspace"
      error={form.error}
      busy={options.isLoading}
      busyLabel="Creating..."
      submitLabel="Create workspace"
      submitDisabled={!form.canSave}
      onSubmit={form.save}
      onClose={onCancel}
    >
      <EntityFields form={form} labels={labels} />
      <p className={styles.legal}>
        By creating this workspace, you agree to Zulvo's {legalLink('terms', 'Terms of Service')} and{' '}
        {legalLink('eula', 'End User License Agreement')}, and acknowledge our{' '}
        {legalLink('privacy', 'Privacy Policy')}.
      </p>
    </Dialog>
  );
}
