/*
 * Shows the five latest workspace changes, with a button that opens a dialog for all of them.
 * Entries of the workspace's activity are merged with local quick link entries, cut to five and
 * described with the names looked up for them.
 */
import { useMemo, useState } from 'react';
import { Activity } from '../../foundation/icons';
import { useDashboardTabsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { Button, EmptyState } from '../../foundation/ui';
import {
  describeActivityEntry,
  formatActivityTime,
  mergeActivityEntries,
  useActivityNames,
  useLocalQuickLinkEntries,
  useOrganizationActivity,
  WorkspaceNotificationsDialog,
} from '../activity';
import { useWorkspaceLoading } from '../common';
import styles from './overview.module.css';

const SHOWN_CHANGES = 5;

/** The latest changes in a workspace, and a button that shows all of them. */
export function WorkspaceChangesSection({ orgId }: { orgId: string }) {
  // Passed on to the activity hook, so that it is enabled only while the "stats" tab is active.
  const enabled = useDashboardTabsStore((state) => state.activeTab === 'stats');
  const orgName = useSelectedWorkspaceStore((state) => state.organization?.name);
  const { items, isLoading } = useOrganizationActivity(orgId, enabled);
  const localItems = useLocalQuickLinkEntries(orgId);
  // The cut follows the merge, so both sources compete for the same five places.
  const shown = useMemo(
    () => mergeActivityEntries(items, localItems).slice(0, SHOWN_CHANGES),
    [items, localItems],
  );
  // Gets only the shown entries, so names are not looked up for changes that are cut off.
  const names = useActivityNames(orgId, shown, orgName);
  // An empty list alone does not prove that nothing has changed: the text for no changes appears
  // only once the workspace is known and the activity has loaded.
  const { isKnown } = useWorkspaceLoading(orgId);
  const [showsAll, setShowsAll] = useState(false);

  return (
    <section className={styles.section} aria-label="Workspace Changes">
      <header>
        <h2>Workspace Changes</h2>
        <Button size="sm" variant="tertiary" onClick={() => setShowsAll(true)}>
          See all
        </Button>
      </header>
      {shown.length === 0 &&
        (isLoading || !isKnown ? (
          <EmptyState compact tone="loading" title="Loading recent changes…" />
        ) : (
          <EmptyState compact icon={<Activity />} title="No workspace changes yet." />
        ))}
      {shown.map((item) => (
        <p key={item.cursor} className={styles.change}>
          <span className={styles.grow}>{describeActivityEntry(item, names)}</span>
          <time className={styles.faint}>{formatActivityTime(item.tsMs)}</time>
        </p>
      ))}
      <WorkspaceNotificationsDialog
        isOpen={showsAll}
        orgId={orgId}
        orgName={orgName}
        onClose={() => setShowsAll(false)}
      />
    </section>
  );
}
