/** How the answer to each mutation changes the local copy, and what is returned to the caller. */

import type { ContactProjectionBundle, ContactProjectionEvent } from '../../../shared/contact-records';
import type {
  AttributeOptionResult,
  ContactAccessResult,
  ContactChangeResult,
  ContactMutationKey,
  ContactMutations,
  ContactNoteResult,
  ContactScope,
  WorkspaceScope,
} from '../../../shared/contact-requests';
import { errorMessage } from '../../../shared/error-text';
import type { MutationResults } from '../backend/gateway';
import { isAttributeOptionUniqueViolation } from '../persistence/attribute-repository';
import { areNotesAtLeast } from '../persistence/notes-store';
import { contactFromBundle } from '../persistence/rows';
import type { ServiceContext } from './context';
import type { ContactNotes } from './notes';

/** One mutation that the backend has answered. */
interface Answered<Input> {
  context: ServiceContext;
  notes: ContactNotes;
  viewerId: string;
  /**
   * The input as the caller passed it. `mutate` may send a version merged with the latest fields,
   * so the values that were sent cannot be read from here.
   */
  input: Input;
  /** The projection's epoch when it was sent. */
  epoch: number | null;
}

/**
 * Synchronous on purpose of order: `mutate` calls it directly after its last checkpoint, and no
 * other task can run between that check and the writes.
 */
type ApplyResult<Key extends ContactMutationKey> = (
  mutation: Answered<ContactMutations[Key]['input']>,
  result: MutationResults[Key],
) => ContactMutations[Key]['answer'];

/**
 * The mapped type demands an entry for every mutation key, so a new kind of mutation does not
 * compile until its handling is chosen here.
 */
export const applyResult: { [Key in ContactMutationKey]: ApplyResult<Key> } = {
  import: applyContactChange,
  update: applyContactChange,
  setAttributeOptions: applyContactChange,
  updateAccess: applyAccessChange,
  removeMyAccess: applyContactChange,
  setSubgroup: applyContactChange,
  addNote: applyNoteChange,
  updateNote: applyNoteChange,
  deleteNote: applyNoteChange,
  transferOwnership: applyContactChange,
  delete: applyContactChange,
  createAttributeOption: applyOption,
  deleteAttributeOption: applyOptionDeletion,
  renameAttributeOption: applyOption,
  setAttributeOptionArchived: applyOption,
};

function applyContactChange(
  { context, viewerId, input: { organizationId }, epoch }: Answered<WorkspaceScope>,
  result: MutationResults['update'],
): ContactChangeResult {
  // When this is false, `applyAnswer` has already announced the state and started a reconcile; the
  // caller only learns that the copy does not show the change yet.
  if (!context.applyAnswer(viewerId, organizationId, epoch, result.events))
    return { ...result, discarded: true };
  // Events without a bundle, and contacts that the copy does not hold, drop out, so the list can
  // be shorter than the events. A contact named by two events with bundles appears twice.
  const contacts = result.events.flatMap(
    ({ bundle }) => (bundle && context.contacts.get(viewerId, organizationId, bundle.sharedCore.id)) ?? [],
  );
  context.announce(organizationId, 'workspace_contacts');
  return { ...result, contacts };
}

function applyAccessChange(
  { context, viewerId, input: { organizationId, contactId }, epoch }: Answered<ContactScope>,
  result: MutationResults['updateAccess'],
): ContactAccessResult {
  // Such a result needs no applying, for instance the one that the lookup for a lost answer builds
  // after refreshing the copy.
  if (result.discarded) return { ...result, discarded: true };
  const { contacts } = context;
  const bundle = result.contact;
  // The contact in the answer becomes one more event, so it passes the same epoch check and the
  // same batch as the rest. With neither a contact nor events, only the epoch is checked.
  const events = bundle ? [...result.events, upsertOf(bundle)] : result.events;
  if (!context.applyAnswer(viewerId, organizationId, epoch, events)) return { ...result, discarded: true };
  // The stored record comes first because it can carry resolved labels; `contactFromBundle` leaves
  // companies and positions empty.
  const contact = bundle && (contacts.get(viewerId, organizationId, contactId) ?? contactFromBundle(bundle));
  context.announce(organizationId, 'workspace_contacts');
  const change = { ...result, discarded: false as const };
  // An answer without a contact means that the viewer can no longer see it, and is reported as
  // lost access rather than as a failure.
  return contact ? { ...change, contact } : { ...change, contact: null, accessLost: true };
}

/**
 * Wraps a contact as if it had arrived as an event. The id is derived from the revision, so the
 * same revision gives the same id: revision "7" becomes "access-response:7".
 */
function upsertOf(bundle: ContactProjectionBundle): ContactProjectionEvent {
  const { id, rev } = bundle.sharedCore;
  return {
    id: `access-response:${rev}`,
    op: 'UPSERT',
    contactId: id,
    rev,
    changeKind: 'contacts',
    eventKind: 'SHARED_CORE_UPSERT',
    bundle,
  };
}

function applyNoteChange(
  { context, notes, viewerId, input, epoch }: Answered<ContactScope>,
  result: MutationResults['addNote'],
): ContactNoteResult {
  const { contacts } = context;
  const { organizationId, contactId } = input;
  if (!context.applyAnswer(viewerId, organizationId, epoch, result.events))
    return { ...result, discarded: true };
  const contact = contacts.get(viewerId, organizationId, contactId);
  // Notes are not stored for a contact that the copy lacks, even though the backend has made the
  // change.
  if (!contact) return { ...result, contact: null, discarded: true };

  const state = contacts.getState(viewerId, organizationId);
  // Notes are stored only into a synced copy with the policy revision they were read under; a copy
  // without a state fails this too.
  const isInStep = state?.status === 'SYNCED' && state.policy_revision === result.notes.policyRevision;
  if (!isInStep || !areNotesAtLeast(result.notes, contact)) {
    // The note is saved, so this must not be reported as a failure: the user would post it again.
    // The detail watch fetches it later.
    context.announce(organizationId, 'workspace_contacts');
    context.startReconcile(organizationId);
    return { ...result, discarded: true };
  }
  // Reached only once the epoch, the contact, the policy revision and the age of the notes have
  // all been checked.
  notes.commit(viewerId, input, result.notes, epoch);
  context.announce(
    organizationId,
    'workspace_contacts',
    'workspace_contact_notes',
    'workspace_contact_note_state',
  );
  return { ...result, contact };
}

function applyOption(
  { context, viewerId, input: { organizationId } }: Answered<WorkspaceScope>,
  result: AttributeOptionResult,
): AttributeOptionResult {
  try {
    context.labels.applyMutation(viewerId, organizationId, result);
  } catch (error) {
    // A label deleted at the backend still has the name here: the copy is out of date, but the change was made.
    if (!isAttributeOptionUniqueViolation(errorMessage(error))) throw error;
    // The repair is requested before the reconcile starts, so that the request is already in place
    // when the sync runs.
    context.labels.requestRepair(viewerId, organizationId, 'CONTACT_ATTRIBUTE_LOCAL_CONFLICT');
    context.startReconcile(organizationId);
  }
  context.announce(organizationId, 'contact_attribute_options');
  // After a name conflict the label may be absent from the copy; the backend's answer is then
  // returned as it came. Otherwise the stored label is returned, with the status of this mutation
  // laid over it.
  const stored = context.labels.get(viewerId, organizationId, result.type, result.id);
  return stored ? { ...stored, mutationStatus: result.mutationStatus } : result;
}

/** The contacts that carried the label have changed too, and the answer does not name them. */
function applyOptionDeletion(
  mutation: Answered<WorkspaceScope>,
  result: AttributeOptionResult,
): AttributeOptionResult {
  const answer = applyOption(mutation, result);
  // Started after the label is handled locally and not awaited, so the contacts may still show the
  // label for a while after the answer.
  mutation.context.startReconcile(mutation.input.organizationId);
  return answer;
}
