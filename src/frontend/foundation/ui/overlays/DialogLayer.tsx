import { Dialog, VisuallyHidden } from 'radix-ui';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { keyStops, TEXT_FIELD } from '../focus/keyStops';
import {
  findReturnPath,
  focusFirst,
  focusOnOpen,
  returnFocus,
  returnPathOf,
  setReturnPath,
} from '../focus/returnPath';
import { mayBeTypedOn } from '../focus/textInUse';
import styles from './DialogLayer.module.css';

export interface DialogLayerProps {
  isOpen: boolean;
  /** Called when the layer should close; its owner then sets `isOpen` to false. */
  onClose: () => void;
  /** Replaces what Escape does, which is to close the layer. */
  onEscape?: () => void;
  /** Clicks and focus outside the frame leave the layer open; Escape still closes it. */
  disableOutsideClose?: boolean;
  /** Accessible name; omit it when the content renders the library's `Dialog.Title` itself. */
  title?: string;
  /** Accessible description. */
  description?: string;
  overlayClassName?: string;
  frameClassName?: string;
  children?: ReactNode;
}

/**
 * Elements outside a dialog's frame that count as inside: the page's menus, the library's other
 * floating content, and notices.
 */
const BELONGS_TO_DIALOG =
  '[data-basic-menu-content="true"], [data-radix-popper-content-wrapper], [data-notice]';

/** Pop-ups that a click outside closes: menus, pop-overs and lists of choices, but not tooltips. */
const POP_UP = '[data-radix-popper-content-wrapper] > :is([role="menu"], [role="dialog"], [role="listbox"])';

/** Marks the button that changes nothing, which has the focus in a dialog without text fields. */
const HARMLESS = '[data-harmless]:enabled';

/** Marks the field in which a dialog begins although other controls stand above it. */
const BEGINNING = '[data-autofocus]:enabled';

/** Marks a field with unsaved text. A click outside the surrounding dialog must not discard it. */
const UNSAVED = '[data-unsaved="true"]';

/** The behaviour of everything that blocks the page: dialogs and drawers differ only in their frame. */
export function DialogLayer({ isOpen, onClose, overlayClassName, ...frame }: DialogLayerProps) {
  // React mounts the inner of two nested layers first. Opening one step later puts each above its parent.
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
          <Dialog.Overlay data-backdrop className={classNames(styles.overlay, overlayClassName)} />
          <Frame {...frame} />
        </div>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

function Frame({
  onEscape,
  disableOutsideClose = false,
  title,
  description,
  frameClassName,
  children,
}: Omit<DialogLayerProps, 'isOpen' | 'onClose' | 'overlayClassName'>) {
  const [returnPath] = useState(findReturnPath);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => setReturnPath(content.current!, returnPath), [returnPath]);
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
      onEscapeKeyDown={(event) => {
        if (!onEscape) return;
        event.preventDefault();
        onEscape();
      }}
      onOpenAutoFocus={(event) => focusOnOpen(event, beginningsOf(content.current!))}
      onFocus={({ target, currentTarget: frame }) => {
        // The frame has the focus after a click on it, or because the focused control is gone, as with the next
        // step of a dialog. Lists first pass the focus on to a row.
        if (target !== frame || frame.matches(':active')) return;
        requestAnimationFrame(() => {
          if (document.activeElement === frame) focusFirst(firstControlsOf(frame));
        });
      }}
      onCloseAutoFocus={(event) => {
        event.preventDefault();
        returnFocus(returnPathOf(event.currentTarget as Element));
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

/** The controls that a dialog prefers to begin in, the best first. */
function beginningsOf(frame: HTMLElement): HTMLElement[] {
  const marks = frame.querySelector(TEXT_FIELD) ? [BEGINNING] : [BEGINNING, HARMLESS];
  const controls = marks.flatMap((mark) => [...frame.querySelectorAll<HTMLElement>(mark)]);
  if (!mayBeTypedOn()) return controls;
  return [...[...controls, ...keyStops(frame)].filter((stop) => stop.matches(TEXT_FIELD)), frame];
}

/** The controls in which a later step of a dialog may begin, the best first. */
function firstControlsOf(frame: Element): HTMLElement[] {
  const stops = keyStops(frame);
  const marks = mayBeTypedOn() ? [TEXT_FIELD] : [TEXT_FIELD, HARMLESS, '*'];
  return marks.flatMap((mark) => stops.filter((stop) => stop.matches(mark)));
}

/** Returns whether the latest click found a pop-up open, which it then closes instead of the dialog. */
function useClosesPopUp() {
  const closesPopUp = useRef(false);
  useEffect(() => {
    const look = () => {
      closesPopUp.current = document.querySelector(POP_UP) !== null;
    };
    // Listens on the window, before the click closes the pop-up.
    window.addEventListener('pointerdown', look, true);
    return () => window.removeEventListener('pointerdown', look, true);
  }, []);
  return closesPopUp;
}
