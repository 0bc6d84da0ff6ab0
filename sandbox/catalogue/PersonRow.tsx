/*
 * Lays out one person as avatar, name and detail, with the children after the texts, so that
 * callers such as `SampleScreen` can add tags or menus to the row.
 */
import type { ReactNode } from 'react';
import { AvatarTelegram } from '../../src/frontend/foundation/avatars';
import { Text } from '../../src/frontend/foundation/ui';
import styles from './PersonRow.module.css';
import type { Person } from './people';

/** A row like those of the program's lists: avatar, two texts and additional content. */
export function PersonRow({ person, children }: { person: Person; children?: ReactNode }) {
  // Both texts are truncated, so a long name doesn't wrap onto more lines.
  return (
    <div className={styles.row}>
      <AvatarTelegram user={person.user} />
      <div className={styles.texts}>
        <Text variant="body-small" weight="medium" truncate>
          {person.name}
        </Text>
        <Text variant="caption" color="secondary" truncate>
          {person.detail}
        </Text>
      </div>
      {children}
    </div>
  );
}
