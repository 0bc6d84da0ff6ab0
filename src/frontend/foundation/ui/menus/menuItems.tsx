import { ContextMenu as ContextKit, DropdownMenu as DropdownKit } from 'radix-ui';
import { Fragment, type ReactElement } from 'react';
import { ChevronRight } from '../../icons';
import { classNames } from '../classNames';
import { containEvent } from '../containEvent';
import floating from '../overlays/floating.module.css';
import styles from './menu.module.css';

export interface BasicMenuItem {
  label: string;
  /** The name of a sub-menu for assistive technology, where its label says too little. */
  ariaLabel?: string;
  /** A smaller second line, also the item's tooltip. */
  description?: string;
  icon?: ReactElement;
  /** Drawn in the error colour. */
  destructive?: boolean;
  disabled?: boolean;
  /** A rule above the item. */
  separatorBefore?: boolean;
  /** A sub-menu in place of an action, when there is at least one. */
  children?: readonly BasicMenuItem[];
  onClick?: () => void;
}

/** The parts that the kit's two kinds of menu have in common. */
type MenuKit = Pick<
  typeof DropdownKit,
  'Item' | 'Portal' | 'Separator' | 'Sub' | 'SubContent' | 'SubTrigger'
>;

const dropdownMenuKit: MenuKit = DropdownKit;
export const contextMenuKit: MenuKit = ContextKit;

/** Clearance between a menu and the window's edges, in pixels. */
export const MENU_EDGE_CLEARANCE_PX = 12;

/** Keeps what happens inside a menu from the row, card or dialog in which the menu is declared. */
export const containedEvents = {
  onClick: containEvent,
  onPointerDown: containEvent,
  onKeyDown: containEvent,
};

/** The style classes of a menu's and a sub-menu's floating layer. */
export const menuLayerClass = classNames(floating.surface, styles.menu);
export const menuSurfaceClass = styles.menuSurface;

export function renderMenuItems(items: readonly BasicMenuItem[], kit: MenuKit = dropdownMenuKit) {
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
        <span className={styles.subMenuArrow}>
          <ChevronRight size={14} />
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
          <div className={menuSurfaceClass}>{renderMenuItems(entries, kit)}</div>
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
