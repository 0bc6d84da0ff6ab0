import { Dialog, VisuallyHidden } from 'radix-ui';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { findReturnPath, keepFocusOfDisabled, returnFocus, setReturnPath } from '../focus/returnPath';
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

const TEXT_FIELD =
  'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, [contenteditable="true"]';

/** What a press beside it closes: menus, pop-overs and lists of choices, but not tooltips. */
const POP_UP = '[data-radix-popper-content-wrapper] > :is([role="menu"], [role="dialog"], [role="listbox"])';

/** Marks a field whose text is not saved yet. A press beside the dialog around it must not throw that away. */
const UNSAVED = '[data-unsaved="true"]';

/** The behaviour of everything that blocks the page: dialogs and drawers differ only in their frame. */
export function DialogLayer({ isOpen, onClose, overlayClassName, ...frame }: DialogLayerProps) {
  // React inserts the inner of two layers first. Opening one step later puts each above the one around it.
  const [isMounted, setMounted] = useState(false);
  useLayoutEffect(() => setMounted(true), []);
  return (
    <Dialog.Root
      open={isOpen && isMounted}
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
  const [returnPath] = useState(findReturnPath);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    setReturnPath(content.current!, returnPath);
    return keepFocusOfDisabled(content.current!);
  }, [returnPath]);
  const closesPopUp = useClosesPopUp();
  return (
    <Dialog.Content
      ref={content}
      aria-modal="true"
      className={frameClassName}
      onInteractOutside={(event) => {
        const target = event.target as Element | null;
        const isKept = disableOutsideClose || content.current?.querySelector(UNSAVED);
        if (isKept || closesPopUp.current || target?.closest(BELONGS_TO_DIALOG)) event.preventDefault();
      }}
      onOpenAutoFocus={(event) => {
        const harmless = content.current!.querySelector<HTMLElement>('[data-harmless]:enabled');
        if (!harmless || content.current!.querySelector(TEXT_FIELD)) return;
        event.preventDefault();
        harmless.focus();
      }}
      onCloseAutoFocus={(event) => {
        event.preventDefault();
        returnFocus(returnPath);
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

/** Tells whether the latest press found a pop-up open, which it then closes in place of the dialog. */
function useClosesPopUp() {
  const closesPopUp = useRef(false);
  useEffect(() => {
    const look = () => {
      closesPopUp.current = document.querySelector(POP_UP) !== null;
    };
    // At the window, before the pop-up hears of the press and goes.
    window.addEventListener('pointerdown', look, true);
    return () => window.removeEventListener('pointerdown', look, true);
  }, []);
  return closesPopUp;
}
