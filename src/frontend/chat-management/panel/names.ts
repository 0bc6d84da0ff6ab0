import type * as Td from 'tdlib-types';

/** Empty for somebody without a name. */
export function fullName(user: Partial<Pick<Td.user, 'first_name' | 'last_name'>>): string {
  return `${user.first_name ?? ''} ${user.last_name ?? ''}`.trim();
}

/** The first active username of a user or a supergroup, without "@"; empty when there is none. */
export function usernameOf(owner: { usernames?: Td.usernames | null }): string {
  return owner.usernames?.active_usernames?.[0] ?? '';
}

/** What an empty name field shows. */
export const SAMPLE_NAME_PLACEHOLDER = 'Ex.  Harbour Works';
