/*
 * Reads a contact's notes from the local copy and brings in newer ones from the backend. A refresh
 * first looks for a running fetch of the same notes, otherwise it starts one, and the answer
 * passes through commit before the callers see it. The projection epoch is read before the request
 * and compared after it, so an answer that was overtaken meanwhile is not stored. Refusals about
 * policy or a vanished contact become a state plus a reconcile, while other errors reach the
 * caller.
 */
import { codedError } from '../../../shared/coded-error';
import { Epoch } from '../../../shared/concurrency';
import type { ContactNotesPayload, ContactNotesState } from '../../../shared/contact-records';
import type { ContactScope } from '../../../shared/contact-requests';
import { errorMessage } from '../../../shared/error-text';
import { areNotesAtLeast } from '../persistence/notes-store';
import type { ServiceContext } from './context';

export const missingNotes: ContactNotesState = { payload: null, status: 'missing' };

const policyChanged = /CONTACT_POLICY_REVISION_CHANGED/i;
/**
 * The s flag lets the gap before the path span line breaks, as the message may have several lines.
 */
const contactIsGone =
  /Cannot return null for non-nullable type: 'ContactNotesPayload'.*\/contactNotes|CONTACT_NOT_FOUND/is;

/** The notes of the contacts: fetched whole, verified, stored, and never replaced by older ones. */
export class ContactNotes {
  private readonly generation = new Epoch();
  /**
   * Keyed by viewer, organization and contact. The isWanted kept here belongs to the caller that
   * started the fetch, and it decides whether later callers may still join.
   */
  private readonly refreshes = new Map<
    string,
    { outcome: Promise<ContactNotesState>; isWanted(): boolean }
  >();

  constructor(private readonly context: ServiceContext) {}

  cached(viewerId: string, { organizationId, contactId }: ContactScope): ContactNotesState {
    const { contacts } = this.context;
    const contact = contacts.get(viewerId, organizationId, contactId);
    return contact ? contacts.inspectNotes(viewerId, organizationId, contactId, contact) : missingNotes;
  }

  /** Stores notes that were requested under the given projection epoch, unless their contact was deleted. */
  commit(
    viewerId: string,
    scope: ContactScope,
    payload: ContactNotesPayload,
    epoch: number | null,
  ): ContactNotesState {
    const { context } = this;
    const { organizationId, contactId } = scope;
    const contact = context.contacts.get(viewerId, organizationId, contactId);
    // An overtaken answer is no error: the caller gets what the store holds now.
    if (!contact || context.isOvertaken(viewerId, organizationId, epoch)) return this.cached(viewerId, scope);
    // The contact is read afresh above, so the payload is measured against its present revisions,
    // not those at the time of the request.
    if (!areNotesAtLeast(payload, contact)) throw codedError('CONTACT_NOTES_STALE_RESPONSE');
    context.contacts.replaceNotes(viewerId, organizationId, contactId, payload);
    context.announce(organizationId, 'workspace_contact_notes', 'workspace_contact_note_state');
    const state = this.cached(viewerId, scope);
    if (state.status === 'ahead') context.startReconcile(organizationId);
    return state;
  }

  /** Fetches the notes, or joins a running fetch that has not been cancelled. */
  refresh(viewerId: string, scope: ContactScope, isWanted: () => boolean): Promise<ContactNotesState> {
    const { organizationId, contactId } = scope;
    if (!this.context.contacts.get(viewerId, organizationId, contactId)) return Promise.resolve(missingNotes);
    const key = `${viewerId}:${organizationId}:${contactId}`;
    const pending = this.refreshes.get(key);
    if (pending?.isWanted()) return pending.outcome;
    const outcome = this.fetch(viewerId, scope, isWanted).finally(() => {
      // A cancelled fetch can settle after a newer one took its key. Comparing the outcome keeps
      // the late one from removing the entry of the newer.
      if (this.refreshes.get(key)?.outcome === outcome) this.refreshes.delete(key);
    });
    this.refreshes.set(key, { outcome, isWanted });
    return outcome;
  }

  /** Makes every fetch in flight end without storing its answer. */
  invalidatePending(): void {
    // Raising stops the fetches in flight; clearing the map makes the next refresh start its own
    // instead of joining one that is bound to fail.
    this.generation.raise();
    this.refreshes.clear();
  }

  private async fetch(
    viewerId: string,
    scope: ContactScope,
    isWanted: () => boolean,
  ): Promise<ContactNotesState> {
    const { context } = this;
    const { organizationId } = scope;
    // Must be read before the request, or a change during the wait would go unnoticed in commit.
    const epoch = context.epochOf(viewerId, organizationId);
    const isCurrent = this.generation.begin();
    const assertWanted = () => {
      if (!isCurrent() || !isWanted()) throw codedError('CONTACT_NOTES_CANCELLED');
    };
    try {
      const payload = await context.api.request('notes', scope);
      assertWanted();
      // An empty answer falls through to the end and is treated like a contact that is gone.
      if (payload) return this.commit(viewerId, scope, payload, epoch);
    } catch (error) {
      // Checked again so that a cancelled fetch reports its cancellation, whatever the request
      // failed with, and starts no reconcile.
      assertWanted();
      const failure = errorMessage(error);
      if (policyChanged.test(failure)) {
        context.startReconcile(organizationId);
        return this.cached(viewerId, scope);
      }
      if (!contactIsGone.test(failure)) throw error;
    }
    // The backend no longer knows the contact, but the projection still has it.
    context.startReconcile(organizationId);
    return missingNotes;
  }
}
