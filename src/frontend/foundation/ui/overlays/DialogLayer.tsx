import { Dialog, VisuallyHidden } from 'radix-ui';
import { type ReactNode, useRef, useState } from 'react';
import { classNames } from '../classNames';
import styles from './DialogLayer.module.css';

export interface DialogLayerProps {
  isOpen: boolean;
  /** The layer asks to be closed; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Presses and focus outside the frame leave the layer open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** Accessible name. */
  title: string;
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
  '[data-basic-menu-content="true"], [data-radix-popper-content-wrapper], [data-notice-region]';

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
  const [opener] = useState(() => document.activeElement);
  const handedBack = useRef<EventTarget | null>(null);

  const returnFocus = (event: Event) => {
    event.preventDefault();
    const target = [handedBack.current, opener].find(
      (element) => element instanceof HTMLElement && element.isConnected && element !== document.body,
    );
    (target as HTMLElement | undefined)?.focus({ preventScroll: true });
  };

  return (
    <Dialog.Content
      aria-modal="true"
      className={frameClassName}
      onInteractOutside={(event) => {
        const target = event.target as Element | null;
        if (disableOutsideClose || target?.closest(BELONGS_TO_DIALOG)) event.preventDefault();
      }}
      onFocusOutside={(event) => {
        // A menu whose item opened this dialog gives the focus back to its trigger only now. The
        // dialog keeps the focus, and knows from this where it belongs afterwards.
        handedBack.current = event.target;
      }}
      onCloseAutoFocus={returnFocus}
    >
      <VisuallyHidden.Root asChild>
        <Dialog.Title>{title}</Dialog.Title>
      </VisuallyHidden.Root>
      {description && (
        <VisuallyHidden.Root asChild>
          <Dialog.Description>{description}</Dialog.Description>
        </VisuallyHidden.Root>
      )}
      {children}
    </Dialog.Content>
  );
}
