import { Button } from '../controls/Button';

export interface LoadMoreButtonProps {
  list: {
    hasMore: boolean;
    /** The request in flight. */
    pending: unknown;
    loadMore(): unknown;
  };
}

/** Shown under a paged list while there are more pages. */
export function LoadMoreButton({ list }: LoadMoreButtonProps) {
  if (!list.hasMore) return null;
  return (
    <Button
      fullWidth
      variant="secondary"
      disabled={Boolean(list.pending)}
      onClick={() => void list.loadMore()}
    >
      {list.pending ? 'Loading...' : 'Load more'}
    </Button>
  );
}
LoadMoreButton.displayName = 'LoadMoreButton';
