import type { Followed } from '../../../foundation/kit';
import { EmptyState } from '../../../foundation/ui';

interface ListStatusProps {
  reading: Pick<Followed<unknown>, 'loading' | 'value'>;
  isEmpty: boolean;
  emptyText: string;
}

/** Shown instead of a list's rows. Distinguishes an empty list from one that could not be read. */
export function ListStatus({ reading, isEmpty, emptyText }: ListStatusProps) {
  if (reading.loading) return <EmptyState compact role="status" title="Loading..." />;
  return reading.value !== undefined && isEmpty ? <EmptyState compact title={emptyText} /> : null;
}
