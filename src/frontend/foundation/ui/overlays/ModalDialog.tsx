import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import { DialogLayer } from './DialogLayer';
import styles from './ModalDialog.module.css';

export interface ModalDialogProps {
  isOpen: boolean;
  /** The dialog asks to be closed; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Lets content taller than the frame scroll instead of being clipped. */
  enableVerticalScroll?: boolean;
  /** Presses outside leave the dialog open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** The name that assistive technology announces; a visible heading is the content's. */
  title?: string;
  /** The description that assistive technology announces. */
  description?: string;
  /** Extra style classes of the blocking layer. */
  overlayClassName?: string;
  /** The body, its panel included: the dialog itself is transparent. */
  children?: ReactNode;
}

export function ModalDialog({
  enableVerticalScroll = false,
  title = 'Dialog',
  description = 'Dialog content',
  ...layer
}: ModalDialogProps) {
  return (
    <DialogLayer
      {...layer}
      title={title}
      description={description}
      frameClassName={classNames(styles.frame, enableVerticalScroll && styles.scrolls)}
    />
  );
}
ModalDialog.displayName = 'ModalDialog';
