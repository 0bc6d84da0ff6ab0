import type { ReactElement } from 'react';
import type { Followed } from '../../../foundation/kit';
import { EmptyState } from '../../../foundation/ui';

interface ListStatusProps {
  reading: Pick<Followed<unknown>, 'loading' | 'value'>;
  isEmpty: boolean;
  icon: ReactElement;
  emptyText: string;
}

/** Shown instead of a list's rows. Distinguishes an empty list from one that could not be read. */
export function ListStatus({ reading, isEmpty, icon, emptyText }: ListStatusProps) {
  if (reading.loading) return <EmptyState compact tone="loading" title="Loading..." />;
  return reading.value !== undefined && isEmpty ? <EmptyState compact icon={icon} title={emptyText} /> : null;
}
