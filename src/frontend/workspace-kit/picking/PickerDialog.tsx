import type { ReactNode } from 'react';
import { Dialog } from '../../foundation/ui';
import styles from './PickerDialog.module.css';

interface PickerDialogProps {
  /** The accessible name; the picker renders the visible heading. */
  title: string;
  /** The accessible description. */
  description?: string;
  onClose(): void;
  children: ReactNode;
}

/** The frame of a two-column picker. A click outside does not close it, so that the selection is not lost. */
export function PickerDialog(props: PickerDialogProps) {
  return <Dialog {...props} isOpen disableOutsideClose hideHead flush size="xl" className={styles.body} />;
}
