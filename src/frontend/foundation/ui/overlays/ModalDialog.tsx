import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import { DialogLayer } from './DialogLayer';
import styles from './ModalDialog.module.css';

export interface ModalDialogProps {
  isOpen: boolean;
  /** Called when the dialog should close; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Lets content taller than the frame scroll instead of being clipped. */
  enableVerticalScroll?: boolean;
  /** Clicks outside leave the dialog open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** Accessible name; a visible heading is part of the content. */
  title?: string;
  /** Accessible description. */
  description?: string;
  /** Extra class names of the blocking layer. */
  overlayClassName?: string;
  /** The content, including its panel: the dialog itself is transparent. */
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
