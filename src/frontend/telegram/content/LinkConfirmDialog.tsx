import { parseAddress } from '../../../shared/web-address';
import { ConfirmDialog } from '../../foundation/ui';
import styles from './LinkConfirmDialog.module.css';

interface LinkConfirmDialogProps {
  url: string;
  onCancel: () => void;
  /** Called when the user confirms; the caller opens the link. */
  onOpen: () => void;
}

/** Shows where a link really leads; the parsed URL reveals look-alike letters. */
export function LinkConfirmDialog({ url, onCancel, onOpen }: LinkConfirmDialogProps) {
  return (
    <ConfirmDialog
      isOpen
      title="Open this link?"
      message={
        <>
          This link will take you to{' '}
          <span className={styles.url} dir="ltr">
            {parseAddress(url)?.href ?? url}
          </span>
        </>
      }
      confirmLabel="Open"
      cancelLabel="Cancel"
      onConfirm={onOpen}
      onClose={onCancel}
    />
  );
}
