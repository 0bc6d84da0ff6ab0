import { createStore } from 'zustand/vanilla';
import type { ContactImportEntry, ContactWorkflowResult } from '../../../shared/contact-requests';
import type {
  ContactImportAvailability,
  ImportCandidate,
  PeopleReadiness,
} from '../../../shared/people-directory';
import { formatCount } from '../../foundation/format';
import { announce, ScopeGuard } from '../../foundation/kit';
import { guardSession } from '../../foundation/stores';
import { ContactWorkflows, describeContactError, describeFailures } from '../model';
import {
  ADD_ALL_FAILURES,
  fetchImportCandidates,
  INCOMPLETE_DATA,
  LIST_FAILURES,
  readCandidates,
  recheckContactEligibility,
} from './candidatePages';

type SharingMode = NonNullable<ContactImportEntry['sharingMode']>;

/** A person in the picker; selected people have a sharing mode. */
export type Person = ImportCandidate & { sharingMode?: SharingMode };

interface ImportState {
  candidates: readonly ImportCandidate[];
  /** By Telegram user id, in the order of selection. */
  selection: ReadonlyMap<string, Person>;
  /** The revision and search that `candidates` belong to; null before the first load. */
  loaded: { revision: string; search: string } | null;
  /** The candidates are outdated until they are loaded again. */
  stale: boolean;
  readiness: PeopleReadiness;
  /** "refreshing" is a load while the previous list is still shown. */
  reading: 'loading' | 'refreshing' | null;
  isAddingAll: boolean;
  saving: boolean;
  progress: string | null;
  notice: string | null;
  error: string | null;
  /** Separate from `error`: every import causes a reload, which would clear the names of those who failed. */
  importError: string | null;
}

export const WAITING = 'Waiting for the connection…';
/** While there is a connection, but the backend refuses or does not answer. */
const RETRYING = 'The Zulvo server is busy. Trying again…';

const INITIAL: ImportState = {
  candidates: [],
  selection: new Map(),
  loaded: null,
  stale: true,
  readiness: 'loading',
  reading: 'loading',
  isAddingAll: false,
  saving: false,
  progress: null,
  notice: null,
  error: null,
  importError: null,
};

export function allowsImport(availability: ContactImportAvailability | null): boolean {
  return availability?.access === 'allowed' && availability.canImport && availability.canSubmit;
}

/** Whether the list is up to date, so that the people shown can be imported. */
export function isSettled(state: ImportState): boolean {
  return (
    !state.saving &&
    !state.stale &&
    !state.isAddingAll &&
    state.reading !== 'loading' &&
    state.readiness === 'ready'
  );
}

function toEntry({
  telegramUserId,
  name,
  firstName,
  lastName,
  username,
  isBot,
  sharingMode,
}: Person): ContactImportEntry {
  const names = firstName === undefined ? undefined : { firstName, lastName: lastName ?? '' };
  return { telegramUserId, name, ...names, username, isBot, sharingMode };
}

/** The state of one import dialog: keeps candidates and selection in line with what may be imported. */
export class ContactImport {
  readonly store = createStore(() => INITIAL);
  private readonly loads = new ScopeGuard();
  private readonly addAllRuns = new ScopeGuard();
  private readonly commands = new ScopeGuard();
  private readonly workflows = new ContactWorkflows();
  private availability: ContactImportAvailability | null = null;
  private search = '';

  constructor(
    private readonly organizationId: string,
    /** Tells who was not imported after the dialog was closed. */
    private readonly reportLate: (reasons: string) => void = () => {},
  ) {}

  private get state(): ImportState {
    return this.store.getState();
  }

  private get canImport(): boolean {
    return allowsImport(this.availability) && isSettled(this.state) && this.state.selection.size > 0;
  }

  private set(change: Partial<ImportState>): void {
    this.store.setState(change);
  }

  /** Call whenever the availability or the settled search changes. */
  async follow(availability: ContactImportAvailability | null, search: string): Promise<void> {
    this.availability = availability;
    this.search = search;
    this.cancelAddAll();
    if (availability?.access === 'denied') {
      this.stop();
      return this.set({ ...INITIAL, reading: null });
    }
    if (availability) this.set({ readiness: availability.readiness });
    await this.load();
  }

  /** Discards the results of all requests in flight. An import goes on, but does not wait for the connection. */
  stop(): void {
    this.workflows.abandon();
    for (const guard of [this.loads, this.addAllRuns, this.commands]) guard.leave();
  }

  /** Retries what has failed: the import, or loading the candidates. */
  async retry(onDone: () => void): Promise<void> {
    const isImportShown = this.state.importError && !this.state.error && !this.availability?.error;
    if (isImportShown && this.canImport) return this.submit(onDone);
    const isCurrent = this.commands.begin();
    this.set({ error: null, importError: null });
    try {
      await window.zulvo.contacts.retryImport({ organizationId: this.organizationId });
      if (isCurrent()) await this.load();
    } catch (error) {
      if (isCurrent()) this.set({ error: describeContactError(error) });
    }
  }

  private async load(): Promise<void> {
    const isCurrent = this.loads.beginLatest();
    const { loaded, saving } = this.state;
    // Each batch of an import changes the candidates; they are reloaded once, after the last batch.
    if (saving) return;
    if (!allowsImport(this.availability))
      return this.set({ stale: true, reading: loaded ? null : 'loading' });
    this.set({ reading: loaded ? 'refreshing' : 'loading', error: null });
    try {
      await this.readList(isCurrent);
    } catch (error) {
      if (isCurrent()) this.set({ error: describeContactError(error) });
    }
    if (isCurrent()) this.set({ reading: null });
  }

  private async readList(isCurrent: () => boolean): Promise<void> {
    const { organizationId, search } = this;
    const firstPage = await fetchImportCandidates(organizationId, search);
    if (!isCurrent()) return;
    this.set({ readiness: firstPage.readiness });
    if (firstPage.readiness !== 'ready') return this.set({ stale: true, error: INCOMPLETE_DATA });
    const { stale, loaded } = this.state;
    if (!stale && loaded?.revision === firstPage.revision && loaded.search === search) return;

    const list = await readCandidates({
      organizationId,
      search,
      firstPage,
      isCurrent,
      failures: LIST_FAILURES,
    });
    if (!list) return;
    await this.dropIneligible(isCurrent);
    if (isCurrent())
      this.set({ candidates: list.items, loaded: { revision: list.revision, search }, stale: false });
  }

  private async dropIneligible(isCurrent: () => boolean): Promise<void> {
    const checked = new Set(this.state.selection.keys());
    if (checked.size === 0) return;
    const records = await recheckContactEligibility(this.organizationId, checked, isCurrent);
    if (!records) return;
    const selection = new Map<string, Person>();
    for (const [id, person] of this.state.selection) {
      const record = checked.has(id) ? records.get(id) : person;
      if (record && !record.disabledReason) selection.set(id, { ...record, sharingMode: person.sharingMode });
    }
    const someLeft = selection.size < this.state.selection.size;
    this.set({
      selection,
      notice: someLeft
        ? 'Some selected contacts are no longer eligible and were removed from this selection.'
        : null,
    });
  }

  private select(change: (selection: Map<string, Person>) => void): void {
    if (this.state.isAddingAll) return;
    const selection = new Map(this.state.selection);
    change(selection);
    this.set({ selection });
  }

  add(people: readonly ImportCandidate[]): void {
    if (this.availability?.access !== 'allowed' || !this.availability.canImport) return;
    this.select((selection) => {
      for (const person of people)
        if (!person.disabledReason && !selection.has(person.telegramUserId))
          selection.set(person.telegramUserId, { ...person, sharingMode: 'workspace' });
    });
  }

  remove(userId: string): void {
    this.select((selection) => selection.delete(userId));
  }

  removeAll(): void {
    this.select((selection) => selection.clear());
  }

  /** Sets the sharing mode of one selected person, or of all. */
  setSharing(sharingMode: SharingMode, userId?: string): void {
    this.select((selection) => {
      for (const [id, person] of selection)
        if (id === (userId ?? id)) selection.set(id, { ...person, sharingMode });
    });
  }

  /** Selects everybody who matches the search, provided that the list has not changed since it was shown. */
  async addAll(): Promise<void> {
    const { organizationId, search } = this;
    const { loaded } = this.state;
    if (!isSettled(this.state) || loaded?.search !== search) return;
    const isCurrent = this.addAllRuns.beginLatest();
    this.set({ isAddingAll: true, error: null });
    try {
      const list = await readCandidates({ organizationId, search, isCurrent, failures: ADD_ALL_FAILURES });
      if (!list) return;
      if (list.revision !== loaded.revision) throw new Error(ADD_ALL_FAILURES.keepsChanging);
      this.set({ isAddingAll: false });
      this.add(list.items);
    } catch (error) {
      if (isCurrent()) this.set({ isAddingAll: false, error: describeContactError(error) });
    }
  }

  cancelAddAll(): void {
    this.addAllRuns.leave();
    this.set({ isAddingAll: false });
  }

  /** Imports the selection. People who fail stay selected; `onDone` is called when nobody failed. */
  async submit(onDone: () => void): Promise<void> {
    if (!this.canImport) return;
    const isCurrent = this.commands.begin();
    const inSession = guardSession();
    this.loads.leave();
    this.set({ saving: true, reading: null, progress: null, error: null, importError: null });
    try {
      const names = new Map(
        [...this.state.selection.values()].map((person) => [person.telegramUserId, person.name]),
      );
      const { succeeded, failures } = await this.runImport(isCurrent);
      if (succeeded.length > 0 && inSession())
        announce(`${formatCount(succeeded.length, 'contact')} imported`);
      if (!isCurrent()) {
        if (failures.length > 0 && inSession()) this.reportLate(describeFailures(failures, names));
        return;
      }
      this.markImported(new Set(succeeded));
      if (failures.length === 0) {
        this.set({ saving: false });
        return onDone();
      }
      const importError = `Some contacts need attention. ${describeFailures(failures, names)}`;
      this.set({ saving: false, importError });
    } catch (error) {
      if (!isCurrent()) return;
      this.set({ saving: false, importError: describeContactError(error) });
    }
    await this.load();
  }

  private async runImport(isCurrent: () => boolean): Promise<ContactWorkflowResult> {
    const requestId = crypto.randomUUID();
    const unsubscribe = window.zulvo.contacts.onWorkflowProgress((event) => {
      if (event.requestId !== requestId || !isCurrent()) return;
      const { isInterrupted, completed, total } = event;
      this.set({ progress: isInterrupted ? RETRYING : `Importing ${completed} of ${total} batches…` });
    });
    const contacts = [...this.state.selection.values()].map(toEntry);
    try {
      const { organizationId } = this;
      return await this.workflows.run({ kind: 'import', organizationId, contacts }, requestId);
    } finally {
      unsubscribe();
    }
  }

  private markImported(userIds: ReadonlySet<string>): void {
    this.set({
      selection: new Map([...this.state.selection].filter(([id]) => !userIds.has(id))),
      candidates: this.state.candidates.map((person) =>
        userIds.has(person.telegramUserId) ? { ...person, disabledReason: 'Already included' } : person,
      ),
    });
  }
}
