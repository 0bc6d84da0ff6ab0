/*
 * Builds the resolvers that change contacts: imports, names, labels, subgroup, access, ownership
 * and notes. Except for the import, each goes through `mutation`, which finds the contact as the
 * viewer sees it, passes a Scene to a change function and turns the resulting ContactChange into
 * the answer. The change functions first demand their rights and limits and call `write` last, so
 * a refused request writes nothing. The callback given to `write` receives the stamp, whose
 * revision and time go into the new fields.
 */
import type { LabelType, Visibility } from '../../world/contacts';
import { refusals } from '../errors';
import type { OperationFamily, RequestContext, Services } from '../operations/family';
import type { Stamp } from './directory';
import type { ContactArgs } from './read-operations';
import { type Contact, type ContactChange, type Holder, holderOf, isVisibleTo, type Note } from './records';
import { changeSchema } from './schema';
import { type DirectoryView, refuse } from './view';

const MAX_IMPORT_BATCH = 50;
const MAX_NAME_LENGTH = 80;
const MAX_LABELS_PER_TYPE = 10;
const MAX_NOTE_LENGTH = 240;
const MAX_NOTES_PER_VISIBILITY = 20;

interface ImportedPerson {
  telegramUserId: string;
  name: string;
  firstName?: string | null;
  lastName?: string | null;
  username?: string | null;
  isBot?: boolean | null;
  sharingMode?: string | null;
}

type NoteInput = Pick<Note, 'body' | 'visibility'> & { noteId?: string | null };

/** A member about to change a contact that they see. */
interface Scene {
  view: DirectoryView;
  contact: Contact;
  /**
   * Worked out from the contact as it was before the change.
   */
  rights: ReturnType<DirectoryView['capabilities']>;
  write(action: string, make: (stamp: Stamp) => Partial<Contact>, isPrivate?: boolean): ContactChange;
}

/** Every change of a contact, with the rights and limits that the backend enforces. */
export function contactChangeOperations({ contacts }: Services): OperationFamily {
  /**
   * A mutation of one contact. Its answer has the fields of all result types; the document selects from them.
   */
  function mutation<Input>(change: (scene: Scene, input: Input) => ContactChange) {
    return ({ input }: { input: ContactArgs & Input }, context: RequestContext) => {
      const view = contacts.viewOf(context, input.organizationId);
      const contact = view.contact(input.contactId);
      // The old contact is spread first, so `make` returns only the fields that change. Nested
      // values such as `labelIds` are replaced whole, so `make` has to carry over the parts that
      // stay.
      const write: Scene['write'] = (action, make, isPrivate) =>
        view.directory.write({ action, actorId: view.userId, isPrivate }, (stamp) => ({
          ...contact,
          ...make(stamp),
        }));
      const made = change({ view, contact, rights: view.capabilities(contact), write }, input);
      // A change can cost the viewer their own access, as when they remove themselves from a
      // limited contact. The answer then reports accessLost and holds neither the contact nor its
      // notes.
      const after = isVisibleTo(made.after, view.userId) ? made.after : null;
      return {
        status: 'applied',
        events: view.events(made),
        accessLost: after === null,
        contact: after && view.bundle(after),
        notes: after && view.notes(after),
      };
    };
  }

  return {
    schema: changeSchema,
    resolvers: {
      importContacts({ input }: { input: { organizationId: string; contacts: ImportedPerson[] } }, context) {
        const view = contacts.viewOf(context, input.organizationId);
        demand(input.contacts.length <= MAX_IMPORT_BATCH, 'CONTACT_IMPORT_BATCH_TOO_LARGE');
        // The whole batch is checked before the first person is written, so one bot or blank name
        // refuses all of it.
        for (const person of input.contacts) {
          demand(!person.isBot, 'contact_bot_not_allowed');
          demand(person.name.trim() !== '', 'INVALID_CONTACT_NAME');
        }
        return {
          status: 'applied',
          events: input.contacts.flatMap((person) => view.events(importPerson(view, person))),
        };
      },
      updateContact: mutation(rename),
      setContactAttributeOptions: mutation(setLabels),
      setContactSubgroup: mutation(setSubgroup),
      updateContactAccess: mutation(updateAccess),
      removeMyContactAccess: mutation(({ view, contact, rights, write }) => {
        demand(rights.canRemoveSelf, 'contact_delete_not_allowed');
        // The owner is refused by the demand above, so `ownerId` never points to someone who has
        // just left the holders this way.
        const holders = contact.holders.filter(({ userId }) => userId !== view.userId);
        return write('access_removed_by_self', () => ({ holders }));
      }),
      transferContactOwnership: mutation(transferOwnership),
      deleteContact: mutation(({ rights, write }) => {
        demand(rights.canDeleteFromWorkspace, 'global_contact_delete_not_allowed');
        // The contact is only marked as deleted; its holders and notes stay in the record.
        return write('contact_deleted', () => ({ isDeleted: true }));
      }),
      addContactNote: mutation((scene, input: NoteInput) => writeNote(scene, 'add_note', null, input)),
      updateContactNote: mutation((scene, input: NoteInput) =>
        writeNote(scene, 'update_note', changeableNote(scene, input.noteId), input),
      ),
      deleteContactNote: mutation((scene, input: { noteId: string }) =>
        writeNote(scene, 'delete_note', changeableNote(scene, input.noteId), null),
      ),
    },
  };
}

/**
 * Being an assertion, it also narrows types: after it, callers use a looked-up label or note
 * without another null check.
 */
function demand(holds: unknown, code: string): asserts holds {
  if (!holds) throw refuse(code);
}

/** The holders with this member among them, changed as given. */
function withHolder(contact: Contact, userId: string, fields: Partial<Holder>): Holder[] {
  const holder = holderOf(contact, userId) ?? { userId, importedAt: null, grant: null, blockedAt: null };
  // Holders are compared by identity. A newly made one matches nobody and is simply appended; an
  // existing one is taken out and put back at the end with the changes.
  return [...contact.holders.filter((other) => other !== holder), { ...holder, ...fields }];
}

/** A workspace has one contact for each person: whoever imports them again joins its holders. */
function importPerson({ directory, userId }: DirectoryView, person: ImportedPerson): ContactChange {
  const { telegramUserId, name, firstName = null, lastName = null, username = null } = person;
  return directory.write({ action: 'contact_imported', actorId: userId }, (stamp) => {
    // The imported names are used only for a new contact; one that exists keeps its own.
    const contact =
      directory.contactOf(telegramUserId) ??
      directory.newContact(
        { telegramUserId, name: name.trim(), firstName, lastName, username },
        userId,
        stamp,
      );
    // The time of the first import is kept. A member who had only a grant now counts as an
    // importer too, and keeps the grant.
    const holders = withHolder(contact, userId, {
      importedAt: holderOf(contact, userId)?.importedAt ?? stamp.at,
    });
    // Only 'workspace' has an effect here: any other mode leaves the visibility as it is. When a
    // second member imports a contact that is private to one holder, there are two holders and it
    // becomes limited.
    const wished = person.sharingMode === 'workspace' ? 'workspace' : contact.visibility;
    return { ...contact, holders, visibility: visibilityFor(wished, holders) };
  });
}

/** A contact that two people hold is not private. */
function visibilityFor(wished: Visibility, holders: readonly Holder[]): Visibility {
  return wished === 'private' && holders.length > 1 ? 'limited' : wished;
}

function rename({ rights, write }: Scene, input: { firstName: string; lastName: string }): ContactChange {
  demand(rights.canEditFields, 'contact_edit_not_allowed');
  const [firstName, lastName] = [input.firstName.trim(), input.lastName.trim()];
  const name = `${firstName} ${lastName}`.trim();
  // One of the two names may be empty: 'A' and '' give 'A'. Spreading the string counts code
  // points, so an emoji made of one surrogate pair counts as one character, not two.
  demand(name !== '' && [...name].length <= MAX_NAME_LENGTH, 'INVALID_CONTACT_NAME');
  return write('contact_updated', () => ({ firstName, lastName, name }));
}

function setLabels(
  { view, contact, rights, write }: Scene,
  { type, optionIds }: { type: LabelType; optionIds: string[] },
): ContactChange {
  demand(rights.canEditFields, 'contact_edit_not_allowed');
  // Duplicates go before the limit is checked, so eleven ids with one repeated count as ten.
  const ids = [...new Set(optionIds)];
  demand(ids.length <= MAX_LABELS_PER_TYPE, `CONTACT_${type.toUpperCase()}_ASSIGNMENT_LIMIT_EXCEEDED`);
  for (const id of ids) {
    const label = view.directory.labels.get(id);
    demand(label?.type === type && !label.deleted, 'INVALID_CONTACT_ATTRIBUTE_ASSIGNMENT');
    // An archived label may stay assigned, but can't be assigned to further contacts.
    demand(
      label.status === 'active' || contact.labelIds[type].includes(id),
      `invalid_contact_${type}_option`,
    );
  }
  // The given ids replace all labels of this type, so an empty list clears them; labels of other
  // types stay.
  return write('attributes_changed', () => ({ labelIds: { ...contact.labelIds, [type]: ids } }));
}

function setSubgroup(
  { view, contact, write }: Scene,
  { subgroupId }: { subgroupId?: string | null },
): ContactChange {
  // Both ends of a move are checked: the viewer needs the subgroup that the contact leaves as well
  // as the one it enters. A missing id passes, and a missing target takes the contact out of its
  // subgroup.
  for (const id of [contact.subgroup?.id, subgroupId]) {
    demand(!id || view.subgroupIds.includes(id), 'contact_subgroup_assignment_not_allowed');
  }
  return write('contact_updated', ({ rev }) => ({ subgroup: subgroupId ? { id: subgroupId, rev } : null }));
}

/** The granted people are replaced; the owner and those who have imported the person stay. */
function updateAccess(
  { view, contact, rights, write }: Scene,
  { mode, grantedUserIds }: { mode: Visibility; grantedUserIds: string[] },
): ContactChange {
  demand(rights.canManageVisibility, 'contact_owner_required');
  demand(mode !== 'private' || rights.isRecordOwner, 'contact_private_record_owner_required');
  // Private mode ignores the given list, so all grants are withdrawn.
  const granted = new Set(mode === 'private' ? [] : grantedUserIds);
  if (![...granted].every((userId) => view.directory.isMember(userId))) {
    throw refusals.invalid('Mutation prerequisite not satisfied');
  }
  return write('access_changed', ({ at }) => {
    const userIds = new Set([...contact.holders.map(({ userId }) => userId), ...granted]);
    const holders = [...userIds].flatMap((userId) => {
      const holder = holderOf(contact, userId) ?? { userId, importedAt: null, grant: null, blockedAt: null };
      if (userId === contact.ownerId) return holder;
      const grant = granted.has(userId) ? (holder.grant ?? { at, byUserId: view.userId }) : null;
      return grant || holder.importedAt ? { ...holder, grant } : [];
    });
    // Private mode can still end as limited: an importer can't be dropped here, and with the owner
    // that makes two holders.
    return { holders, visibility: visibilityFor(mode, holders) };
  });
}

/** The former owner keeps their access. */
function transferOwnership(
  { view, contact, rights, write }: Scene,
  { targetUserId }: { targetUserId: string },
): ContactChange {
  demand(rights.canTransferOwnership, 'contact_ownership_transfer_not_allowed');
  demand(targetUserId !== contact.ownerId, 'contact_transfer_target_invalid');
  demand(view.directory.isMember(targetUserId), 'contact_transfer_target_not_found');
  return write('ownership_transferred', ({ at }) => {
    // A target who already holds the contact keeps their entry as it is. Otherwise they are added
    // with a grant, which turns a private contact of one holder into a limited one.
    const holders = holderOf(contact, targetUserId)
      ? contact.holders
      : withHolder(contact, targetUserId, { grant: { at, byUserId: view.userId } });
    return { ownerId: targetUserId, holders, visibility: visibilityFor(contact.visibility, holders) };
  });
}

function changeableNote({ view, contact }: Scene, noteId: string | null | undefined): Note {
  const note = contact.notes.find(({ id }) => id === noteId);
  // A note that the viewer may not read fails just like one that doesn't exist, so the error
  // doesn't reveal it. This must come before the check of who may change it.
  demand(note && view.mayRead(note), 'contact_note_not_found');
  demand(view.mayChange(note), 'contact_note_author_required');
  return note;
}

/** Adds a note (no `old`), replaces one, or deletes one (no `input`). */
function writeNote(
  { view, contact, write }: Scene,
  action: string,
  old: Note | null,
  input: NoteInput | null,
): ContactChange {
  // The note being replaced doesn't count towards the limit: with 20 shared notes, one can still
  // be edited (19 others), but a 21st is refused.
  const others = contact.notes.filter((note) => note !== old);
  // The author stays the same when someone else edits a shared note.
  const authorTelegramUserId = old?.authorTelegramUserId ?? view.userId;
  if (input) {
    const { body, visibility } = input;
    const isShared = visibility === 'shared';
    demand(body.trim() !== '', 'CONTACT_NOTE_EMPTY');
    demand([...body.trim()].length <= MAX_NOTE_LENGTH, 'CONTACT_NOTE_TOO_LONG');
    // Only the author can make a note private; anyone else would be hiding it in another person's
    // name.
    demand(isShared || authorTelegramUserId === view.userId, 'contact_note_author_required');
    // Counts just the notes that the viewer may read, so the private notes of others neither use
    // up the limit nor show through it.
    const alike = others.filter((note) => note.visibility === visibility && view.mayRead(note));
    demand(
      alike.length < MAX_NOTES_PER_VISIBILITY,
      `CONTACT_${isShared ? 'SHARED' : 'PRIVATE'}_NOTE_LIMIT_EXCEEDED`,
    );
  }
  // Holds the visibility before and after. A shared note that becomes private touches both, so
  // both revisions below move on.
  const touched = [old?.visibility, input?.visibility];
  const make = ({ rev, at }: Stamp): Partial<Contact> => {
    // Null on deletion, as there is no input. An edit keeps the id and the creation time, but
    // moves the note to the end of the list.
    const note = input && {
      id: old?.id ?? view.directory.newId('note'),
      authorTelegramUserId,
      body: input.body.trim(),
      visibility: input.visibility,
      createdAt: old?.createdAt ?? at,
      updatedAt: at,
      rev,
    };
    return {
      notes: note ? [...others, note] : others,
      ...(touched.includes('shared') && { sharedNotesRev: rev }),
      ...(touched.includes('only_me') && {
        privateNotesRevs: { ...contact.privateNotesRevs, [view.userId]: rev },
      }),
    };
  };
  // The change is private only if the note was shared neither before nor after; otherwise the
  // others would not learn that a shared note has gone.
  return write(action, make, !touched.includes('shared'));
}
