/*
 * Turns failures into sentences for the user. A failure is first reduced to text, then tested for
 * signs of a lost connection, and only after that searched for the codes of an ordered table; text
 * that matches nothing comes back unchanged. A batch of failures goes through the same translation
 * one by one, and the people whose failures end in the same sentence are gathered under it, with a
 * surplus of names reduced to a number.
 */
import { errorMessage } from '../../../shared/error-text';
import { formatCount } from '../../foundation/format';

/**
 * Two codes of the table share this sentence, so people who failed with either one end up in the
 * same group in `describeFailures`.
 */
const RIGHTS_IN_QUESTION = 'The permissions for this contact are still being checked. Retry in a moment.';

/** Checked in order: a code that contains another must come before it. */
const CONTACT_ERROR_MESSAGES: readonly (readonly [code: string, message: string])[] = [
  ['CONTACT_ATTRIBUTE_NAME_CONFLICT', 'An option with this name already exists. Choose another name.'],
  ['CONTACT_ATTRIBUTE_UPDATE_REQUIRED', 'Update Zulvo to manage this option safely.'],
  ['CONTACT_ATTRIBUTE_OPTION_DELETED', 'This option has been deleted. Refresh the list.'],
  ['CONTACT_ATTRIBUTE_ADMIN_REQUIRED', 'Only workspace Owners and Admins can manage shared options.'],
  ['contact_private_record_owner_required', 'Only the contact owner can make this contact Private.'],
  ['contact_ownership_transfer_not_allowed', 'You no longer have permission to transfer this contact.'],
  [
    'contact_transfer_target_not_found',
    'This person is no longer eligible to own the contact. Refresh the list and try again.',
  ],
  ['contact_transfer_target_invalid', 'Choose another active workspace member as the contact owner.'],
  ['CONTACT_PERMISSIONS_REFRESHING', RIGHTS_IN_QUESTION],
  ['CONTACT_POLICY_REVISION', RIGHTS_IN_QUESTION],
  ['CONTACT_WORKFLOW_ABANDONED', 'Not done: the dialog was closed before the connection was back.'],
  ['CONTACT_MOVED_MEANWHILE', 'A colleague has moved this contact to another subgroup meanwhile.'],
  ['NO_AUTH_TOKEN', 'Your session expired. Sign in again and retry.'],
  ['contact_not_found', 'This contact is no longer available.'],
  ['Not Authorized', 'You no longer have permission to do this.'],
  ['contact_not_visible', 'You no longer have access to this contact.'],
  ['primary_contact_owner_required', 'Only the primary contact owner can transfer ownership.'],
  ['contact_owner_required', 'Only a contact owner can change sharing.'],
  ['contact_note_author_required', 'Only the note author or a workspace administrator can change this note.'],
  ['CONTACT_SHARED_NOTE_LIMIT_EXCEEDED', 'This contact already has 20 shared notes.'],
  ['CONTACT_PRIVATE_NOTE_LIMIT_EXCEEDED', 'You already have 20 private notes on this contact.'],
  ['CONTACT_NOTE_TOO_LONG', 'Notes can contain at most 240 characters.'],
  [
    'contact_subgroup_assignment_not_allowed',
    'You do not have permission to change these subgroup assignments.',
  ],
  ['global_contact_delete_not_allowed', 'You do not have permission to delete this contact for everyone.'],
  ['contact_delete_not_allowed', 'You do not have permission to remove this contact.'],
  ['invalid_contact_visibility_grant', 'One or more selected sharing recipients are no longer available.'],
  ['invalid_contact_company_option', 'That company option is no longer available.'],
  ['invalid_contact_relationship_option', 'That position option is no longer available.'],
  ['invalid_contact_position_option', 'That position option is no longer available.'],
  ['CONTACT_ATTRIBUTE_WORKSPACE_LIMIT_EXCEEDED', 'This workspace has reached its 10,000-label limit.'],
  ['CONTACT_COMPANY_ASSIGNMENT_LIMIT_EXCEEDED', 'A contact can have at most 10 company labels.'],
  ['CONTACT_POSITION_ASSIGNMENT_LIMIT_EXCEEDED', 'A contact can have at most 10 position labels.'],
  [
    'INVALID_CONTACT_ATTRIBUTE_ASSIGNMENT',
    'These contact labels are out of date. Zulvo is refreshing them; retry in a moment.',
  ],
  [
    'CONTACT_INCLUDED_PEOPLE_MEMBERSHIP_STALE',
    'One or more selected people is no longer an active workspace member. Memberships were refreshed; review and retry.',
  ],
];

/**
 * Matches anywhere in the text and in any case, except that OFFLINE must be the whole text:
 * "offline" matches, "The contact is offline" does not. ECONN is a prefix that covers ECONNRESET
 * and ECONNREFUSED alike.
 */
const CONNECTION_FAILURE = /NetworkError|Failed to fetch|ENOTFOUND|ECONN|Invalid JSON response|^OFFLINE$/i;
const NAMED_PEOPLE = 3;

/** A sentence for the user. A message without a known code is shown as it is. */
export function describeContactError(failure: unknown): string {
  // Accepts whatever was thrown, not only an `Error`: the number 42 becomes "42", finds no code
  // and is returned as that text.
  const text = errorMessage(failure);
  // Must come before the table. In "contact_not_found after ECONNRESET" both would match, and the
  // user should hear of the connection rather than of a missing contact.
  if (CONNECTION_FAILURE.test(text))
    return 'Zulvo could not reach the workspace service. Check your connection and retry.';
  // The table mixes upper and lower case, so both sides are raised before comparing. "Error
  // invoking: CONTACT_NOT_FOUND" thereby finds `contact_not_found`, even inside a longer message.
  const upperCased = text.toUpperCase();
  return CONTACT_ERROR_MESSAGES.find(([code]) => upperCased.includes(code.toUpperCase()))?.[1] ?? text;
}

/** "Ada, Bea, Cem and 12 others". */
function nameSome(names: readonly string[]): string {
  // Zero or negative for up to three names, which are then listed without a rest. Fifteen names
  // give 15 - 3 = 12 others.
  const others = names.length - NAMED_PEOPLE;
  const named = names.slice(0, NAMED_PEOPLE).join(', ');
  return others > 0 ? `${named} and ${formatCount(others, 'other')}` : named;
}

/** One sentence for each reason, starting with the names of the people affected. */
export function describeFailures(
  failures: readonly { key: string; error: string }[],
  nameByKey: ReadonlyMap<string, string>,
): string {
  // Keyed by the finished sentence, not by the code, so that different codes with one wording
  // share an entry. The map also keeps the order in which the reasons first occurred.
  const peopleByReason = new Map<string, string[]>();
  for (const { key, error } of failures) {
    const reason = describeContactError(error);
    // A key without a name still counts as a person; two of them appear as "Unnamed contact,
    // Unnamed contact".
    const name = nameByKey.get(key) ?? 'Unnamed contact';
    peopleByReason.set(reason, [...(peopleByReason.get(reason) ?? []), name]);
  }
  // An empty list of failures gives an empty string.
  return [...peopleByReason].map(([reason, names]) => `${nameSome(names)}: ${reason}`).join(' ');
}
