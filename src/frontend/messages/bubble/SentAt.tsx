import type { ReactNode } from 'react';
import { formatDate, fromUnixTime } from '../../foundation/format';

/** The short time of a message, with the full date as a tooltip. */
export function SentAt({ date, children }: { date: number; children: ReactNode }) {
  return (
    <time dir="ltr" title={formatDate(fromUnixTime(date), 'full')}>
      {children}
    </time>
  );
}
