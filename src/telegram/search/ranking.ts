import { foldText } from '../../shared/fold';
import type {
  ChatListKey,
  ChatSearchItem,
  EntityMatchReason,
  EntitySearchSource,
  UserSearchItem,
} from '../../shared/telegram-records';

/** The points of a result for its source. */
const searchSourceScore: Record<EntitySearchSource, number> = {
  local_projection: 1_000,
  td_public_exact: 950,
  td_known_local: 850,
  td_recently_found: 775,
  td_known_server: 700,
  td_public: 650,
};

/** The points of a result for the way in which it matches. */
const searchMatchScore: Record<EntityMatchReason, number> = {
  exact_username: 120,
  username_prefix: 80,
  title_prefix: 50,
  recent: 30,
  username: 20,
  title: 0,
};

const SHOWN_LIST_SCORE = 40;
const KNOWN_PRIVATE_CHAT_SCORE = 25;
/** A message that is this much newer counts one point more. */
const SECONDS_PER_POINT = 100_000;

/** The typed text as a username: without its leading at signs. */
export const typedUsername = (query: string) => query.replace(/^@+/, '');

/** Usernames are three to 32 letters, digits and underscores, and begin with a letter. */
export const mayBeUsername = (text: string) => /^[a-z]\w{2,31}$/i.test(text);

export function matchReason(
  query: string,
  title: string,
  username: string | null | undefined,
): EntityMatchReason {
  const name = foldText(username ?? '') || null;
  const typedName = foldText(typedUsername(query));
  if (name === typedName) return 'exact_username';
  if (name?.startsWith(typedName)) return 'username_prefix';
  if (foldText(title).startsWith(foldText(query))) return 'title_prefix';
  if (name?.includes(typedName)) return 'username';
  return 'title';
}

export function chatSearchScore(
  { source, matchReason, chat }: Omit<ChatSearchItem, 'rank'>,
  listKey: ChatListKey | undefined,
): number {
  const isInShownList = listKey !== undefined && chat.positions.some((place) => place.listKey === listKey);
  return (
    searchSourceScore[source] +
    searchMatchScore[matchReason] +
    (isInShownList ? SHOWN_LIST_SCORE : 0) +
    Math.floor((chat.lastMessageDate ?? 0) / SECONDS_PER_POINT)
  );
}

export function userSearchScore({
  source,
  matchReason,
  existingChatId,
}: Omit<UserSearchItem, 'rank'>): number {
  return (
    searchSourceScore[source] +
    searchMatchScore[matchReason] +
    (existingChatId ? KNOWN_PRIVATE_CHAT_SCORE : 0)
  );
}
