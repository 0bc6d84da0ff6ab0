/** The names of roles and people on a card. */

import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { Admin, Owner, TeamLead } from '../../foundation/icons';
import { overlaidRole, roleOverlayKey, useRoleOverlayStore } from '../../foundation/stores';

/**
 * Stands in wherever no stored role is given.
 */
export const DEFAULT_ROLE = 'member';
export const UNDISCOVERED_NAME = 'Undiscovered User';
const SHOWN_ID_DIGITS = 8;

export const ROLE_DESCRIPTIONS: Readonly<Record<string, string>> = {
  owner: 'Full control. Can delete or transfer ownership of the workspace',
  admin: 'Full control, except deleting the workspace or modifying the owner',
  team_lead: 'Designate permissions scoped to specific subgroup(s)',
  member: 'Can add/remove certain group chats and DMs, but cannot manage teammates',
};

const ROLE_ORDER: Readonly<Record<string, number>> = { owner: 0, admin: 1, team_lead: 2, member: 3 };
/**
 * Larger than each known rank, so unknown roles come last.
 */
const UNKNOWN_ROLE_RANK = 99;

const ROLE_ICONS: Readonly<Record<string, ReactNode>> = {
  owner: <Owner size={26} style={{ color: 'var(--color-name-yellow)' }} />,
  admin: <Admin size={26} style={{ color: 'var(--color-name-blue)' }} />,
  team_lead: <TeamLead size={26} style={{ color: 'var(--color-name-purple)' }} />,
};

/**
 * Copies the input before sorting, so the caller's collection keeps its order. For example,
 * member, guest, owner becomes owner, member, guest. Unknown roles share one rank and keep their
 * order among themselves, since the sort is stable.
 */
export function sortRoles(roles: Iterable<string>): string[] {
  return [...roles].sort(
    (a, b) => (ROLE_ORDER[a] ?? UNKNOWN_ROLE_RANK) - (ROLE_ORDER[b] ?? UNKNOWN_ROLE_RANK),
  );
}

/**
 * Ignores case, unlike sortRoles. A member or an unknown role has no icon and gives undefined,
 * which React renders as nothing.
 */
export function roleIcon(role: string): ReactNode {
  return ROLE_ICONS[role.toLowerCase()];
}

/**
 * A user record without a first name is treated like no record at all.
 */
export function memberDisplayName(user: Td.user | null): string {
  return user?.first_name ? fullName(user) : UNDISCOVERED_NAME;
}

/**
 * Prefers the username and falls back to a shortened id: 1234567890 becomes 'ID: 12345678...'. The
 * dots follow shorter ids as well, and an empty id is returned as it is.
 */
export function memberHandle(user: Td.user | null, telegramUserId: string): string {
  if (!user) return 'Undiscovered';
  const username = user.usernames?.editable_username;
  if (username) return `@${username}`;
  return telegramUserId && `ID: ${telegramUserId.slice(0, SHOWN_ID_DIGITS)}...`;
}

/** The workspace role shown for a person, which may be newer than the stored one. */
export function useShownRole(orgId: string, userId: string, storedRole: string = DEFAULT_ROLE): string {
  // The selector returns a plain string, so a change to another person's overlay does not render
  // this component again.
  return useRoleOverlayStore(({ overlay }) =>
    overlaidRole(overlay, roleOverlayKey('organization', orgId, userId), storedRole),
  );
}
