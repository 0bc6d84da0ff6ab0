/*
 * Turns a membership directory into one grid of three successive groups: people, an optional
 * closing card and placeholders. The directory supplies the order of the ids and gets the visible
 * range back through onRange, while the caller draws each person. Whether the list is loading,
 * failed or empty is derived from the directory together with the load state of the workspace.
 */
import { type ReactNode, useMemo } from 'react';
import { Users } from '../../foundation/icons';
import {
  CardGrid,
  type CellGroup,
  type GridCell,
  type GridMetrics,
  useWorkspaceLoading,
  WorkspaceList,
} from '../common';
import { MemberCardSkeleton } from './MemberCard';
import type { MembershipDirectory } from './useMembershipDirectory';

const METRICS: GridMetrics = { minColumnWidth: 350, rowHeight: 104 };
const LOADING_PLACEHOLDERS = 3;
const UNDISCOVERED_KEY = 'undiscovered-users';
/**
 * One shared array, so that the memo on the groups sees the same reference on every render.
 */
const NOBODY: readonly never[] = [];

interface MemberGridProps {
  orgId: string;
  directory: MembershipDirectory;
  renderMember(userId: string): ReactNode;
  /** Shown after the last member. */
  lastCard?: ReactNode;
  /** How many people are being added. */
  addingCount?: number;
  emptyText: string;
  /** The directory may list people who do not belong in it, so nobody is shown. */
  isUncertain?: boolean;
}

/** A member list in all its states. Placeholders stand for the people who are still being loaded or looked up. */
export function MemberGrid({
  orgId,
  directory,
  renderMember,
  lastCard,
  addingCount = 0,
  emptyText,
  isUncertain = false,
}: MemberGridProps) {
  const { contextKey, initialized, isDiscovering, error } = directory;
  const userIds = isUncertain ? NOBODY : directory.orderedUserIds;
  const { isKnown, failure } = useWorkspaceLoading(orgId);
  // Until the directory is initialized, it counts as loading unless it has an error. After that,
  // it does so only while the workspace is unknown and has not failed.
  const isLoading = initialized ? !isKnown && !failure : !error;
  // Two people being added during loading give 2 + 3 = 5 placeholders. With nothing under way the
  // result is 0, which is what lets the list count as empty.
  const placeholders = addingCount + (isLoading || isDiscovering ? LOADING_PLACEHOLDERS : 0);
  // Only the presence of the card enters the memo, since the element itself may be a new object on
  // every render.
  const hasLastCard = Boolean(lastCard);
  const groups = useMemo(
    (): CellGroup<GridCell & { isPlaceholder?: boolean }>[] => [
      { key: 'members', cells: userIds.map((key) => ({ key })) },
      { key: 'undiscovered', cells: hasLastCard ? [{ key: UNDISCOVERED_KEY }] : [] },
      {
        key: 'placeholders',
        cells: Array.from({ length: placeholders }, (_, index) => ({
          key: `placeholder-${index}`,
          isPlaceholder: true,
        })),
      },
    ],
    [userIds, hasLastCard, placeholders],
  );

  // The key on the grid remounts it when the directory's context changes, so nothing the grid
  // holds carries over to another list.
  return (
    <WorkspaceList
      orgId={orgId}
      noun="members"
      isEmpty={groups.every(({ cells }) => cells.length === 0)}
      error={error}
      onRetry={() => directory.refreshLoadedWindow()}
      none={{ icon: <Users />, title: emptyText }}
    >
      <CardGrid
        key={contextKey}
        label={isLoading ? 'Loading organization members' : 'Members'}
        groups={groups}
        metrics={METRICS}
        onRange={directory.onRange}
        renderCell={({ key, isPlaceholder }) =>
          isPlaceholder ? <MemberCardSkeleton /> : key === UNDISCOVERED_KEY ? lastCard : renderMember(key)
        }
      />
    </WorkspaceList>
  );
}
