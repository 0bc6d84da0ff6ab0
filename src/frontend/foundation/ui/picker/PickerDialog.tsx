import type { ReactNode } from 'react';
import { DialogFrame } from '../dialogs/DialogFrame';

export interface PickerDialogProps {
  /** The accessible name; the picker renders the visible heading. */
  title: string;
  /** The accessible description. */
  description?: string;
  onClose: () => void;
  children: ReactNode;
}

/** The dialog of a two-column picker. A click outside does not close it, so that the selection is not lost. */
export function PickerDialog(props: PickerDialogProps) {
  return <DialogFrame {...props} isOpen disableOutsideClose size="xl" />;
}
PickerDialog.displayName = 'PickerDialog';
