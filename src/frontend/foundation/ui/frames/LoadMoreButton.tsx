import { Button } from '../controls/Button';

export interface LoadMoreButtonProps {
  list: {
    hasMore: boolean;
    /** The request in flight. */
    pending: unknown;
    loadMore(): unknown;
  };
}

/** Stands under a list that is read page by page, for as long as there is more. */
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
