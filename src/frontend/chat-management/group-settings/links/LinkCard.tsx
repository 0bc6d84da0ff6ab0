/*
 * Lays out one link as a titled card: the address, an optional menu beside it, and a row of
 * buttons below. It acts on nothing itself; callers supply the handlers through the menu items and
 * children.
 */
import type { ReactNode } from 'react';
import { MoreVertical } from '../../../foundation/icons';
import { BasicMenu, type BasicMenuItem, SettingsCard } from '../../../foundation/ui';
import { PanelButtons } from '../../panel';
import styles from './links.module.css';

interface LinkCardProps {
  label: string;
  link: string;
  /**
   * Leaving this out removes the menu button; an empty array would still show one.
   */
  menuItems?: readonly BasicMenuItem[];
  /** The buttons under the link. */
  children: ReactNode;
}

export function LinkCard({ label, link, menuItems, children }: LinkCardProps) {
  return (
    <SettingsCard title={label} padded>
      <div className={styles.line}>
        <span className={styles.link} title={link}>
          {link}
        </span>
        {menuItems && <BasicMenu ariaLabel="Link options" icon={<MoreVertical />} menuItems={menuItems} />}
      </div>
      <PanelButtons>{children}</PanelButtons>
    </SettingsCard>
  );
}
