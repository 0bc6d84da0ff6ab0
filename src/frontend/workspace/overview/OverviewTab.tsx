/*
 * Lays out a workspace's overview: quick links, three cards with figures, the latest changes and a
 * list of health checks. One read supplies the figures for the cards and the checks, and until it
 * is there and the workspace has loaded, zeros stand in for them and are shown as unknown. A click
 * on a card opens the matching dashboard tab; a click on a check opens its tab with a filter that
 * selects the entries it counted.
 */
import { memo } from 'react';
import type { DashboardOverview } from '../../../shared/workspace-records';
import { ChevronRight } from '../../foundation/icons';
import { type DashboardTab, useDashboardTabsStore } from '../../foundation/stores';
import { classNames } from '../../foundation/ui';
import { UNKNOWN_FIGURE, useWorkspaceLoading } from '../common';
import { QuickLinksGrid } from '../quick-links';
import { OverviewStatCard } from './OverviewStatCard';
import styles from './overview.module.css';
import { useDashboardOverview } from './useDashboardOverview';
import { WorkspaceChangesSection } from './WorkspaceChangesSection';

/**
 * Lets the tab render its full layout before the figures arrive. The zeros never appear as
 * numbers, since `isKnown` is false then; they also leave the charts without arcs, the people card
 * without its pending line and the checks without the attention style.
 */
const NO_FIGURES: DashboardOverview = {
  people: { total: 0, owners: 0, admins: 0, teamLeads: 0, members: 0, pending: 0 },
  chats: { total: 0, owners: 0, admins: 0, members: 0, notPart: 0 },
  subgrouping: { subgroups: 0, categorizedChats: 0, uncategorizedChats: 0 },
  health: { nonAdminChats: 0, membersWithoutSubgroup: 0, subgroupIdsWithoutTeamLead: [] },
  revision: 0,
};

/**
 * For the segments outside the counted group: chats one is not part of, and uncategorized chats.
 */
const NEUTRAL = 'var(--color-text-tertiary)';
/**
 * The role constants hold a label and a colour but no value. The people and chats cards add their
 * own counts to them, so a role looks the same in both.
 */
const OWNERS = { label: 'Owners', singularLabel: 'Owner', color: 'var(--color-name-yellow)' };
const ADMINS = { label: 'Admins', singularLabel: 'Admin', color: 'var(--color-name-blue)' };
const TEAM_LEADS = { label: 'Team Leads', singularLabel: 'Team Lead', color: 'var(--color-name-purple)' };
/**
 * The subgroups card borrows this colour for its categorized chats.
 */
const MEMBERS = { label: 'Members', singularLabel: 'Member', color: 'var(--color-name-cyan)' };

/**
 * Each entry becomes one button. A new check needs only a new entry, with a `filter` that its tab
 * understands.
 */
const HEALTH_CHECKS: ReadonlyArray<{
  label: string;
  tab: DashboardTab;
  /**
   * Passed to navigateToTab along with the tab, and also the button's React key, so it must be
   * unique in this list.
   */
  filter: string;
  /**
   * Must also work on the zeros of NO_FIGURES, because it runs before the figures are known. A
   * result above 0 highlights the check.
   */
  count(health: DashboardOverview['health']): number;
}> = [
  {
    label: 'Chats where you do not have administrative capabilities',
    tab: 'chats',
    filter: 'non_admin_chats',
    count: (health) => health.nonAdminChats,
  },
  {
    label: 'Members who are not part of any subgroup',
    tab: 'users',
    filter: 'members_without_subgroup',
    count: (health) => health.membersWithoutSubgroup,
  },
  {
    label: 'Subgroups without a team lead',
    tab: 'subgroups',
    filter: 'subgroups_without_team_lead',
    // The figures hold the ids of these subgroups, not a count, so the length is taken: three ids
    // show as 3.
    count: (health) => health.subgroupIdsWithoutTeamLead.length,
  },
];

/**
 * With memo, a render of the parent does not render this tab again while `orgId` stays the same;
 * the hooks below still do when their data changes.
 */
export const OverviewTab = memo(function OverviewTab({ orgId }: { orgId: string }) {
  const { value } = useDashboardOverview(orgId);
  const { isKnown: isLoaded, failure } = useWorkspaceLoading(orgId);
  // Both conditions are needed: figures may have been read while the workspace is still loading,
  // and a loaded workspace may not have its figures yet. The check for undefined also lets
  // TypeScript accept `value` two lines below.
  const isKnown = isLoaded && value !== undefined;
  const navigateToTab = useDashboardTabsStore((state) => state.navigateToTab);
  const { people, chats, subgrouping, health } = isKnown ? value : NO_FIGURES;

  return (
    <div className={styles.overview} aria-busy={!isKnown}>
      <QuickLinksGrid orgId={orgId} />
      {failure}
      <div className={styles.stats}>
        <OverviewStatCard
          isKnown={isKnown}
          value={people.total}
          label="people"
          singularLabel="person"
          subtitle={
            people.pending > 0 &&
            `${people.pending.toLocaleString()} pending ${people.pending === 1 ? 'member' : 'members'}`
          }
          segments={[
            { ...OWNERS, value: people.owners },
            { ...ADMINS, value: people.admins },
            { ...TEAM_LEADS, value: people.teamLeads },
            { ...MEMBERS, value: people.members },
          ]}
          onClick={() => navigateToTab('users')}
        />
        <OverviewStatCard
          isKnown={isKnown}
          value={chats.total}
          label="chats"
          singularLabel="chat"
          segments={[
            { ...OWNERS, value: chats.owners },
            { ...ADMINS, value: chats.admins },
            { ...MEMBERS, value: chats.members },
            { label: 'Not a part', color: NEUTRAL, value: chats.notPart },
          ]}
          onClick={() => navigateToTab('chats')}
        />
        <OverviewStatCard
          isKnown={isKnown}
          value={subgrouping.subgroups}
          label="subgroups"
          singularLabel="subgroup"
          gaugeCaption="categorized"
          segments={[
            {
              label: 'Chats in subgroups',
              singularLabel: 'Chat in subgroups',
              color: MEMBERS.color,
              value: subgrouping.categorizedChats,
            },
            { label: 'Uncategorized', color: NEUTRAL, value: subgrouping.uncategorizedChats },
          ]}
          onClick={() => navigateToTab('subgroups')}
        />
      </div>
      <div className={styles.sections}>
        <WorkspaceChangesSection orgId={orgId} />
        <section className={styles.section} aria-label="Health Check">
          <header>
            <h2>Health Check</h2>
          </header>
          {HEALTH_CHECKS.map(({ label, tab, filter, count }) => (
            <button
              key={filter}
              type="button"
              className={styles.check}
              onClick={() => navigateToTab(tab, filter)}
            >
              <span className={classNames(styles.count, count(health) > 0 && styles.attention)}>
                {isKnown ? count(health).toLocaleString() : UNKNOWN_FIGURE}
              </span>{' '}
              <span className={styles.grow}>{label}</span>
              <ChevronRight size={16} className={styles.faint} />
            </button>
          ))}
        </section>
      </div>
    </div>
  );
});
