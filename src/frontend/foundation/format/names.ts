import type * as Td from 'tdlib-types';

type NamePart = string | null | undefined;

/** "Ada Lovelace"; empty when neither part is given. */
export function joinNames(firstName: NamePart, lastName: NamePart): string {
  return [firstName?.trim(), lastName?.trim()].filter(Boolean).join(' ');
}

/** Empty without a user, and for one without a name. */
export function fullName(
  user: Partial<Pick<Td.user, 'first_name' | 'last_name'>> | null | undefined,
): string {
  return joinNames(user?.first_name, user?.last_name);
}

/** The first active username of a user or a supergroup, without "@"; empty when there is none. */
export function usernameOf(owner: { usernames?: Pick<Td.usernames, 'active_usernames'> | null }): string {
  return owner.usernames?.active_usernames?.[0] ?? '';
}

/** The alphabet's order, whatever the letter case and accents. */
export const compareNames = new Intl.Collator(undefined, { sensitivity: 'base' }).compare;
