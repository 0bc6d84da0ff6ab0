import type { ContactRecord, ContactVisibility } from '../../../shared/contact-records';
import type { ContactChangeResult, ContactQueries, ContactScope } from '../../../shared/contact-requests';
import { openPrivateChat } from '../../telegram/data';

interface ContactAccess {
  mode: ContactVisibility;
  grantedUserIds: string[];
}

const WHOLE_LIST_PAGE_SIZE = 100;

const service = () => window.zulvo.contacts;

export function scopeOf({ organizationId, id }: ContactRecord): ContactScope {
  return { organizationId, contactId: id };
}

/** "Discarded" means that the change was made but returned no usable record, so the contact is read again. */
function readAfterDiscard(contact: ContactRecord): Promise<ContactRecord | null> {
  // A failed read must not report a completed change as failed; the next change event brings the record.
  return service()
    .get(scopeOf(contact))
    .catch(() => contact);
}

function recordAfter(contact: ContactRecord, answer: ContactChangeResult) {
  return answer.discarded ? readAfterDiscard(contact) : (answer.contacts?.[0] ?? null);
}

/** Commands on one contact. Those that return a record return null when the viewer no longer sees it. */
export const contactsClient = {
  read: (scope: ContactScope) => service().get(scope),

  /** All contacts of a workspace, or of one of its subgroups. */
  async readAll(organizationId: string, subgroupId?: string): Promise<ContactRecord[]> {
    const contacts: ContactRecord[] = [];
    let nextToken: string | null = null;
    do {
      const request = { organizationId, subgroupId, nextToken, limit: WHOLE_LIST_PAGE_SIZE };
      const page: ContactQueries['list']['answer'] = await service().list(request);
      contacts.push(...page.items);
      nextToken = page.nextToken;
    } while (nextToken);
    return contacts;
  },

  async setSubgroup(contact: ContactRecord, subgroupId: string | null) {
    return recordAfter(contact, await service().setSubgroup({ ...scopeOf(contact), subgroupId }));
  },

  async transferOwnership(contact: ContactRecord, targetUserId: string) {
    return recordAfter(contact, await service().transferOwnership({ ...scopeOf(contact), targetUserId }));
  },

  /** `seen` is the access that the user has changed; without it, everything is replaced. */
  async updateAccess(contact: ContactRecord, access: ContactAccess, seen?: ContactAccess) {
    const answer = await service().updateAccess({ ...scopeOf(contact), ...access, ...(seen && { seen }) });
    if (answer.accessLost) return null;
    return answer.discarded ? readAfterDiscard(contact) : answer.contact;
  },

  removeMyAccess: (contact: ContactRecord) => service().removeMyAccess(scopeOf(contact)),
  delete: (contact: ContactRecord) => service().delete(scopeOf(contact)),

  /** Like `openPrivateChat`, with a failure that can be shown. */
  message: (telegramUserId: string) =>
    openPrivateChat(Number(telegramUserId)).catch((error) => {
      throw new Error('Could not open the chat. Try again.', { cause: error });
    }),
};
