/*
 * Shows the app catalogue as a grid of tiles, narrowed by a search text and a category. Both are
 * held here as state and changed through the callbacks given to the page and the chips. The list
 * is filtered anew on each render, and an empty state replaces the grid when nothing is left.
 */
import { useState } from 'react';
import { Close } from '../../foundation/icons';
import { EmptyState, IconButton, Text } from '../../foundation/ui';
import { ALL_CATEGORIES, appCategories, apps, filterListings } from './catalogue';
import { CategoryChips, ShowcasePage, tinted } from './showcase';
import styles from './showcase.module.css';

export function AppsScreen() {
  const [search, setSearch] = useState('');
  // Starts with the value that filterListings takes as no limit on the category, which is also the
  // first chip.
  const [category, setCategory] = useState(ALL_CATEGORIES);
  // Computed rather than stored, so it cannot fall out of step with the search or the category.
  const shown = filterListings(apps, search, category);
  return (
    <ShowcasePage
      title="Zulvo Apps"
      searchPlaceholder="Search apps..."
      onSearch={setSearch}
      action={
        <IconButton type="button" variant="solid" aria-label="Close" className={styles.round}>
          <Close />
        </IconButton>
      }
    >
      <CategoryChips categories={appCategories} selected={category} onSelect={setCategory} />
      {shown.length > 0 ? (
        <div className={styles.tiles}>
          {shown.map((app) => (
            <button
              key={app.id}
              type="button"
              className={styles.card}
              style={tinted(app.tint)}
              onClick={app.open}
            >
              <span className={styles.emblem}>{app.icon}</span>
              <strong>{app.name}</strong>
              <Text variant="details" color="secondary">
                {app.description}
              </Text>
            </button>
          ))}
        </div>
      ) : (
        <EmptyState
          icon="🔍"
          title="Nothing found"
          titleAs="h2"
          description="No apps match. Try another category or adjust your search."
        />
      )}
    </ShowcasePage>
  );
}
