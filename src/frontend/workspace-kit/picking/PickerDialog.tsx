import type { ReactNode } from 'react';
import { Dialog } from '../../foundation/ui';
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
export function PickerDialog(props: PickerDialogProps) {
  return <Dialog {...props} isOpen disableOutsideClose hideHead flush size="xl" className={styles.body} />;
}
