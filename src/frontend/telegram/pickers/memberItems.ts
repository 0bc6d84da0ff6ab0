/*
 * Brings full Telegram users and stored user summaries into one member shape, and derives from it
 * the id check, the display name and the text match. People search converts each found summary
 * first, then drops those without a usable id.
 */
import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../shared/fold';
import type { UserSummary } from '../../../shared/telegram-records';
import { fullName } from '../../foundation/format';
import { parseRawJson } from '../data';

/** The known fields of a Telegram user. */
export type MemberItem = Pick<Td.user, 'id'> &
  Partial<Omit<Td.user, 'usernames'>> & { usernames?: Pick<Td.usernames, 'active_usernames'> };

type MaybeMember = { id?: number | string | null } | null | undefined;

/**
 * A missing member, an id of 0 and an empty string all give null; 7 and '7' both give '7'.
 */
function toUserIdKey(member: MaybeMember): string | null {
  return member?.id ? String(member.id) : null;
}

export function hasUserIdKey(member: MaybeMember): boolean {
  return toUserIdKey(member) !== null;
}

/**
 * The raw record wins over the summary's own columns, which serve only when parsing yields
 * nothing.
 */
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

/**
 * A last name without a first name still gives 'Unknown User'.
 */
export function memberName({ first_name: first, last_name: last }: MemberItem): string {
  if (!first) return 'Unknown User';
  return last ? `${first} ${last}` : first;
}

/** Tells whether the text is part of a member's name or of a username. */
export function memberMatcher(text: string): (member: MemberItem) => boolean {
  const matches = nameMatcher(text);
  return (member) => matches(fullName(member), ...(member.usernames?.active_usernames ?? []));
}
