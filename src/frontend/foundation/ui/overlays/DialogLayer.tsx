import { Dialog, VisuallyHidden } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { classNames } from '../classNames';
import styles from './DialogLayer.module.css';

export interface DialogLayerProps {
  isOpen: boolean;
  /** The layer asks to be closed; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Presses and focus outside the frame leave the layer open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** Accessible name; absent when the content shows the kit's `Dialog.Title` itself. */
  title?: string;
  /** Accessible description. */
  description?: string;
  overlayClassName?: string;
  frameClassName?: string;
  children?: ReactNode;
}

/**
 * What is drawn outside a dialog's frame though it belongs to the dialog: the page's menus, the
 * kit's other floating content, and notices, which belong to nobody.
 */
const BELONGS_TO_DIALOG =
  '[data-basic-menu-content="true"], [data-radix-popper-content-wrapper], [data-notice]';

/** The behaviour of everything that blocks the page: dialogs and drawers differ only in their frame. */
export function DialogLayer({ isOpen, onClose, overlayClassName, ...frame }: DialogLayerProps) {
  return (
    <Dialog.Root
      open={isOpen}
      onOpenChange={(open) => {
        if (!open) onClose();
      }}
    >
      <Dialog.Portal>
        {/* A stacking context of its own, so that a dialog opened later also dims this frame. */}
        <div className={styles.layer}>
          <Dialog.Overlay className={classNames(styles.overlay, overlayClassName)} />
          <Frame {...frame} />
        </div>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

function Frame({
  disableOutsideClose = false,
  title,
  description,
  frameClassName,
  children,
}: Omit<DialogLayerProps, 'isOpen' | 'onClose' | 'overlayClassName'>) {
  const [opener] = useState(() => lastingFocus(document.activeElement));
  return (
    <Dialog.Content
      aria-modal="true"
      className={frameClassName}
      onInteractOutside={(event) => {
        const target = event.target as Element | null;
        if (disableOutsideClose || target?.closest(BELONGS_TO_DIALOG)) event.preventDefault();
      }}
      onCloseAutoFocus={(event) => {
        event.preventDefault();
        opener?.focus({ preventScroll: true });
      }}
    >
      {title !== undefined && (
        <VisuallyHidden.Root asChild>
          <Dialog.Title>{title}</Dialog.Title>
        </VisuallyHidden.Root>
      )}
      {description && (
        <VisuallyHidden.Root asChild>
          <Dialog.Description>{description}</Dialog.Description>
        </VisuallyHidden.Root>
      )}
      {children}
    </Dialog.Content>
  );
}

/** Where the focus belongs after a dialog: on what opened it, or on the button of the menu that did. */
function lastingFocus(focused: Element | null): HTMLElement | null {
  const menu = focused?.closest('[role="menu"]');
  if (menu) return lastingFocus(document.getElementById(menu.getAttribute('aria-labelledby') ?? ''));
  return focused instanceof HTMLElement ? focused : null;
}
