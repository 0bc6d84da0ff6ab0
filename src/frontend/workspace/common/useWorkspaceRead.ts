import { RestartingTimer, systemClock } from '../../../shared/concurrency';
import { onWorkspaceChange } from '../../foundation/clients';
import { type Followed, useFollow } from '../../foundation/kit';
import { logged } from '../../foundation/observability';

interface WorkspaceRead<Value> {
  orgId: string;
  /** Identifies everything else that the read depends on; with null, nothing is read. */
  key?: string | null;
  tables: readonly string[];
  /** Changes in quick succession cause one read, this long after the last. */
  delayMs: number;
  /** The log's text for a failed read. */
  failure: string;
  read(): Promise<Value>;
  /** Subscribes to a further source of changes; returns the unsubscribe function. */
  alsoOn?(changed: () => void): () => void;
}

/** Reads a value from the local copy of a workspace, and again whenever it changes. */
export function useWorkspaceRead<Value>(source: WorkspaceRead<Value>): Followed<Value> {
  const { orgId, key = '', tables, delayMs, failure, read, alsoOn } = source;
  return useFollow(key === null ? null : `${orgId}:${key}`, {
    read: () => logged(failure, read),
    subscribe({ refresh }) {
      const timer = new RestartingTimer(systemClock, delayMs, refresh);
      const undos = [timer.cancel, onWorkspaceChange(orgId, tables, timer.restart), alsoOn?.(timer.restart)];
      return () => {
        for (const undo of undos) undo?.();
      };
    },
  });
}
