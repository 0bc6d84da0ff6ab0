/*
 * Turns the state of the chat onboarding into the words and the small decisions that it shows.
 * Subgroup ids are resolved through a name map built from the active subgroups, so an id that is
 * not in that map is treated like no id at all. The failure summary and the estimate are plain
 * functions of their arguments, with the limits kept in constants.
 */
import type { UpgradeFailure } from '../../../shared/workspace-commands';
import type { Subgroup } from '../../../shared/workspace-records';
import { formatCount } from '../../foundation/format';
import { activeSubgroupsOf } from '../../foundation/stores';

type SubgroupId = string | null | undefined;
type SubgroupNames = ReadonlyMap<string, string>;

const NAMED_FAILURES = 3;
const USERS_PER_REQUEST = 20;
const REQUESTS_PER_MINUTE = 60;

/** The names of a workspace's active subgroups, by id. */
export function subgroupNamesOf(subgroups: readonly Subgroup[], orgId: string): Map<string, string> {
  return new Map(activeSubgroupsOf({ subgroups }, orgId).map(({ id, name }) => [id, name]));
}

export function subgroupLabel(subgroupId: SubgroupId, names: SubgroupNames): string {
  return names.get(subgroupId ?? '') ?? 'Uncategorized';
}

/**
 * False for a chat whose subgroup is not in `names`: such a chat is labelled as uncategorized, so
 * it does not count as taken from another subgroup.
 */
export function isOtherKnownSubgroup(
  subgroupId: SubgroupId,
  currentId: SubgroupId,
  names: SubgroupNames,
): boolean {
  return subgroupId !== currentId && names.has(subgroupId ?? '');
}

export function addChatsErrorText(error: unknown): string {
  // An error whose message is only whitespace also gets the general text.
  return error instanceof Error && error.message.trim()
    ? error.message
    : 'Unable to add chats. Please try again.';
}

export function addChatsFailureSummary(
  failures: ReadonlyArray<Pick<UpgradeFailure, 'chatId' | 'error'>>,
  chats: ReadonlyArray<{ id: number; title: string }> = [],
): string {
  // Failures carry chat ids as strings and chats carry them as numbers, so the keys are converted
  // for the lookup.
  const titles = new Map(chats.map(({ id, title }) => [String(id), title]));
  const nameOf = (chatId: string) => {
    const title = titles.get(chatId);
    return title ? `“${title}”` : `Chat ${chatId}`;
  };
  // Zero or negative for up to three failures, which leaves out the closing count.
  const others = failures.length - NAMED_FAILURES;
  return [
    `${formatCount(failures.length, 'chat')} could not be added.`,
    ...failures.slice(0, NAMED_FAILURES).map(({ chatId, error }) => `${nameOf(chatId)}: ${error}`),
    ...(others > 0 ? [`${formatCount(others, 'more failure')}.`] : []),
  ].join(' ');
}

/** The cost of adding every member to every chat, as a sentence with a leading space; empty if none. */
export function loadEstimate(memberCount: number, chatCount: number): string {
  // Rounds up per chat, before multiplying: 41 members make 3 requests, so 3 chats make 9, not 7.
  const requests = Math.ceil(memberCount / USERS_PER_REQUEST) * chatCount;
  if (requests === 0) return '';
  const minutes = formatCount(Math.ceil(requests / REQUESTS_PER_MINUTE), 'minute');
  return ` Up to ${requests.toLocaleString()} Telegram requests (roughly ${minutes} at normal pacing).`;
}
