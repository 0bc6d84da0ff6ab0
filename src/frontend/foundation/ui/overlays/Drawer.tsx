import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import { DialogLayer } from './DialogLayer';
import styles from './Drawer.module.css';

export interface DrawerProps {
  isOpen: boolean;
  /** Called when the drawer should close; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Replaces what Escape does, which is to close the drawer. */
  onEscape?: () => void;
  /** Clicks outside leave the drawer open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** Accessible name. */
  title: string;
  /** Accessible description. */
  description?: string;
  className?: string;
  children?: ReactNode;
}

/** A full-height panel at the right edge of the window. */
export function Drawer({ className, ...layer }: DrawerProps) {
  return <DialogLayer {...layer} frameClassName={classNames(styles.drawer, className)} />;
}
Drawer.displayName = 'Drawer';
