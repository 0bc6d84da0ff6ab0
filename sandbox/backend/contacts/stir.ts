/*
 * Applies random contact and label mutations to a backend, in the name of its own members. Each
 * round draws a contact, a label and a mutation name, puts the draws into a `Scene`, and lets the
 * function of that name in `actions` turn the scene into an input for `act`. The directory is
 * looked up once, but its contacts and labels are read again in each round, so later rounds build
 * on earlier changes. The choices all come from the `random` that is passed in, so adding or
 * reordering a draw shifts the ones after it.
 */
import type { Random } from '../../world';
import { isRefusal } from '../errors';
import type { Directory } from './directory';
import type { Contact, Label } from './records';

interface Scene {
  random: Random;
  directory: Directory;
  contact: Contact;
  label: Label;
  /**
   * A function and not a value, because one input may need several independent draws.
   */
  somebody(): string;
}

/** The parts of a backend that `stirContacts` uses. */
interface Stirred {
  contacts: { of(organizationId: string): Directory };
  /**
   * Must reject with an error that `isRefusal` recognises when the change is not allowed; any
   * other rejection ends the run.
   */
  act(telegramUserId: string, field: string, args: Record<string, unknown>): Promise<unknown>;
}

/**
 * Picks among all notes of the contact, including other people's, so the actor may well be
 * refused. The emoji takes two UTF-16 code units, which exercises code that measures or hashes the
 * text.
 */
const noteOf = ({ random, contact }: Scene) => ({
  contactId: contact.id,
  noteId: contact.notes.length > 0 ? random.pick(contact.notes).id : '',
  body: `Note ${random.between(1, 999)} 🙂`,
  visibility: random.pick(['shared', 'only_me']),
});
/**
 * `expectedRev` is read from the label in the same round, so it is the revision that the label has
 * just before the mutation.
 */
const labelOf = ({ label }: Scene) => ({
  optionId: label.id,
  type: label.type,
  expectedRev: label.rev,
  confirmInUse: true,
});
const contactOf = ({ contact }: Scene) => ({ contactId: contact.id });
/**
 * At most twelve different names exist, so creating and renaming soon run into names that are
 * already taken.
 */
const labelName = (random: Random) => `Étiquette ${random.between(1, 12)}`;

/** Inputs for the mutations, drawn from what the directory holds. */
const actions: Record<string, (scene: Scene) => Record<string, unknown>> = {
  // Ids come from a narrow range, so an import can name a person who is already a contact, or the
  // same person twice in one batch.
  importContacts: ({ random }) => ({
    contacts: Array.from({ length: random.between(1, 3) }, () => ({
      telegramUserId: String(random.between(1, 200)),
      name: `Ölaf "${random.between(1, 999)}"`,
      sharingMode: random.pick(['workspace', 'private']),
    })),
  }),
  updateContact: (scene) => ({
    ...contactOf(scene),
    firstName: 'Ярослав',
    lastName: `${scene.random.between(1, 999)}`,
  }),
  setContactAttributeOptions: (scene) => ({
    ...contactOf(scene),
    type: scene.label.type,
    optionIds: [scene.label.id],
  }),
  // `limited` fills two of the four places, so it is drawn half of the time. The granted ids are
  // drawn independently: the list may be empty or repeat a member.
  updateContactAccess: (scene) => ({
    ...contactOf(scene),
    mode: scene.random.pick(['workspace', 'limited', 'limited', 'private']),
    grantedUserIds: Array.from({ length: scene.random.between(0, 3) }, scene.somebody),
  }),
  // `null` has the same chance as each active subgroup: with three of them, one draw in four is
  // `null`. It also keeps the list from being empty.
  setContactSubgroup: (scene) => ({
    ...contactOf(scene),
    subgroupId: scene.random.pick([
      null,
      ...scene.directory.workspace.active('subgroup').map(({ id }) => id),
    ]),
  }),
  transferContactOwnership: (scene) => ({ ...contactOf(scene), targetUserId: scene.somebody() }),
  removeMyContactAccess: contactOf,
  deleteContact: contactOf,
  addContactNote: noteOf,
  updateContactNote: noteOf,
  deleteContactNote: noteOf,
  createContactAttributeOption: ({ random, label }) => ({ type: label.type, name: labelName(random) }),
  renameContactAttributeOption: (scene) => ({ ...labelOf(scene), name: labelName(scene.random) }),
  deleteContactAttributeOption: labelOf,
  setContactAttributeOptionArchived: (scene) => ({ ...labelOf(scene), archived: scene.random.chance(0.5) }),
};
/** Changes of visibility are the most likely to break a copy, so they get a higher weight. */
const weightedActions = [...Object.keys(actions), ...Array<string>(4).fill('updateContactAccess')];

/**
 * Makes members change, share, hide and delete contacts at random until `count` changes have succeeded, or nothing is
 * left to change: a new workspace has neither contacts nor labels.
 */
export async function stirContacts(
  backend: Stirred,
  organizationId: string,
  { random, count }: { random: Random; count: number },
): Promise<void> {
  const directory = backend.contacts.of(organizationId);
  const memberIds = directory.workspace
    .active('membership')
    .map(({ telegramUserId }) => telegramUserId)
    .filter((userId) => directory.isMember(userId));
  const somebody = () => random.pick(memberIds);
  // There is no update step, because `done` grows only after `act` has succeeded; a refused round
  // costs nothing from `count`.
  for (let done = 0; done < count && directory.contacts.size > 0 && directory.labels.size > 0; ) {
    const contact = random.pick([...directory.contacts.values()]);
    const scene = {
      random,
      directory,
      contact,
      somebody,
      label: random.pick([...directory.labels.values()]),
    };
    // `updateContactAccess` fills 5 of the 19 entries: once among the 15 keys and four more times
    // through the added weight.
    const name = random.pick(weightedActions);
    // Seven times in ten the actor is a holder of the contact, who is more likely to have the
    // right. A contact without holders falls back to any member.
    const actor =
      random.chance(0.7) && contact.holders.length > 0 ? random.pick(contact.holders).userId : somebody();
    try {
      await backend.act(actor, name, { input: { organizationId, ...actions[name]!(scene) } });
      done += 1;
    } catch (error) {
      // The person may lack the right: the next round picks another one.
      if (!isRefusal(error)) throw error;
    }
  }
}
