import type { ReactNode } from 'react';
import { Button, EmptyState, type EmptyStateProps } from '../../foundation/ui';
import { useWorkspaceLoading } from './useWorkspaceLoading';

interface WorkspaceListProps {
  orgId: string;
  /** What is listed, such as "members". */
  noun: string;
  isEmpty: boolean;
  /** Whether the list is being read from the local copy. */
  loading?: boolean;
  error?: unknown;
  onRetry?(): void;
  /** Shown when there is certainly nothing to list. */
  none: Pick<EmptyStateProps, 'icon' | 'title' | 'description'>;
  children: ReactNode;
}

/**
 * A list of the dashboard. In place of an empty one, it shows whether the list is loading, could not be loaded, or
 * has nothing; a list that is known only in part stands below the reason.
 */
export function WorkspaceList({
  orgId,
  noun,
  isEmpty,
  loading,
  error,
  onRetry,
  none,
  children,
}: WorkspaceListProps) {
  const { isKnown, failure } = useWorkspaceLoading(orgId);
  if (!isEmpty) {
    return (
      <>
        {failure && <div>{failure}</div>}
        {children}
      </>
    );
  }
  if (failure) return failure;
  if (error) {
    return (
      <EmptyState tone="error" title={`Could not load the ${noun}`}>
        <Button variant="secondary" onClick={onRetry}>
          Retry
        </Button>
      </EmptyState>
    );
  }
  if (loading || !isKnown) return <EmptyState tone="loading" title={`Loading ${noun}…`} />;
  return <EmptyState {...none} />;
}
