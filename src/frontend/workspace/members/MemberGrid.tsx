import { type ReactNode, useMemo } from 'react';
import { Users } from '../../foundation/icons';
import { Button, EmptyState } from '../../foundation/ui';
import { CardGrid, type GridCell, type GridMetrics } from '../common';
import { MemberCardSkeleton } from './MemberCard';
import type { MembershipDirectory } from './useMembershipDirectory';

const METRICS: GridMetrics = { minColumnWidth: 350, rowHeight: 104 };
const LOADING_PLACEHOLDERS = 3;
const UNDISCOVERED_KEY = 'undiscovered-users';

interface MemberGridProps {
  directory: MembershipDirectory;
  renderMember(userId: string): ReactNode;
  /** Shown after the last member. */
  lastCard?: ReactNode;
  /** How many people are being added. */
  addingCount?: number;
  /** The text for an empty list; null shows placeholders, while it is not certain that the list is empty. */
  emptyText: string | null;
  /** Shown in place of an empty list. */
  failure?: ReactNode;
}

/** A member list in all its states. */
export function MemberGrid({
  directory,
  renderMember,
  lastCard,
  addingCount = 0,
  emptyText,
  failure,
}: MemberGridProps) {
  const { contextKey, orderedUserIds, initialized, loading, error } = directory;
  const isCertain = initialized && (emptyText !== null || orderedUserIds.length > 0);
  const placeholders = isCertain ? addingCount : LOADING_PLACEHOLDERS;
  const hasLastCard = Boolean(lastCard);
  const cells = useMemo(
    (): Array<GridCell & { isPlaceholder?: boolean }> => [
      ...orderedUserIds.map((key) => ({ key })),
      ...(hasLastCard ? [{ key: UNDISCOVERED_KEY }] : []),
      ...Array.from({ length: placeholders }, (_, index) => ({
        key: `placeholder-${index}`,
        isPlaceholder: true,
      })),
    ],
    [orderedUserIds, hasLastCard, placeholders],
  );

  if (!initialized && error) {
    return (
      <EmptyState tone="error" title="Could not load the members">
        <Button variant="secondary" onClick={() => directory.refreshLoadedWindow()}>
          Retry
        </Button>
      </EmptyState>
    );
  }
  if (!isCertain && failure) return failure;
  if (cells.length === 0 && !loading && emptyText) return <EmptyState icon={<Users />} title={emptyText} />;
  return (
    <CardGrid
      key={contextKey}
      label={isCertain ? 'Members' : 'Loading organization members'}
      cells={cells}
      metrics={METRICS}
      onRange={directory.onRange}
      renderCell={({ key, isPlaceholder }) =>
        isPlaceholder ? <MemberCardSkeleton /> : key === UNDISCOVERED_KEY ? lastCard : renderMember(key)
      }
    />
  );
}
