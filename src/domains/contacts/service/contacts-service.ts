import { SingleFlight } from '../../../shared/concurrency';
import type { ContactAccessEntry, ContactNotesState } from '../../../shared/contact-records';
import type {
  ContactMutationKey,
  ContactMutations,
  ContactQueries,
  ContactQueryKey,
  ContactScope,
} from '../../../shared/contact-requests';
import type { MutationResults } from '../backend/gateway';
import { type ContactsServiceOptions, ServiceContext } from './context';
import { fetchIncludedPeople } from './included-people';
import { mergeWithLatest } from './latest-fields';
import { sendChange } from './lost-changes';
import { applyResult } from './mutation-results';
import { ContactNotes } from './notes';
import { contactQueries } from './queries';
import { handleRefusal } from './refusals';

/** Handles the page's single reads and changes of contacts. */
export class ContactsService {
  private readonly context: ServiceContext;
  private readonly notes: ContactNotes;
  private readonly accessRefreshes = new SingleFlight<string, ContactAccessEntry[]>();

  constructor(options: ContactsServiceOptions) {
    this.context = new ServiceContext(options);
    this.notes = new ContactNotes(this.context);
  }

  async query<Key extends ContactQueryKey>(
    viewerId: string,
    key: Key,
    args: ContactQueries[Key]['args'],
  ): Promise<ContactQueries[Key]['answer']> {
    return contactQueries[key](this.context, viewerId, args);
  }

  /** As for `ServiceContext`. */
  refresh(organizationId: string): Promise<void> {
    return this.context.refresh(organizationId);
  }

  /**
   * Sends a change and applies its answer to the local copy, unless a new baseline has begun meanwhile. A change of
   * what the user has `seen` is laid over the copy, which should be up to date. The checkpoint may throw to abandon the
   * mutation.
   */
  async mutate<Key extends ContactMutationKey>(
    viewerId: string,
    key: Key,
    input: ContactMutations[Key]['input'],
    checkpoint: () => void = () => {},
  ): Promise<ContactMutations[Key]['answer']> {
    const { context, notes } = this;
    checkpoint();
    const sent = await mergeWithLatest(context, viewerId, key, input, (scope) =>
      this.includedPeople(viewerId, scope),
    );
    checkpoint();
    const epoch = context.epochOf(viewerId, input.organizationId);
    let result: MutationResults[Key];
    try {
      result = await sendChange({ context, notes, viewerId, input: sent }, key);
    } catch (refusal) {
      checkpoint();
      result = await handleRefusal(context, viewerId, key, input, refusal);
    }
    checkpoint();
    return applyResult[key]({ context, notes, viewerId, input, epoch }, result);
  }

  /** The stored notes, without a request. */
  notesCached(viewerId: string, scope: ContactScope): ContactNotesState {
    return this.notes.cached(viewerId, scope);
  }

  /** Fetches and stores the notes; fails with CONTACT_NOTES_CANCELLED once `isWanted` returns false. */
  async refreshNotes(
    viewerId: string,
    scope: ContactScope,
    isWanted = () => true,
  ): Promise<ContactNotesState> {
    return this.notes.refresh(viewerId, scope, isWanted);
  }

  /** Cancels every refresh of notes in flight. */
  invalidatePendingNotes(): void {
    this.notes.invalidatePending();
  }

  /** The people who have access: the stored list of that access revision, or else the backend's present one. */
  async includedPeople(
    viewerId: string,
    scope: ContactScope & { accessRevision: string },
  ): Promise<ContactAccessEntry[]> {
    const key = [viewerId, scope.organizationId, scope.contactId, scope.accessRevision] as const;
    return (
      this.context.contacts.readAccess(...key) ??
      this.accessRefreshes.run(key.join(':'), () => fetchIncludedPeople(this.context, viewerId, scope))
    );
  }
}
