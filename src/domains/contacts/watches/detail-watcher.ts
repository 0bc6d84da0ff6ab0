import { type Clock, Epoch } from '../../../shared/concurrency';
import type { ContactNotesState } from '../../../shared/contact-records';
import type {
  ContactDetailMember,
  ContactDetailSnapshot,
  ContactScope,
} from '../../../shared/contact-requests';
import { errorMessage } from '../../../shared/error-text';
import { missingNotes } from '../service/notes';

/** The pauses before a failed refresh of visible notes is tried again. */
const RETRY_DELAYS_MS = [1_000, 2_000, 4_000];

export interface ContactDetailScope extends ContactScope {
  viewerId: string;
}

/** The local data of a watched contact. */
export interface ContactDetailPresentation {
  members: ContactDetailMember[];
  membersReady: boolean;
  /** Null while it is unknown whether the viewer may read them: those shown stay. */
  notes: ContactNotesState | null;
  /** The viewer is known to be allowed to read the notes. */
  canRefresh: boolean;
  /** Changes whenever the notes may need a refresh. */
  freshnessKey: string;
}

export interface DetailSources {
  read(scope: ContactDetailScope): ContactDetailPresentation;
  refresh(scope: ContactDetailScope, isAlive: () => boolean): Promise<ContactNotesState>;
  clock: Clock;
}

interface Listener {
  /** It shows the notes. */
  visible: boolean;
  send(snapshot: ContactDetailSnapshot): void;
}

/** How far the notes have been fetched for the present freshness key. */
type NotesRefresh =
  | { is: 'due' | 'running' | 'done' }
  | { is: 'waiting'; cancel(): void }
  /** Given up; the error is null when the notes were not visible. */
  | { is: 'failed'; error: string | null };

const unavailable: ContactDetailPresentation = {
  members: [],
  membersReady: false,
  notes: null,
  canRefresh: false,
  freshnessKey: 'unavailable',
};

/** Pushes changes of contacts; the listeners of one share its snapshot and one refresh of its notes. */
export class ContactDetailWatcher {
  private readonly entries = new Map<string, WatchedContact>();
  private readonly entryOfListener = new Map<string, WatchedContact>();
  private revision = 0;

  constructor(private readonly sources: DetailSources) {}

  /** A listener watches one contact at a time: this ends the earlier watch under its key. */
  watch(
    listenerKey: string,
    scope: ContactDetailScope,
    visible: boolean,
    send: Listener['send'],
  ): ContactDetailSnapshot {
    this.unwatch(listenerKey);
    const entry =
      this.entries.get(keyOf(scope)) ?? new WatchedContact(scope, this.sources, () => ++this.revision);
    this.entries.set(keyOf(scope), entry);
    this.entryOfListener.set(listenerKey, entry);
    return entry.add(listenerKey, { visible, send });
  }

  unwatch(listenerKey: string): void {
    const entry = this.entryOfListener.get(listenerKey);
    if (!entry) return;
    this.entryOfListener.delete(listenerKey);
    entry.remove(listenerKey);
    if (!entry.isWatched) this.entries.delete(keyOf(entry.scope));
  }

  visibility(listenerKey: string, visible: boolean): void {
    this.entryOfListener.get(listenerKey)?.setVisible(listenerKey, visible);
  }

  retry(listenerKey: string): void {
    this.entryOfListener.get(listenerKey)?.retry();
  }

  /** Reads the contacts of that workspace again, or all. */
  changed(organizationId?: string): void {
    for (const entry of this.entries.values()) {
      if (!organizationId || entry.scope.organizationId === organizationId) entry.update();
    }
  }

  /** Tries again what has failed and is not being tried any more. */
  resume(): void {
    for (const entry of this.entries.values()) entry.resume();
  }

  /** Ends every watch without a last push. */
  reset(): void {
    for (const listenerKey of [...this.entryOfListener.keys()]) this.unwatch(listenerKey);
  }
}

function keyOf({ viewerId, organizationId, contactId }: ContactDetailScope): string {
  return JSON.stringify([viewerId, organizationId, contactId]);
}

class WatchedContact {
  private readonly listeners = new Map<string, Listener>();
  /** Increased to discard the result of a refresh that is still running. */
  private readonly generation = new Epoch();
  private snapshot: ContactDetailSnapshot | null = null;
  private freshnessKey: string | null = null;
  private refresh: NotesRefresh = { is: 'due' };

  constructor(
    readonly scope: ContactDetailScope,
    private readonly sources: DetailSources,
    private readonly nextRevision: () => number,
  ) {}

  get isWatched(): boolean {
    return this.listeners.size > 0;
  }

  private get isVisible(): boolean {
    return [...this.listeners.values()].some(({ visible }) => visible);
  }

  add(key: string, listener: Listener): ContactDetailSnapshot {
    this.listeners.set(key, listener);
    this.update();
    return this.snapshot!;
  }

  remove(key: string): void {
    this.listeners.delete(key);
    if (!this.isVisible) this.stopWaiting();
    if (!this.isWatched) this.generation.raise();
  }

  setVisible(key: string, visible: boolean): void {
    const isNews = visible && !this.isVisible;
    this.listeners.get(key)!.visible = visible;
    if (!this.isVisible) this.stopWaiting();
    if (isNews) this.retry();
    else this.update();
  }

  /** Begins a new series of attempts unless one is running. */
  retry(): void {
    if (this.refresh.is !== 'running') {
      this.stopWaiting();
      this.refresh = { is: 'due' };
    }
    this.update();
  }

  resume(): void {
    if (this.refresh.is === 'failed') this.retry();
  }

  /** Reads the local data, pushes what has changed, and starts a refresh when the notes are not current. */
  update(): void {
    const presentation = this.read();
    if (presentation.freshnessKey !== this.freshnessKey) {
      this.freshnessKey = presentation.freshnessKey;
      this.stopWaiting();
      this.generation.raise();
      this.refresh = { is: 'due' };
    }
    this.publish(presentation);
    if (presentation.canRefresh && this.refresh.is === 'due' && !isCurrent(presentation.notes)) {
      void this.attempt(0);
    }
  }

  private read(): ContactDetailPresentation {
    try {
      return this.sources.read(this.scope);
    } catch (error) {
      console.error('Contact presentation unavailable:', error);
      return unavailable;
    }
  }

  private publish({ members, membersReady, notes }: ContactDetailPresentation): void {
    const previous = this.snapshot;
    const candidate: ContactDetailSnapshot = {
      ...this.scope,
      members: membersReady || !previous ? members : keepMembers(previous.members, members),
      membersReady,
      notes: notes ?? previous?.notes ?? missingNotes,
      refreshing: this.refresh.is === 'running',
      recoveryError: this.refresh.is === 'failed' ? this.refresh.error : null,
      revision: previous?.revision ?? 0,
    };
    if (JSON.stringify(candidate) === JSON.stringify(previous)) return;
    candidate.revision = this.nextRevision();
    this.snapshot = candidate;
    for (const { send } of this.listeners.values()) send(candidate);
  }

  /** Never rejects. */
  private async attempt(number: number): Promise<void> {
    const isAlive = this.generation.begin();
    this.refresh = { is: 'running' };
    this.update();
    try {
      const answer = await this.sources.refresh(this.scope, isAlive);
      if (!isAlive()) return;
      const { canRefresh, notes } = this.sources.read(this.scope);
      const isStale = canRefresh && !isCurrent(notes) && notes?.status !== 'missing';
      if (isStale && answer.status !== 'missing') throw new Error('Contact notes remain stale');
      this.refresh = { is: 'done' };
    } catch (error) {
      if (!isAlive()) return;
      this.refresh = this.afterFailure(number, error);
    }
    this.update();
  }

  /** While the notes are not visible, a failure is neither retried nor shown. */
  private afterFailure(number: number, error: unknown): NotesRefresh {
    if (!this.isVisible) return { is: 'failed', error: null };
    const delayMs = RETRY_DELAYS_MS[number];
    if (delayMs === undefined) return { is: 'failed', error: errorMessage(error) };
    const cancel = this.sources.clock.after(delayMs, () => void this.attempt(number + 1));
    return { is: 'waiting', cancel };
  }

  private stopWaiting(): void {
    if (this.refresh.is !== 'waiting') return;
    this.refresh.cancel();
    this.refresh = { is: 'failed', error: null };
  }
}

function isCurrent(notes: ContactNotesState | null): boolean {
  return notes?.status === 'fresh' || notes?.status === 'ahead';
}

/** Keeps the members that were shown while the list is being reloaded. */
function keepMembers(shown: ContactDetailMember[], read: ContactDetailMember[]): ContactDetailMember[] {
  return [...new Map([...shown, ...read].map((member) => [String(member.telegramUserId), member])).values()];
}
