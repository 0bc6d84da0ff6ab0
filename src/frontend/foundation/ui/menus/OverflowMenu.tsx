/*
 * Gives `BasicMenu` a fixed icon and a button style of its own; all state and behaviour stay in
 * `BasicMenu`.
 */
import { VerticalDotsIcon } from '../../icons';
import { classNames } from '../classNames';
import { BasicMenu, type BasicMenuProps } from './BasicMenu';
import styles from './OverflowMenu.module.css';

/**
 * Without `open` and `anchorPoint`, the menu keeps its own state and has a visible trigger.
 */
export type OverflowMenuProps = Pick<
  BasicMenuProps,
  'menuItems' | 'ariaLabel' | 'onOpenChange' | 'className'
>;

/** The three-dots menu of a row or card. */
export function OverflowMenu({
  menuItems,
  ariaLabel = 'More options',
  onOpenChange,
  className,
}: OverflowMenuProps) {
  return (
    <BasicMenu
      icon={<VerticalDotsIcon />}
      menuItems={menuItems}
      ariaLabel={ariaLabel}
      onOpenChange={onOpenChange}
      className={classNames(styles.button, className)}
    />
  );
}
OverflowMenu.displayName = 'OverflowMenu';
