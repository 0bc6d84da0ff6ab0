import { EmptyState } from '../../../foundation/ui';
import type { Reading } from './reading';

interface ListStatusProps {
  reading: Pick<Reading<unknown>, 'loading' | 'value'>;
  isEmpty: boolean;
  emptyText: string;
}

/** What stands in place of a list's rows. A list that could not be read is not called empty. */
export function ListStatus({ reading, isEmpty, emptyText }: ListStatusProps) {
  if (reading.loading) return <EmptyState compact role="status" title="Loading..." />;
  return reading.value !== undefined && isEmpty ? <EmptyState compact title={emptyText} /> : null;
}
