import { ContextMenu as Kit } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { returnFocusOnClose } from '../focus/returnPath';
import {
  type BasicMenuItem,
  containedEvents,
  contextMenuKit,
  MENU_EDGE_CLEARANCE_PX,
  MenuItems,
  menuLayerClass,
  menuSurfaceClass,
} from './menuItems';

export interface ContextMenuProps {
  menuItems: readonly BasicMenuItem[];
  /** Accessible name of the menu. */
  ariaLabel?: string;
  /** Anything above the items, for instance a row of quick actions. */
  header?: ReactNode;
  onOpenChange?: (open: boolean) => void;
  /** The element whose right-click, menu key or long press opens the menu. */
  children: ReactElement;
}

/** The context menu of an element; for a menu at a computed point use `BasicMenu`. */
export function ContextMenu({
  menuItems,
  ariaLabel = 'More options',
  header,
  onOpenChange,
  children,
}: ContextMenuProps) {
  return (
    <Kit.Root onOpenChange={onOpenChange} modal={false}>
      <Kit.Trigger asChild>{children}</Kit.Trigger>
      <Kit.Portal>
        <Kit.Content
          collisionPadding={MENU_EDGE_CLEARANCE_PX}
          className={menuLayerClass}
          data-basic-menu-content="true"
          aria-label={ariaLabel}
          onCloseAutoFocus={returnFocusOnClose}
          {...containedEvents}
        >
          {header}
          <div className={menuSurfaceClass}>
            <MenuItems items={menuItems} kit={contextMenuKit} />
          </div>
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
}
ContextMenu.displayName = 'ContextMenu';
