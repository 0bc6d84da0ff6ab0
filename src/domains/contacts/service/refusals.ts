/**
 * Some refusals of the backend show that the local copy is out of date, or can be resolved in another way.
 */
import { codedError } from '../../../shared/coded-error';
import type { ContactMutationKey, ContactMutations, ContactScope } from '../../../shared/contact-requests';
import { errorMessage } from '../../../shared/error-text';
import type { MutationResults } from '../backend/gateway';
import type { ServiceContext } from './context';

/** Starts what a refusal of this mutation calls for; a result replaces the refusal. */
type Remedy<Key extends ContactMutationKey> = (
  context: ServiceContext,
  viewerId: string,
  input: ContactMutations[Key]['input'],
  message: string,
) => Promise<MutationResults[Key] | undefined>;

const MEMBERSHIP_STALE = 'CONTACT_INCLUDED_PEOPLE_MEMBERSHIP_STALE';
const ASSIGNMENT_STALE = 'CONTACT_ATTRIBUTE_ASSIGNMENT_STALE';

const remedies: { [Key in ContactMutationKey]?: Remedy<Key> } = {
  async updateAccess({ reconciliation }, _viewerId, { organizationId }, message) {
    if (!/Mutation prerequisite not satisfied/i.test(message)) return undefined;
    await reconciliation.repairOrganizationProjectionIfActive(organizationId, MEMBERSHIP_STALE);
    throw codedError(MEMBERSHIP_STALE);
  },

  async setAttributeOptions(context, viewerId, { organizationId }, message) {
    if (!/INVALID_CONTACT_ATTRIBUTE_ASSIGNMENTS?\b/i.test(message)) return undefined;
    context.labels.requestRepair(viewerId, organizationId, ASSIGNMENT_STALE);
    context.announce(organizationId, 'contact_attribute_projection_state');
    context.startReconcile(organizationId);
    return undefined;
  },

  /** The name belongs to an archived label, which is restored. */
  async createAttributeOption({ api, labels }, viewerId, { organizationId, type, name }, message) {
    if (!message.includes('CONTACT_ATTRIBUTE_RESTORE_REQUIRED')) return undefined;
    const archived = labels.findByName(viewerId, organizationId, type, name);
    if (!archived) return undefined;
    const input = { organizationId, optionId: archived.id, type, archived: false };
    return api.require('setAttributeOptionArchived', { input });
  },
};

/** Throws the refusal, or what explains it better, unless the mutation could be made in another way. */
export async function handleRefusal<Key extends ContactMutationKey>(
  context: ServiceContext,
  viewerId: string,
  key: Key,
  input: ContactMutations[Key]['input'],
  refusal: unknown,
): Promise<MutationResults[Key]> {
  const message = errorMessage(refusal);
  const result = await remedies[key]?.(context, viewerId, input, message);
  if (result) return result;
  if ('contactId' in input && /^CONTACT_NOT_FOUND$/i.test(message)) dropMissing(context, viewerId, input);
  throw refusal;
}

/** A catch-up removes a contact that is gone. Only if the copy still has it then, all contacts are loaded anew. */
function dropMissing(
  context: ServiceContext,
  viewerId: string,
  { organizationId, contactId }: ContactScope,
): void {
  const { contacts } = context;
  const dropKept = () => {
    if (!contacts.get(viewerId, organizationId, contactId)) return;
    contacts.requestRepair(viewerId, organizationId, 'CONTACT_NOT_FOUND');
    context.announce(organizationId, 'contact_projection_state');
    context.startReconcile(organizationId);
  };
  context.refresh(organizationId).then(dropKept, () => {}); // without a connection the next catch-up does it
}
