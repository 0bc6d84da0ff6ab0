import type * as Td from 'tdlib-types';

type NamedUser = Partial<Pick<Td.user, 'first_name' | 'last_name' | 'usernames'>>;

/** The users whose name or main username contains the query, in their order. */
export function filterMentionCandidates<User extends NamedUser>(
  users: readonly User[],
  query: string,
): User[] {
  const wanted = query.trim().toLowerCase();
  return users.filter(({ first_name, last_name, usernames }) =>
    [`${first_name ?? ''} ${last_name ?? ''}`, usernames?.active_usernames?.[0]].some((name) =>
      name?.toLowerCase().includes(wanted),
    ),
  );
}

export function botCommandText({
  command,
  bot_username,
}: {
  command: string;
  bot_username?: string | null;
}): string {
  return bot_username ? `/${command}@${bot_username}` : `/${command}`;
}
