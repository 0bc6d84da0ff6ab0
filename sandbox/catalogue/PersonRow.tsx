import type { ReactNode } from 'react';
import { Text } from '../../src/frontend/foundation/ui';
import styles from './PersonRow.module.css';
import type { Person } from './people';

const tints = ['#ff516a', '#ffa85c', '#665fff', '#54cb68', '#28c9b7', '#2a9ef1', '#d669ed'];

/** A row as the program's lists have them: avatar, two texts and what belongs to them. */
export function PersonRow({ person, children }: { person: Person; children?: ReactNode }) {
  return (
    <div className={styles.row}>
      <div className={styles.avatar} style={{ background: tints[person.id % 7] }} aria-hidden="true">
        {person.name[0]}
      </div>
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
