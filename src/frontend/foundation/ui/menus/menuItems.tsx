import { ContextMenu as ContextKit, DropdownMenu as DropdownKit } from 'radix-ui';
import {
  Fragment,
  type KeyboardEvent,
  type ReactElement,
  type PointerEvent as ReactPointerEvent,
  type SyntheticEvent,
} from 'react';
import { classNames } from '../classNames';
import { isTyping } from '../focus/keyStops';
import { textInUse } from '../focus/textInUse';
import floating from '../overlays/floating.module.css';
import styles from './menu.module.css';
import { useSteadyEntries } from './useSteadyEntries';

export interface BasicMenuItem {
  label: string;
  /** The accessible name of a sub-menu, where its label is not descriptive enough. */
  ariaLabel?: string;
  /** A smaller second line, also the item's tooltip. */
  description?: string;
  icon?: ReactElement;
  /** Shown in the error colour. */
  destructive?: boolean;
  disabled?: boolean;
  /** Adds a line above the item. */
  separatorBefore?: boolean;
  /** Opens a sub-menu in place of an action, if not empty. */
  children?: readonly BasicMenuItem[];
  onClick?: () => void;
  /** Names what `onClick` does, where the label stays the same when that changes. */
  action?: string;
}

/** The components that both kinds of menu of the library provide. */
type MenuKit = Pick<
  typeof DropdownKit,
  'Item' | 'Portal' | 'Separator' | 'Sub' | 'SubContent' | 'SubTrigger'
>;

const dropdownMenuKit: MenuKit = DropdownKit;
export const contextMenuKit: MenuKit = ContextKit;

/** Minimum distance between a menu and the window's edges, in pixels. */
export const MENU_EDGE_CLEARANCE_PX = 12;

const stopPropagation = (event: SyntheticEvent) => event.stopPropagation();

/** The menus over which a text has been typed that went nowhere. */
const typedOver = new WeakSet<Element>();

/**
 * No text typed over an open menu presses an entry. It goes on in the field where the user was writing, which closes the
 * menu; without such a field it is ignored, and Enter and Space count again only after an arrow key.
 */
function redirectTyping(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey } = event;
  const target = event.target as Element;
  const menu = target.closest('[role="menu"]');
  if (!menu || ctrlKey || metaKey || altKey) return;
  const field = textInUse();
  // Space presses the entry that the keyboard has reached, not one on which the pointer happens to rest.
  const isText =
    key === ' '
      ? field && (target === menu || target.matches(':hover'))
      : key.length === 1 || (field && isTyping(event.nativeEvent));
  if (isText) {
    event.stopPropagation();
    // The browser types the letter into what has the focus after this event.
    field?.focus({ preventScroll: true });
    if (document.activeElement !== field) typedOver.add(menu);
  } else if (/^(Arrow|Home|End|Page)/.test(key)) typedOver.delete(menu);
  else if (typedOver.has(menu) && (key === ' ' || key === 'Enter')) {
    event.preventDefault();
    event.stopPropagation();
  }
}

/** Whoever writes on while a menu opens has not chosen its first entry. */
function beginUnmarked(event: Event): void {
  if (textInUse()) event.preventDefault();
}

/** A hand slips no further than this during a click. */
const MAX_SLIP_PX = 10;

let pressedPoint = { clientX: 0, clientY: 0 };
window.addEventListener(
  'pointerdown',
  ({ clientX, clientY }) => {
    pressedPoint = { clientX, clientY };
  },
  true,
);

/**
 * A menu opens while the button is still down, and releasing the button on an entry chooses it. That must have been
 * dragged there: the menu may lie so close that a slow click ends on an entry.
 */
function ignoreSlip(event: ReactPointerEvent): void {
  const distance = Math.hypot(event.clientX - pressedPoint.clientX, event.clientY - pressedPoint.clientY);
  if (distance <= MAX_SLIP_PX) event.stopPropagation();
}

/**
 * Keeps clicks and keys inside a menu from the row, card or dialog that declares the menu. `pointerdown` goes on:
 * open dialogs and pop-overs listen for it on the document, and get out of step if one is missing.
 */
export const containedEvents = {
  onClick: stopPropagation,
  onKeyDown: stopPropagation,
  onKeyDownCapture: redirectTyping,
  onEntryFocus: beginUnmarked,
  onPointerUpCapture: ignoreSlip,
};

/** The class names of a menu's and a sub-menu's floating layer. */
export const menuLayerClass = classNames(floating.surface, styles.menu);
export const menuSurfaceClass = styles.menuSurface;

const keyOfItem = ({ label, action }: BasicMenuItem) => `${label}:${action}`;

/** The entries of an open menu. */
export function MenuItems({
  items: current,
  kit = dropdownMenuKit,
}: {
  items: readonly BasicMenuItem[];
  kit?: MenuKit;
}) {
  const items = useSteadyEntries(current, keyOfItem);
  return items.map((item, position) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two items of a menu may have the same label.
    <Fragment key={`${item.label}-${position}`}>
      {item.separatorBefore && <kit.Separator className={styles.menuSeparator} />}
      {item.children?.length ? (
        <SubMenu item={item} entries={item.children} kit={kit} />
      ) : (
        <kit.Item
          disabled={item.disabled}
          className={itemClass(item)}
          aria-label={item.description ? item.label : undefined}
          title={item.description}
          onSelect={() => item.onClick?.()}
        >
          <ItemContent item={item} />
        </kit.Item>
      )}
    </Fragment>
  ));
}

function SubMenu({
  item,
  entries,
  kit,
}: {
  item: BasicMenuItem;
  entries: readonly BasicMenuItem[];
  kit: MenuKit;
}) {
  return (
    <kit.Sub>
      <kit.SubTrigger disabled={item.disabled} aria-label={item.ariaLabel} className={itemClass(item)}>
        <ItemContent item={item} />
        <span className={styles.subMenuArrow} aria-hidden="true">
          ▸
        </span>
      </kit.SubTrigger>
      <kit.Portal>
        <kit.SubContent
          sideOffset={6}
          alignOffset={-6}
          collisionPadding={MENU_EDGE_CLEARANCE_PX}
          className={menuLayerClass}
          data-basic-menu-content="true"
          {...containedEvents}
        >
          <div className={menuSurfaceClass}>
            <MenuItems items={entries} kit={kit} />
          </div>
        </kit.SubContent>
      </kit.Portal>
    </kit.Sub>
  );
}

function ItemContent({ item }: { item: BasicMenuItem }) {
  const label = <bdi className={styles.menuItemLabel}>{item.label}</bdi>;
  return (
    <>
      {item.icon && <span className={styles.menuItemIcon}>{item.icon}</span>}
      {item.description ? (
        <span className={styles.menuItemText}>
          {label}
          <bdi className={styles.menuItemDescription}>{item.description}</bdi>
        </span>
      ) : (
        label
      )}
    </>
  );
}

function itemClass(item: BasicMenuItem): string {
  return classNames(
    styles.menuItem,
    item.destructive && styles.menuItemDanger,
    item.disabled && styles.menuItemDisabled,
  );
}
