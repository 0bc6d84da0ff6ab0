import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import styles from './Tabs.module.css';

export interface TabDescription<Id extends string = string> {
  id: Id;
  label: ReactNode;
  icon?: ReactNode;
}

export interface TabsProps<Id extends string = string> {
  tabs: readonly TabDescription<Id>[];
  /** The id of the tab that is shown. */
  activeTab: string;
  /** Called with the id of the clicked tab, even if it is already active. */
  onChange: (id: Id) => void;
  'aria-label'?: string;
  className?: string;
}

/** A row of tabs. The screen must give each tab's panel the id "tabpanel-" followed by the tab's id. */
export function Tabs<Id extends string>({
  tabs,
  activeTab,
  onChange,
  'aria-label': ariaLabel,
  className,
}: TabsProps<Id>) {
  return (
    <div role="tablist" aria-label={ariaLabel} className={classNames(styles.tabs, className)}>
      {tabs.map(({ id, label, icon }) => {
        const isActive = id === activeTab;
        return (
          <button
            key={id}
            type="button"
            role="tab"
            id={`tab-${id}`}
            aria-controls={`tabpanel-${id}`}
            aria-selected={isActive}
            className={classNames(styles.tab, isActive && styles.active)}
            onClick={() => onChange(id)}
          >
            <span className={styles.content}>
              {icon && <span className={styles.icon}>{icon}</span>}
              <bdi className={styles.label}>{label}</bdi>
            </span>
          </button>
        );
      })}
    </div>
  );
}
Tabs.displayName = 'Tabs';
