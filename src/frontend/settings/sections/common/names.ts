import type * as Td from 'tdlib-types';

/** Empty for a user without names. */
export function nameOf({
  first_name = '',
  last_name = '',
}: Partial<Pick<Td.user, 'first_name' | 'last_name'>>): string {
  return `${first_name} ${last_name}`.trim();
}
