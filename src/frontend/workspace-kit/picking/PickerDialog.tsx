import type { ReactNode } from 'react';
import { Close } from '../../foundation/icons';
import { GradientSurface, IconButton, ModalDialog } from '../../foundation/ui';
import styles from './PickerDialog.module.css';

interface PickerDialogProps {
  /** The accessible name; the picker draws the heading. */
  title: string;
  /** The accessible description. */
  description?: string;
  onClose(): void;
  children: ReactNode;
}

/** The frame of a two-column picker. A stray press outside does not throw the selection away. */
export function PickerDialog({ title, description = '', onClose, children }: PickerDialogProps) {
  return (
    <ModalDialog isOpen disableOutsideClose title={title} description={description} onClose={onClose}>
      <GradientSurface variant="purple" className={styles.panel}>
        {children}
        <IconButton
          type="button"
          size="sm"
          aria-label="Close"
          className={styles.close}
          onClick={() => onClose()}
        >
          <Close size={18} />
        </IconButton>
      </GradientSurface>
    </ModalDialog>
  );
}
