import type { Broadcasts } from '../../core/ipc';
import type { DbChangedEvent, SyncStateEvent } from '../../shared/events';
import type { SyncStateRepository } from '../projection/sync-state';

/** Announces changed tables and sync states to the main process and to every window. */
export class SyncEventEmitter {
  constructor(private readonly broadcasts: Pick<Broadcasts, 'broadcastDbChanged' | 'broadcastSyncState'>) {}

  emitDbChanged(event: DbChangedEvent): void {
    this.broadcasts.broadcastDbChanged(event);
  }

  emitSyncState(event: SyncStateEvent): void {
    this.broadcasts.broadcastSyncState(event);
  }
}

/** Publishes a workspace's stored state with the words of its last failure; nothing when there is no state. */
export function publishOrgSyncState({
  orgId,
  syncStateRepo,
  emitter,
  lastErrorMessageByOrg,
  lastErrorTypeByOrg,
}: {
  orgId: string;
  syncStateRepo: SyncStateRepository;
  emitter: SyncEventEmitter;
  lastErrorMessageByOrg: ReadonlyMap<string, string>;
  lastErrorTypeByOrg: ReadonlyMap<string, string>;
}): void {
  const row = syncStateRepo.get(orgId);
  if (!row) return;
  emitter.emitSyncState({
    orgId,
    status: row.status,
    ...(row.last_ok_ms === null ? {} : { lastOkMs: row.last_ok_ms }),
    errorCode: row.last_error_code ?? null,
    errorMessage: lastErrorMessageByOrg.get(orgId) ?? null,
    errorType: lastErrorTypeByOrg.get(orgId) ?? null,
  });
}
