import type { ReactNode } from 'react';
import { formatDate, fromUnixTime } from '../../foundation/format';

/** The short time of a message; pointing at it tells the whole date. */
export function SentAt({ date, children }: { date: number; children: ReactNode }) {
  return <time title={formatDate(fromUnixTime(date), 'full')}>{children}</time>;
}
