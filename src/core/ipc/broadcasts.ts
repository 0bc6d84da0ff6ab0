import type { ShellWindows } from '../../platform/shell';
import type {
  BulkProgressEvent,
  DbChangedEvent,
  LegacyChatRepairReport,
  SyncStateEvent,
  TdChangeSet,
} from '../../shared/events';
import { logEvent } from '../../shared/log-record';
import type { AccountLifecycleState } from '../account';
import type { EventChannel, EventContract } from '../bridge/contract';

type Listener<T> = (event: T) => void;

const quietStatuses = new Set(['SYNCED', 'CATCHING_UP']);

/** Tells every window, and listeners inside the main process, what has changed. Listeners run before the windows are told. */
export class Broadcasts {
  private readonly dbListeners = new Set<Listener<DbChangedEvent>>();
  private readonly syncListeners = new Set<Listener<SyncStateEvent>>();
  private readonly tdListeners = new Set<Listener<TdChangeSet>>();
  private syncStateHook: Listener<SyncStateEvent> | null = null;
  private tdChangedHook: Listener<TdChangeSet> | null = null;
  private revision = 0;
  private readonly lastStatus = new Map<string, string>();

  constructor(private readonly windows: ShellWindows) {}

  /** Pushes one event to every open window. */
  sendToAll<E extends EventChannel>(channel: E, payload: EventContract[E]): void {
    for (const window of this.windows.all()) {
      if (window.isDestroyed() || window.contents.isDestroyed()) continue;
      try {
        window.contents.send(channel, payload);
      } catch {
        // the window was closed between the check and the message
      }
    }
  }

  broadcastDbChanged(event: DbChangedEvent): void {
    notify('db_changed', this.dbListeners, event);
    const countsMembers = event.tables.includes('memberships');
    this.sendToAll('db:changed', countsMembers ? { ...event, revision: ++this.revision } : event);
  }

  onDbChanged(listener: Listener<DbChangedEvent>): () => void {
    return subscribe(this.dbListeners, listener);
  }

  /** The counter that stamps membership results: one for all workspaces. */
  membershipRevision(_orgId?: string): number {
    return this.revision;
  }

  broadcastSyncState(event: SyncStateEvent): void {
    this.logTransition(event);
    guard('sync_state', () => this.syncStateHook?.(event));
    notify('sync_state', this.syncListeners, event);
    this.sendToAll('sync:state', event);
  }

  onSyncState(listener: Listener<SyncStateEvent>): () => void {
    return subscribe(this.syncListeners, listener);
  }

  /** The one hook that gets sync states before the listeners; null removes it. */
  setSyncStateHook(hook: Listener<SyncStateEvent> | null): void {
    this.syncStateHook = hook;
  }

  broadcastTdChanged(changes: TdChangeSet): void {
    this.tdChangedHook?.(changes); // the caller handles a failure, and keeps the changes pending
    notify('td_changed', this.tdListeners, changes);
    this.sendToAll('td:changed', changes);
  }

  onTdChanged(listener: Listener<TdChangeSet>): () => void {
    return subscribe(this.tdListeners, listener);
  }

  /** The one hook that gets Telegram changes before the listeners; null removes it. */
  setTdChangedHook(hook: Listener<TdChangeSet> | null): void {
    this.tdChangedHook = hook;
  }

  broadcastBulkProgress(event: BulkProgressEvent): void {
    this.sendToAll('bulk:progress', event);
  }

  broadcastAccountLifecycle(state: AccountLifecycleState): void {
    this.sendToAll('account:lifecycleChanged', state);
  }

  broadcastLegacyChatRepairReport(report: LegacyChatRepairReport): void {
    this.sendToAll('org:legacyChatRepairReport', report);
  }

  private logTransition({ orgId, status, errorCode }: SyncStateEvent): void {
    const key = orgId ?? '__global__';
    const previous = this.lastStatus.get(key);
    if (!status || status === previous) return;
    const quiet =
      !errorCode && quietStatuses.has(status) && previous !== undefined && quietStatuses.has(previous);
    logEvent(quiet ? 'debug' : 'info', 'sync.state.transition', {
      org_id_present: Boolean(orgId),
      previous_status: previous ?? 'unknown',
      next_status: status,
      ...(errorCode ? { error_code: errorCode } : {}),
    });
    this.lastStatus.set(key, status);
  }
}

function subscribe<T>(listeners: Set<Listener<T>>, listener: Listener<T>): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function notify<T>(name: string, listeners: Set<Listener<T>>, event: T): void {
  for (const listener of [...listeners]) guard(name, () => listener(event));
}

/** A listener that fails must not keep a committed change from the others. */
function guard(name: string, call: () => void): void {
  try {
    call();
  } catch (error) {
    logEvent('error', 'broadcast.listener_failed', { broadcast: name, error });
  }
}
