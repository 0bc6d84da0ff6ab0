/*
 * Shows how many messages are selected, with buttons to copy, forward, delete or cancel. It keeps
 * no state: each button calls back to the owner, which does the work and passes in the new count.
 */
import { DismissableLayer } from 'radix-ui/internal';
import { formatCount } from '../../foundation/format';
import { Close, Copy, Delete, Forward } from '../../foundation/icons';
import { Button, IconButton } from '../../foundation/ui';
import styles from './SelectionToolbar.module.css';

interface SelectionToolbarProps {
  count: number;
  /**
   * Disables copying alone; forwarding and deleting stay available either way.
   */
  canCopy: boolean;
  onCopy: () => void;
  onForward: () => void;
  onDelete: () => void;
  onCancel: () => void;
}

export function SelectionToolbar({
  count,
  canCopy,
  onCopy,
  onForward,
  onDelete,
  onCancel,
}: SelectionToolbarProps) {
  // Preventing the default of outside interactions keeps the layer from dismissing itself, so
  // clicking further messages doesn't end the selection. Escape still reaches `onDismiss`, the
  // same callback as the close button.
  return (
    // A layer like a dialog or menu, so that Escape only ends the selection.
    <DismissableLayer.Root
      className={styles.bar}
      role="toolbar"
      aria-label="Selected messages"
      onInteractOutside={(event) => event.preventDefault()}
      onDismiss={onCancel}
    >
      <IconButton size="sm" aria-label="Cancel selection" onClick={onCancel}>
        <Close />
      </IconButton>
      <span className={styles.count} aria-live="polite">
        {formatCount(count, 'message')} selected
      </span>
      <div className={styles.actions}>
        <Button size="sm" variant="secondary" icon={<Copy />} disabled={!canCopy} onClick={onCopy}>
          Copy Text
        </Button>
        <Button size="sm" variant="secondary" icon={<Forward />} onClick={onForward}>
          Forward
        </Button>
        <Button size="sm" variant="danger" icon={<Delete />} onClick={onDelete}>
          Delete
        </Button>
      </div>
    </DismissableLayer.Root>
  );
}
