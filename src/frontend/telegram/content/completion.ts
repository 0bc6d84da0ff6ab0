/*
 * Supports completion while typing: it narrows users to those that fit a mention query and writes
 * out a chosen bot command.
 */
import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../shared/fold';
import { fullName, usernameOf } from '../../foundation/format';

type NamedUser = Partial<Pick<Td.user, 'first_name' | 'last_name' | 'usernames'>>;

/** The users whose name or main username contains the query, in their order. */
export function filterMentionCandidates<User extends NamedUser>(
  users: readonly User[],
  query: string,
): User[] {
  const matches = nameMatcher(query);
  return users.filter((user) => matches(fullName(user), usernameOf(user)));
}

export function botCommandText({
  command,
  bot_username,
}: {
  command: string;
  bot_username?: string | null;
}): string {
  // The username addresses one bot where several share a command: "start" with "my_bot" gives
  // "/start@my_bot".
  return bot_username ? `/${command}@${bot_username}` : `/${command}`;
}
