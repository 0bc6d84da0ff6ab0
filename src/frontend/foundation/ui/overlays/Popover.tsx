import { Popover as Kit } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { classNames } from '../classNames';
import { focusOnOpen, returnFocusOnClose } from '../focus/returnPath';
import floating from './floating.module.css';
import styles from './Popover.module.css';

export interface PopoverProps {
  /** The button that opens the pop-over. */
  trigger: ReactElement;
  /** Accessible name of the pop-over. */
  label: string;
  /** Omit it to let the pop-over manage its own state. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  /** The distance to the trigger, in pixels. */
  sideOffset?: number;
  className?: string;
  children?: ReactNode;
}

/** Floating content beside its trigger; the page behind it stays usable. */
export function Popover({
  trigger,
  label,
  open,
  onOpenChange,
  side = 'bottom',
  align = 'center',
  sideOffset = 6,
  className,
  children,
}: PopoverProps) {
  return (
    <Kit.Root open={open} onOpenChange={onOpenChange}>
      <Kit.Trigger asChild>{trigger}</Kit.Trigger>
      <Kit.Portal>
        <Kit.Content
          aria-label={label}
          side={side}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={8}
          onOpenAutoFocus={focusOnOpen}
          onCloseAutoFocus={returnFocusOnClose}
          className={classNames(floating.surface, styles.popover, className)}
        >
          {children}
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
Popover.displayName = 'Popover';
