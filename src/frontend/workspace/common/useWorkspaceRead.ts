import { RestartingTimer, systemClock } from '../../../shared/concurrency';
import { onWorkspaceChange } from '../../foundation/clients';
import { type Followed, useFollow } from '../../foundation/kit';

interface WorkspaceRead<Value> {
  orgId: string;
  /** Names whatever else the read depends on; null reads nothing. */
  key?: string | null;
  tables: readonly string[];
  /** A burst of changes is read once, this long after its last. */
  delayMs: number;
  /** The console's heading for a failed read. */
  failure: string;
  read(): Promise<Value>;
  /** A further source of changes; returns its undo. */
  alsoOn?(changed: () => void): () => void;
}

/** Follows something that is read from the local copy of a workspace. */
export function useWorkspaceRead<Value>(source: WorkspaceRead<Value>): Followed<Value> {
  const { orgId, key = '', tables, delayMs, failure, read, alsoOn } = source;
  return useFollow(key === null ? null : `${orgId}:${key}`, {
    read: () =>
      read().catch((error: unknown) => {
        console.error(failure, error);
        throw error;
      }),
    subscribe({ refresh }) {
      const timer = new RestartingTimer(systemClock, delayMs, refresh);
      const undos = [timer.cancel, onWorkspaceChange(orgId, tables, timer.restart), alsoOn?.(timer.restart)];
      return () => {
        for (const undo of undos) undo?.();
      };
    },
  });
}
