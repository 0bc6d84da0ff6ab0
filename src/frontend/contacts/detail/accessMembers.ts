import type { ContactAccessEntry } from '../../../shared/contact-records';
import type { ContactDetailMember } from '../../../shared/contact-requests';
import { compareNames } from '../../foundation/format';
import type { NameMap } from '../model';

export interface AccessMember {
  telegramUserId: string;
  name: string;
  /** Only accepted members can get access; "unavailable" is a person with access who is no known member. */
  membershipState: 'accepted' | 'pending' | 'unavailable';
  /** Set when the person has access now. */
  entry: ContactAccessEntry | undefined;
}

/** The workspace's members, and the people who have access to the contact. */
export interface ContactPeople {
  members: readonly ContactDetailMember[];
  included: ContactAccessEntry[];
  /** Both lists are complete. */
  areReady: boolean;
}

export function holdersOf({ included }: ContactPeople): ReadonlySet<string> {
  const holders = included.filter(
    (entry) => entry.isRecordOwner || entry.hasImportedAccess || entry.hasGrantedAccess,
  );
  return new Set(holders.map((entry) => entry.telegramUserId));
}

/** The viewer first, then `first`, who had access when the dialog opened, then everybody else. */
export function buildContactAccessMembers(
  { members, included }: ContactPeople,
  names: NameMap,
  currentUserId: string | null,
  first: ReadonlySet<string>,
): AccessMember[] {
  const entries = new Map(included.map((entry) => [entry.telegramUserId, entry]));
  const states = new Map<string, AccessMember['membershipState']>(
    [...entries.keys()].map((id) => [id, 'unavailable']),
  );
  for (const { telegramUserId, status, invitationStatus } of members)
    if (status === 'active' && (invitationStatus === 'accepted' || invitationStatus === 'pending'))
      states.set(telegramUserId, invitationStatus);

  const rank = ({ telegramUserId }: AccessMember) => {
    if (telegramUserId === currentUserId) return 0;
    return first.has(telegramUserId) ? 1 : 2;
  };
  return [...states]
    .map(([id, membershipState]) => ({
      telegramUserId: id,
      name: names.get(id) ?? id,
      membershipState,
      entry: entries.get(id),
    }))
    .sort((a, b) => rank(a) - rank(b) || compareNames(a.name, b.name));
}

/** Whether the viewer cannot remove this person's access. */
export function keepsAccess(entry: ContactAccessEntry): boolean {
  return (
    entry.isRecordOwner ||
    entry.hasImportedAccess ||
    (entry.hasGrantedAccess && !entry.capabilities?.canRemoveGrant)
  );
}

/** How a member's row looks, given whether the user has chosen them. */
export function describeMember({ membershipState, entry }: AccessMember, isChosen: boolean) {
  const isAccepted = membershipState === 'accepted';
  const locked = !isAccepted || (!!entry && keepsAccess(entry));
  const checked = isAccepted ? locked || isChosen : !!entry;
  const statuses = [
    membershipState === 'pending' && 'Invitation pending — they can be included after accepting',
    entry?.isRecordOwner && 'Record owner',
    membershipState === 'unavailable' && 'Membership status is refreshing — access changes are unavailable',
    entry?.hasImportedAccess && 'Independent importer — only they can remove their access',
    checked && 'Included',
  ];
  return { locked, checked, status: statuses.find(Boolean) || 'Not included' };
}
