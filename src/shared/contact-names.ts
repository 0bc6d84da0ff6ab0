import type { ContactRecord } from './contact-records';
import type { ContactName } from './contact-requests';

/** The first and last name; of a contact with only one name, its first word and the rest. */
export function namesOf(contact: Pick<ContactRecord, 'name' | 'firstName' | 'lastName'>): ContactName {
  const [first = '', ...rest] = contact.name.trim().split(/\s+/);
  return { firstName: contact.firstName ?? first, lastName: contact.lastName ?? rest.join(' ') };
}
