/**
 * Some refusals of the backend show that the local copy is out of date, or can be resolved in another way.
 */
import { codedError } from '../../../shared/coded-error';
import type { ContactAttributeOption } from '../../../shared/contact-records';
import type { ContactMutationKey, ContactMutations } from '../../../shared/contact-requests';
import { errorMessage } from '../../../shared/error-text';
import type { ServiceContext } from './context';
import { storeOption } from './mutation-results';

type AnyInput = ContactMutations[ContactMutationKey]['input'];

const MEMBERSHIP_STALE = 'CONTACT_INCLUDED_PEOPLE_MEMBERSHIP_STALE';
const ASSIGNMENT_STALE = 'CONTACT_ATTRIBUTE_ASSIGNMENT_STALE';

/**
 * Starts the repair that a refusal calls for, then throws;
 * returns only when a deleted label could be restored.
 */
export async function handleRefusal(
  context: ServiceContext,
  viewerId: string,
  key: ContactMutationKey,
  input: AnyInput,
  refusal: unknown,
): Promise<ContactAttributeOption> {
  const { contacts, labels, reconciliation } = context;
  const { organizationId } = input;
  const message = errorMessage(refusal);
  const namesContact = 'contactId' in input && Boolean(input.contactId);

  if (key === 'updateAccess' && /Mutation prerequisite not satisfied/i.test(message)) {
    await reconciliation.repairOrganizationProjectionIfActive(organizationId, MEMBERSHIP_STALE);
    throw codedError(MEMBERSHIP_STALE);
  }
  if (namesContact && /^CONTACT_NOT_FOUND$/i.test(message)) {
    contacts.requestRepair(viewerId, organizationId, 'CONTACT_NOT_FOUND');
    context.announce(organizationId, 'contact_projection_state');
    context.startReconcile(organizationId);
  }
  if (
    key === 'setAttributeOptions' &&
    namesContact &&
    /INVALID_CONTACT_ATTRIBUTE_ASSIGNMENTS?\b/i.test(message)
  ) {
    labels.requestRepair(viewerId, organizationId, ASSIGNMENT_STALE);
    contacts.requestRepair(viewerId, organizationId, ASSIGNMENT_STALE);
    context.announce(
      organizationId,
      'contact_attribute_projection_state',
      'contact_projection_state',
      'workspace_contacts',
    );
    context.startReconcile(organizationId);
  }
  if (key === 'createAttributeOption' && message.includes('CONTACT_ATTRIBUTE_RESTORE_REQUIRED')) {
    const { type, name } = input as ContactMutations['createAttributeOption']['input'];
    const archived = labels.findByName(viewerId, organizationId, type, name);
    if (archived) return restoreOption(context, viewerId, archived);
  }
  throw refusal;
}

async function restoreOption(
  context: ServiceContext,
  viewerId: string,
  { organizationId, id, type }: ContactAttributeOption,
): Promise<ContactAttributeOption> {
  const input = { organizationId, optionId: id, type, archived: false };
  const restored = await context.api.require('setAttributeOptionArchived', { input });
  storeOption(context, viewerId, organizationId, restored);
  return restored;
}
