import { DropdownMenu } from 'radix-ui';
import {
  type CSSProperties,
  type ReactElement,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { classNames } from '../classNames';
import { returnFocus } from '../focus/returnPath';
import styles from './menu.module.css';
import {
  type BasicMenuItem,
  containedEvents,
  MENU_EDGE_CLEARANCE_PX,
  MenuItems,
  menuLayerClass,
  menuSurfaceClass,
} from './menuItems';
import { isAnyMenuOpen, type OpenMenuEntry, registerOpenMenu, unregisterOpenMenu } from './openMenu';

export interface BasicMenuProps {
  /** The content of the trigger button. */
  icon?: ReactElement;
  menuItems: readonly BasicMenuItem[];
  /** Shown above the items. */
  header?: ReactNode;
  /** Extra class name of the trigger button. */
  className?: string;
  /** Called every time the menu opens or closes, for whatever reason. */
  onOpenChange?: (open: boolean) => void;
  /** Accessible name of the trigger button and of the menu. */
  ariaLabel?: string;
  /** Read out after the name, where several menus have the same one. */
  ariaDescription?: string;
  buttonStyle?: CSSProperties;
  /** Makes this a context menu without a trigger, opened at a point of the window, in pixels. */
  anchorPoint?: { x: number; y: number } | null;
  /** Which of the menu's edges is aligned with the point or the trigger. */
  align?: 'start' | 'end';
  /** Makes the menu controlled: only this value decides whether it is open. */
  open?: boolean;
}

const OPENING_KEYS = ['Enter', ' ', 'ArrowDown'];

/**
 * A small list of actions below a button or at a point. The page stays usable while it is open; only
 * one such menu is open at a time.
 */
export function BasicMenu({
  icon,
  menuItems,
  header,
  className,
  onOpenChange,
  ariaLabel = 'More options',
  ariaDescription,
  buttonStyle,
  anchorPoint = null,
  align = anchorPoint ? 'start' : 'end',
  open,
}: BasicMenuProps) {
  const isAnchored = anchorPoint !== null;
  const isControlled = open !== undefined;
  const [ownOpen, setOwnOpen] = useState(isAnchored);
  const isOpen = open ?? ownOpen;
  const id = useId();

  // Another menu may close this one at any time, so it needs the latest props and not those of an old render.
  const latest = useRef({ isOpen, isControlled, onOpenChange });
  useLayoutEffect(() => {
    latest.current = { isOpen, isControlled, onOpenChange };
  });

  function settle(next: boolean): void {
    if (!latest.current.isControlled) setOwnOpen(next);
    latest.current.onOpenChange?.(next);
  }

  const [entry] = useState<OpenMenuEntry>(() => ({
    id,
    close() {
      if (!latest.current.isOpen) return;
      latest.current.isOpen = false;
      settle(false);
    },
  }));

  function change(next: boolean): void {
    latest.current.isOpen = next;
    if (next) registerOpenMenu(entry);
    else unregisterOpenMenu(entry.id);
    settle(next);
  }

  // Registers menus that opened without a click: by their owner, or from the start.
  useEffect(() => {
    if (!isOpen) return;
    registerOpenMenu(entry);
    return () => unregisterOpenMenu(entry.id);
  }, [isOpen, entry]);

  return (
    <DropdownMenu.Root open={isOpen} onOpenChange={change} modal={false}>
      <DropdownMenu.Trigger asChild>
        {isAnchored ? (
          <button
            type="button"
            aria-hidden="true"
            tabIndex={-1}
            className={styles.contextAnchor}
            style={{ left: anchorPoint.x, top: anchorPoint.y }}
          />
        ) : (
          <button
            type="button"
            aria-haspopup="true"
            aria-label={ariaLabel}
            aria-description={ariaDescription}
            data-basic-menu-trigger="true"
            className={classNames(styles.button, className)}
            style={buttonStyle}
            onClick={(event) => event.stopPropagation()}
            onKeyDown={(event) => {
              if (OPENING_KEYS.includes(event.key)) event.stopPropagation();
            }}
          >
            {icon}
          </button>
        )}
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          side="bottom"
          align={align}
          sideOffset={isAnchored ? 2 : 6}
          collisionPadding={MENU_EDGE_CLEARANCE_PX}
          className={menuLayerClass}
          data-basic-menu-content="true"
          // Otherwise the trigger names it.
          {...(isAnchored && { 'aria-label': ariaLabel, 'aria-labelledby': undefined })}
          onInteractOutside={(event) => {
            if (isLeftToOpenMenu(event.detail.originalEvent)) event.preventDefault();
          }}
          onCloseAutoFocus={(event) => {
            // Not always to the trigger: a press on it may have left the focus elsewhere.
            event.preventDefault();
            // Taking the focus from a menu that has opened meanwhile would close it at once.
            if (!isAnyMenuOpen()) returnFocus();
          }}
          {...containedEvents}
        >
          <div className={menuSurfaceClass}>
            {header}
            <MenuItems items={menuItems} />
          </div>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
BasicMenu.displayName = 'BasicMenu';

/**
 * A click on a trigger, or the focus entering another menu, means that a menu opens or closes.
 * That already closes this one; without this exception `onOpenChange` would be called twice.
 */
function isLeftToOpenMenu(event: PointerEvent | FocusEvent): boolean {
  if (!(event.target instanceof Element)) return false;
  if (event.type === 'focusin') return event.target.closest('[data-basic-menu-content="true"]') !== null;
  const press = event as PointerEvent;
  const isTrigger = event.target.closest('[data-basic-menu-trigger="true"]') !== null;
  return isTrigger && press.button === 0 && !press.ctrlKey;
}
