import type * as Td from 'tdlib-types';
import type { UserSummary } from '../../../shared/telegram-records';
import { parseRawJson } from '../data';

/** The known fields of a Telegram user. */
export type MemberItem = Pick<Td.user, 'id'> &
  Partial<Omit<Td.user, 'usernames'>> & { usernames?: Pick<Td.usernames, 'active_usernames'> };

type MaybeMember = { id?: number | string | null } | null | undefined;

function toUserIdKey(member: MaybeMember): string | null {
  return member?.id ? String(member.id) : null;
}

export function hasUserIdKey(member: MaybeMember): boolean {
  return toUserIdKey(member) !== null;
}

export function memberOfSummary({ userId, firstName, lastName, username, rawJson }: UserSummary): MemberItem {
  return (
    parseRawJson<Td.user>(rawJson) ?? {
      id: Number(userId),
      first_name: firstName ?? '',
      last_name: lastName ?? '',
      ...(username && { usernames: { active_usernames: [username] } }),
    }
  );
}

export function memberName({ first_name: first, last_name: last }: MemberItem): string {
  if (!first) return 'Unknown User';
  return last ? `${first} ${last}` : first;
}

/** Whether the lower-case text is part of the member's name or of a username. */
export function memberMatches(member: MemberItem, text: string): boolean {
  const fullName = `${member.first_name ?? ''} ${member.last_name ?? ''}`;
  return [fullName, ...(member.usernames?.active_usernames ?? [])].some((name) =>
    name.toLowerCase().includes(text),
  );
}
