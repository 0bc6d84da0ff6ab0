import { codedError } from '../../../shared/coded-error';
import { namesOf } from '../../../shared/contact-names';
import type { ContactAccessEntry, ContactRecord } from '../../../shared/contact-records';
import type { ContactMutationKey, ContactMutations, ContactScope } from '../../../shared/contact-requests';
import { mergeEdits } from '../../../shared/merge-edits';
import type { ServiceContext } from './context';

type Input<Key extends ContactMutationKey> = ContactMutations[Key]['input'];
type ReadPeople = (scope: ContactScope & { accessRevision: string }) => Promise<ContactAccessEntry[]>;

/** The present values of the fields that a mutation replaces whole. */
const latestFields: {
  [Key in ContactMutationKey]?: (
    contact: ContactRecord,
    input: Input<Key>,
    readPeople: ReadPeople,
  ) => object | Promise<object>;
} = {
  update: namesOf,
  setAttributeOptions: (contact, { type }) => ({
    optionIds: type === 'company' ? contact.companyOptionIds : contact.positionOptionIds,
  }),
  async updateAccess(contact, { organizationId, contactId, mode }, readPeople) {
    const { visibilityMode, accessRev, viewerCapabilities } = contact;
    const people = viewerCapabilities.canManageIncludedPeople
      ? await readPeople({ organizationId, contactId, accessRevision: accessRev })
      : contact.includedPeople;
    const granted = people.filter((person) => person.hasGrantedAccess && !person.isRecordOwner);
    return {
      // Nobody can be chosen for a private contact, so whoever chooses people goes against a colleague's "Private".
      mode: visibilityMode === 'private' ? mode : visibilityMode,
      grantedUserIds: granted.map(({ telegramUserId }) => telegramUserId),
    };
  },
};

/** The input to send: what the user has changed since `seen`, laid over the contact as it is now. */
export async function mergeWithLatest<Key extends ContactMutationKey>(
  { contacts }: ServiceContext,
  viewerId: string,
  key: Key,
  input: Input<Key>,
  readPeople: ReadPeople,
): Promise<Input<Key>> {
  const { seen, ...edited } = input as Input<Key> & { seen?: object };
  if (!seen || !('contactId' in input)) return edited as Input<Key>;
  const contact = contacts.get(viewerId, input.organizationId, input.contactId);
  if (!contact) throw codedError('CONTACT_NOT_FOUND');
  const current = await latestFields[key]?.(contact, input, readPeople);
  return (current ? mergeEdits<object>(seen, edited, current) : edited) as Input<Key>;
}
