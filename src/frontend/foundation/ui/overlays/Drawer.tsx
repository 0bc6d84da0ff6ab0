import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import { DialogLayer } from './DialogLayer';
import styles from './Drawer.module.css';

export interface DrawerProps {
  isOpen: boolean;
  /** The drawer asks to be closed; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Presses outside leave the drawer open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** The name that assistive technology announces. */
  title: string;
  /** The description that assistive technology announces. */
  description?: string;
  className?: string;
  children?: ReactNode;
}

/** A panel of the window's full height at its right edge. */
export function Drawer({ className, ...layer }: DrawerProps) {
  return <DialogLayer {...layer} frameClassName={classNames(styles.drawer, className)} />;
}
Drawer.displayName = 'Drawer';
