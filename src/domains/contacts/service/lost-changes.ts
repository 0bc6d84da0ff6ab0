import type { ContactNotesPayload } from '../../../shared/contact-records';
import type { ContactMutationKey, ContactMutations, ContactScope } from '../../../shared/contact-requests';
import { failUnlessDone } from '../../../shared/lost-answers';
import { hasLostAnswer } from '../../../sync';
import type { MutationResults } from '../backend/gateway';
import type { ServiceContext } from './context';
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
  deleteNote: (change) => () =>
    notesIf(change, ({ items }) => items.every(({ id }) => id !== change.input.noteId)),
  delete:
    ({ context, viewerId, input: { organizationId, contactId } }) =>
    async () => {
      await context.reconciliation.reconcileOrganizationIfActive(organizationId);
      return context.contacts.get(viewerId, organizationId, contactId)
        ? null
        : { status: 'applied', events: [] };
    },
};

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
  const lookUp = lookups[key]?.(change);
  const send = () => context.api.require(key, { input });
  if (!lookUp) return send();
  return failUnlessDone(send, async (error) => (hasLostAnswer(error) ? lookUp() : null));
}
