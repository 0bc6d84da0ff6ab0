/*
 * Keeps a snapshot for each watch and emits a new one only when its content differs from the last.
 * Watching, a coalesced change, the poll and an explicit refresh all take the same path: `stateOf`
 * reads the workspace, `publish` derives what the dialog may do, and `schedulePoll` decides
 * whether to look again. What is remembered of a workspace is shared by all its watches and
 * outlives them until `reset`, so a dialog that is opened again profits from it.
 */
import { type Clock, CoalescingTimer } from '../../../shared/concurrency';
import { errorName } from '../../../shared/error-text';
import { logEvent } from '../../../shared/log-record';
import type { ContactImportAvailability } from '../../../shared/people-directory';

const COALESCE_MS = 100;
const POLL_MS = 1_000;

/** The state of importing into a workspace, according to the local data. */
export interface ContactImportState
  extends Omit<ContactImportAvailability, 'canOpen' | 'canSubmit' | 'revision'> {
  /** The workspace's contacts have been loaded once. */
  hasLocalSnapshot: boolean;
}

interface Watch {
  organizationId: string;
  emit(snapshot: ContactImportAvailability): void;
  /**
   * Null only until the first `publish`.
   */
  snapshot: ContactImportAvailability | null;
}

/** Tells whether contacts can be imported: after every change, and repeatedly while data is missing. */
export class ContactImportWatcher {
  private readonly watches = new Map<string, Watch>();
  /**
   * Serves as the fallback when a read fails, and shows in `publish` whether the viewer has
   * changed.
   */
  private readonly lastStates = new Map<string, ContactImportState>();
  /**
   * Workspaces into which an import was possible before: their dialog stays open while the data is refreshed.
   */
  private readonly initialized = new Set<string>();
  private readonly coalescing: CoalescingTimer;
  private readonly poll: CoalescingTimer;
  /**
   * Counted across all watches: the revisions of one watch rise, but may have gaps.
   */
  private revision = 0;

  constructor(
    private readonly read: (organizationId: string) => ContactImportState,
    clock: Clock,
  ) {
    this.coalescing = new CoalescingTimer(clock, COALESCE_MS, () => this.refresh());
    this.poll = new CoalescingTimer(clock, POLL_MS, () => this.refresh());
  }

  get isWatched(): boolean {
    return this.watches.size > 0;
  }

  /** The first snapshot is both emitted and returned. */
  watch(key: string, organizationId: string, emit: Watch['emit']): ContactImportAvailability {
    const watch: Watch = { organizationId, emit, snapshot: null };
    this.watches.set(key, watch);
    // With no snapshot yet nothing can be equal, so this always emits and sets the snapshot that
    // is returned.
    this.publish(watch, this.stateOf(organizationId));
    this.schedulePoll();
    return watch.snapshot!;
  }

  unwatch(key: string): void {
    this.watches.delete(key);
    if (this.watches.size === 0) this.coalescing.cancel();
    this.schedulePoll();
  }

  /** Asks for a read soon. */
  changed(): void {
    if (this.watches.size > 0) this.coalescing.schedule();
  }

  /** Reads every watched workspace now, each once. */
  refresh(): void {
    // Watches of the same workspace get the same state, even if the data changes during the loop.
    const states = new Map<string, ContactImportState>();
    for (const watch of this.watches.values()) {
      const state = states.get(watch.organizationId) ?? this.stateOf(watch.organizationId);
      states.set(watch.organizationId, state);
      this.publish(watch, state);
    }
    this.schedulePoll();
  }

  /** Ends every watch with a last snapshot that denies access. */
  reset(): void {
    // Forgotten before the farewell, so the next account inherits neither an open dialog nor a
    // fallback state.
    this.initialized.clear();
    this.lastStates.clear();
    this.coalescing.cancel();
    this.poll.cancel();
    for (const { organizationId, emit } of this.watches.values()) {
      emit({
        organizationId,
        viewerId: null,
        revision: ++this.revision,
        access: 'denied',
        canImport: false,
        canOpen: false,
        canSubmit: false,
        readiness: 'loading',
        refreshing: false,
        candidateRevision: null,
        error: 'Workspace access is no longer available.',
      });
    }
    this.watches.clear();
  }

  /** When the read fails, the last known state is kept. */
  private stateOf(organizationId: string): ContactImportState {
    try {
      return this.read(organizationId);
    } catch (error) {
      logEvent('warn', 'contacts.import_state_unreadable', { errorName: errorName(error) });
      const last = this.lastStates.get(organizationId);
      // The rights and `hasLocalSnapshot` are carried over, so an open dialog stays open, while
      // 'partial' forbids submitting and keeps the poll going unless access was denied. The fields
      // must stand in the same order as in a successful read, because `publish` compares JSON.
      return {
        organizationId,
        viewerId: last?.viewerId ?? null,
        access: last?.access ?? 'unresolved',
        canImport: last?.canImport ?? false,
        hasLocalSnapshot: last?.hasLocalSnapshot ?? false,
        readiness: 'partial',
        refreshing: false,
        candidateRevision: last?.candidateRevision ?? null,
        error: 'Could not check contact import availability. Please retry.',
      };
    }
  }

  private publish(watch: Watch, state: ContactImportState): void {
    const { hasLocalSnapshot, ...shown } = state;
    const { organizationId, access } = state;
    const mayImport = access === 'allowed' && state.canImport;
    const isOtherViewer = this.lastStates.get(organizationId)?.viewerId !== state.viewerId;
    // Unresolved access is no loss: the dialog cannot open meanwhile, but the workspace stays in
    // `initialized`.
    const hasLostRight = access !== 'unresolved' && !mayImport;
    if (isOtherViewer || hasLostRight || !hasLocalSnapshot) this.initialized.delete(organizationId);
    this.lastStates.set(organizationId, state);

    const canSubmit = mayImport && hasLocalSnapshot && state.readiness === 'ready';
    if (canSubmit) this.initialized.add(organizationId);
    // Example: a 'ready' state sets both flags. If the readiness then falls to 'loading',
    // `canSubmit` becomes false and `canOpen` stays true; a workspace that was never ready has
    // both false.
    const canOpen = mayImport && this.initialized.has(organizationId);
    // Takes over the old revision so that the comparison sees only the content; a new number is
    // drawn after a difference is found.
    const snapshot = { ...shown, canOpen, canSubmit, revision: watch.snapshot?.revision ?? 0 };
    if (JSON.stringify(snapshot) === JSON.stringify(watch.snapshot)) return;
    snapshot.revision = ++this.revision;
    watch.snapshot = snapshot;
    watch.emit(snapshot);
  }

  private schedulePoll(): void {
    // Starting anew makes the pause count from the latest read. A denied watch is not polled and
    // waits for `changed` or `refresh`.
    this.poll.cancel();
    const isWaiting = ({ snapshot }: Watch) =>
      snapshot?.readiness !== 'ready' && snapshot?.access !== 'denied';
    if ([...this.watches.values()].some(isWaiting)) this.poll.schedule();
  }
}
