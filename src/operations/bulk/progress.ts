import type { Broadcasts } from '../../core/ipc';
import type { Clock } from '../../shared/concurrency';
import type { BulkProgressEvent } from '../../shared/events';
import { randomSuffix } from '../ids';

/** How an operation on many items is described to the user. */
export type BulkLabels = Pick<BulkProgressEvent, 'operationType' | 'label' | 'itemLabel'>;

export const bulkLabels = {
  onboardChats: { operationType: 'onboard_chats', label: 'Importing chats', itemLabel: 'chats' },
  addUsersToOrg: {
    operationType: 'add_users_to_org',
    label: 'Adding members to organization',
    itemLabel: 'members',
  },
  addUsersToSubgroup: {
    operationType: 'add_users_to_subgroup',
    label: 'Adding members to subgroup',
    itemLabel: 'members',
  },
  addChatsToSubgroup: {
    operationType: 'add_chats_to_subgroup',
    label: 'Adding chats to subgroup',
    itemLabel: 'chats',
  },
} as const satisfies Record<string, BulkLabels>;

export interface ProgressServices {
  broadcasts: Pick<Broadcasts, 'broadcastBulkProgress'>;
  clock: Clock;
}

/** What stays the same in every event of one run. */
type Run = BulkLabels &
  Pick<BulkProgressEvent, 'operationId' | 'organizationId' | 'totalItems' | 'totalChunks'>;

type Counts = Partial<
  Pick<BulkProgressEvent, 'processedItems' | 'failedItems' | 'completedChunks' | 'errorMessage'>
>;

/** Pushes one event of a run; a count that is left out is 0. */
export type PushProgress = (status: BulkProgressEvent['status'], counts?: Counts) => void;

const ID_SUFFIX_LENGTH = 6;

export function bulkJobClientId(clock: Clock, prefix = 'bulk_'): string {
  return `${prefix}${clock.now()}_${randomSuffix(ID_SUFFIX_LENGTH)}`;
}

/**
 * Pushes `started` and returns the function that pushes the run's other events; a suppressed run pushes none.
 */
export function startProgress(
  { broadcasts, clock }: ProgressServices,
  run: Run,
  isSuppressed = false,
): PushProgress {
  const push: PushProgress = (status, counts) => {
    if (isSuppressed) return;
    const nothing = { processedItems: 0, failedItems: 0, completedChunks: 0 };
    broadcasts.broadcastBulkProgress({ ...run, status, ...nothing, ...counts, tsMs: clock.now() });
  };
  push('started');
  return push;
}
