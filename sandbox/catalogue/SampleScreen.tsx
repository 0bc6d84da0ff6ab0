/*
 * Fills a screen with a fixed title and a `PersonRow` for each sample person, each with a role tag
 * and a menu; children go into the header beside the title.
 */
import type { ReactNode } from 'react';
import { OverflowMenu, RoleTag, Text } from '../../src/frontend/foundation/ui';
import { PersonRow } from './PersonRow';
import { people } from './people';
import styles from './SampleScreen.module.css';

/**
 * The items have labels but no handlers, as they are only for show.
 */
const menuItems = [{ label: 'Open profile' }, { label: 'Remove', destructive: true }];

/** A plain screen, as the background of dialogs and menus. */
export function SampleScreen({ children }: { children?: ReactNode }) {
  // Ids divisible by 3 get the admin tag: 3 does, 4 doesn't.
  return (
    <div className={styles.screen}>
      <header className={styles.header}>
        <Text variant="h3">Berlin volunteers</Text>
        {children}
      </header>
      <div className={styles.people}>
        {people.map((person) => (
          <PersonRow key={person.id} person={person}>
            <RoleTag variant={person.id % 3 === 0 ? 'admin' : 'member'} />
            <OverflowMenu menuItems={menuItems} ariaLabel={`Actions for ${person.name}`} />
          </PersonRow>
        ))}
      </div>
    </div>
  );
}
