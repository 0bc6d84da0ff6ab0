/*
 * Sends a change and, if the answer was lost on the way, finds out whether the backend made the
 * change all the same. `sendChange` prepares a lookup before sending; after a lost answer the
 * lookup reads fresh state, from the refreshed local copy or directly from the backend, and
 * compares it with the input. If the state shows the change, the lookup builds a result in the
 * shape of a real answer, so that the caller can go on as usual. Kinds of change without a lookup
 * are simply sent.
 */
import type { ContactNotesPayload, ContactRecord } from '../../../shared/contact-records';
import type { ContactMutationKey, ContactMutations, ContactScope } from '../../../shared/contact-requests';
import { failUnlessDone } from '../../../shared/lost-answers';
import { hasLostAnswer } from '../../../sync';
import type { MutationResults } from '../backend/gateway';
import type { ServiceContext } from './context';
import { fetchIncludedPeople } from './included-people';
import type { ContactNotes } from './notes';

interface Change<Input> {
  context: ServiceContext;
  notes: ContactNotes;
  viewerId: string;
  input: Input;
}

/** Prepared before the change is sent. Returns what its answer would have said, or null if it was not made. */
type Lookup<Key extends ContactMutationKey> = (
  change: Change<ContactMutations[Key]['input']>,
) => () => Promise<MutationResults[Key] | null>;

/** The changes that would be made twice, or missed, if they were taken for failed. */
const lookups: { [Key in ContactMutationKey]?: Lookup<Key> } = {
  // The ids of the cached notes are taken before sending, to tell the new note from an older one
  // with the same text. If the viewer already had a note "ok" with id 1, only an "ok" with another
  // id proves the change. Without cached notes `earlier` is undefined, no note can match, and the
  // change counts as not made.
  addNote(change) {
    const { viewerId, input } = change;
    const earlier = change.notes.cached(viewerId, input).payload?.items;
    return () =>
      notesIf(change, ({ items }) =>
        items.some(
          (note) =>
            note.authorTelegramUserId === viewerId &&
            note.body === input.body &&
            earlier?.every(({ id }) => id !== note.id),
        ),
      );
  },
  updateNote: (change) => () =>
    notesIf(change, ({ items }) =>
      items.some(
        ({ id, body, visibility }) =>
          id === change.input.noteId && body === change.input.body && visibility === change.input.visibility,
      ),
    ),
  // An empty list of notes also counts as deleted.
  deleteNote: (change) => () =>
    notesIf(change, ({ items }) => items.every(({ id }) => id !== change.input.noteId)),
  delete: (change) => () => changeIf(change, (contact) => !contact),
  // A contact that has left the copy counts as done, as does one that remains without an entry for
  // the viewer.
  removeMyAccess: (change) => () => changeIf(change, (contact) => !contact?.viewerAccess),
  // A missing contact yields undefined here, which equals neither a subgroup's id nor null, so it
  // does not count as done.
  setSubgroup: (change) => () =>
    changeIf(change, (contact) => contact?.subgroupId === change.input.subgroupId),
  transferOwnership: (change) => () =>
    changeIf(change, (contact) => contact?.recordOwnerId === change.input.targetUserId),
  updateAccess: (change) => async () => {
    const { context, viewerId, input } = change;
    const { mode, grantedUserIds } = input;
    // A contact that is gone is accepted, because the change may have taken away the viewer's own
    // access.
    const made = await changeIf(change, (contact) => !contact || contact.visibilityMode === mode);
    if (!made) return null;
    const accessLost = !context.contacts.get(viewerId, input.organizationId, input.contactId);
    if (!accessLost && mode === 'limited') {
      const people = await fetchIncludedPeople(context, viewerId, input);
      const granted = people.filter((person) => person.hasGrantedAccess && !person.isRecordOwner);
      // The owner is left out, then both sets must agree. With 1 and 2 wanted, a granted 1 and 3
      // fails here, and 1 alone fails the comparison of lengths below.
      const isAsWanted = granted.every(({ telegramUserId }) => grantedUserIds.includes(telegramUserId));
      if (!isAsWanted || granted.length < grantedUserIds.length) return null;
    }
    // `made` carries `discarded: true`, so `applyAccessChange` returns this result at once and
    // never reads the null contact as lost access.
    return { ...made, accessLost, contact: null };
  },
  createAttributeOption:
    ({ context, viewerId, input: { organizationId, type, name } }) =>
    async () => {
      // Only the labels are refreshed. An archived label of that name does not prove that the
      // change was made.
      await context.refresh(organizationId, 'attributes');
      const label = context.labels.findByName(viewerId, organizationId, type, name);
      return label?.status === 'archived' ? null : label;
    },
};

/** For changes that the local copy shows once it is up to date. */
async function changeIf(
  { context, viewerId, input: { organizationId, contactId } }: Change<ContactScope>,
  showsChange: (contact: ContactRecord | null) => boolean,
): Promise<MutationResults['delete'] | null> {
  await context.refresh(organizationId);
  const contact = context.contacts.get(viewerId, organizationId, contactId);
  // The refresh has already brought in the change, so there are no events left to apply.
  return showsChange(contact) ? { status: 'applied', events: [], discarded: true } : null;
}

/**
 * Asks the backend rather than the cache. The notes it returns become the result's notes, which
 * `applyNoteChange` can then store.
 */
async function notesIf(
  { context, input }: Change<ContactScope>,
  showChange: (notes: ContactNotesPayload) => boolean,
): Promise<MutationResults['addNote'] | null> {
  const { organizationId, contactId } = input;
  const notes = await context.api.request('notes', { organizationId, contactId });
  return notes && showChange(notes) ? { status: 'applied', events: [], notes } : null;
}

/** Sends a change; it fails only if it was not made, or if that cannot be found out. */
export async function sendChange<Key extends ContactMutationKey>(
  change: Change<ContactMutations[Key]['input']>,
  key: Key,
): Promise<MutationResults[Key]> {
  const { context, input } = change;
  // Must come before `send`: a lookup may record the state from before the change, as the one for
  // `addNote` does.
  const lookUp = lookups[key]?.(change);
  const send = () => context.api.require(key, { input });
  if (!lookUp) return send();
  // For an error that is not a lost answer this gives null without looking anything up.
  return failUnlessDone(send, async (error) => (hasLostAnswer(error) ? lookUp() : null));
}
