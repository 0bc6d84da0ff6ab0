/*
 * Turns a typed text into a ranked list of chats and people. An empty text ends at once, a
 * workspace or a narrowed list is answered by the chat list queries, and the rest becomes one
 * GlobalSearch. That object fills two maps, chats and people, first from the mirror and then from
 * Telegram's answers, and keeps the best ranked find for each id. People are derived last, because
 * they are read out of the chats collected so far. One sort and one cut then join both maps.
 */
import { clampLimit, type Db } from '../../services/sqlite';
import { foldText } from '../../shared/fold';
import type {
  ChatKind,
  ChatSearchItem,
  ChatSummary,
  EntityMatchReason,
  EntitySearchSource,
  TelegramEntitySearchItem,
  TelegramEntitySearchRequest,
  UserSearchItem,
  UserSummary,
} from '../../shared/telegram-records';
import type { Loose, Td } from '../mirror';
import { type ChatListQueries, createChatListQueries } from '../reads';
import type { SendRequest } from '../requests';
import type { EntitySearchContext } from '../runtime';
import { mapUserSummary } from './foreign-summaries';
import { describeForeignChat, type FoundChat, isChatMember, resolveChats, withGroups } from './found-chats';
import { chatSearchScore, matchReason, mayBeUsername, typedUsername, userSearchScore } from './ranking';

const searchLimits = [30, 60] as const;
/** The most results, in multiples of the limit: a search asks several sources for that many each. */
const ANSWER_FACTOR = 3;

/**
 * Finds chats and people by a typed text. A workspace or a narrowed list is searched in the mirror alone; otherwise
 * Telegram is asked too, and every find is ranked by where it came from, how it matches and how recent it is.
 */
export async function runTelegramEntitySearch(
  request: TelegramEntitySearchRequest,
  { db, tdInvoke, viewerId }: EntitySearchContext,
): Promise<{ items: TelegramEntitySearchItem[] }> {
  // A text of nothing but spaces counts as empty, so it costs neither a database read nor a
  // request.
  const query = (request.query ?? '').trim();
  if (!query) return { items: [] };
  // The trimmed text and the clamped limit stand after the spread, so they replace the raw values
  // of the request.
  const search = { ...request, query, limit: clampLimit(request.limit, ...searchLimits) };
  const { filters, listKey = 'main' } = request;
  const lists = createChatListQueries(db, viewerId);
  // The workspace is checked first, so it wins over a list key or category sent along with it.
  if (filters?.workspaceId) return { items: lists.searchWorkspaceItems({ ...search, listKey }) };
  if (listKey !== 'main' || (filters?.category ?? 'all') !== 'all') {
    return { items: searchNarrowedList(lists, { ...search, listKey }) };
  }
  return { items: await new GlobalSearch(search, db, tdInvoke).run(lists) };
}

function searchNarrowedList(
  lists: ChatListQueries,
  { query, kind, filters, listKey, limit }: TelegramEntitySearchRequest,
): ChatSearchItem[] {
  // The limit applies before the kind is checked below, so fewer chats than the limit can come
  // back.
  return lists.searchTelegramLocalChats({ query, kind, filters, listKey, limit }).flatMap((chat) => {
    const chatSubtype = chatSubtypeOf(chat);
    if (!chatSubtype || !admits(kind, chatSubtype)) return [];
    // Without a username the reason can be only title_prefix or title.
    const reason = matchReason(query, chat.title, null);
    return {
      entityType: 'chat' as const,
      chatSubtype,
      chatId: chat.chatId,
      chat,
      source: 'local_projection' as const,
      matchReason: reason,
      rank: 0,
    };
  });
}

/** One search of everything, source by source; what several sources find counts by its best rank. */
class GlobalSearch {
  private readonly chats = new Map<string, ChatSearchItem>();
  /**
   * Keyed by user id, apart from the chats: one person can be in the answer both as a private chat
   * and as a user.
   */
  private readonly users = new Map<string, UserSearchItem>();

  constructor(
    private readonly request: TelegramEntitySearchRequest & { limit: number },
    private readonly db: Db,
    private readonly send: SendRequest,
  ) {}

  async run(lists: ChatListQueries): Promise<TelegramEntitySearchItem[]> {
    // Without a list key the mirror is searched under 'all', but the request itself keeps none, so
    // chatSearchScore then gives no points for the shown list.
    const { query, limit, listKey = 'all', includeGlobal, includeRecentlyFound } = this.request;
    // The kind is not passed on here; addChat drops the chats that do not fit it.
    const local = lists.searchTelegramLocalChats({ query, listKey, limit });
    // These finds must be in the map before askForNamedChat starts, because it skips its request
    // for a name found here.
    for (const found of withGroups(this.db, local)) this.addChat(found, 'local_projection');

    // All are asked at once, and what they find is added in this order.
    const username = typedUsername(query);
    const named = includeGlobal !== false && mayBeUsername(username) ? this.askForNamedChat(username) : null;
    // The optional third part fixes the match reason; without it addChat works the reason out from
    // title and username.
    const searches: [EntitySearchSource, Promise<number[]>, EntityMatchReason?][] = [
      ['td_known_local', idsOf(this.send('searchChats', { query, limit }))],
    ];
    if (includeRecentlyFound !== false)
      searches.push([
        'td_recently_found',
        idsOf(this.send('searchRecentlyFoundChats', { query, limit })),
        'recent',
      ]);
    if (includeGlobal !== false)
      searches.push(
        ['td_known_server', idsOf(this.send('searchChatsOnServer', { query, limit }))],
        ['td_public', idsOf(this.send('searchPublicChats', { query }))],
      );
    // The requests already run, so waiting for them in turn costs little and keeps the order
    // fixed. A failed one has become an empty list in idsOf and cannot break the loop.
    for (const [source, chatIds, reason] of searches)
      for (const found of await resolveChats(this.db, this.send, await chatIds))
        this.addChat(found, source, reason);
    if (named) await this.addNamedChat(username, named);
    // Comes after all other finds, since it reads the chats together with the source that won for
    // each.
    if (includeGlobal !== false && admits(this.request.kind, 'private')) await this.addStrangers();
    // With a limit of 30 at most 90 items are returned, chats and people counted together.
    return [...this.chats.values(), ...this.users.values()].sort(byRank).slice(0, ANSWER_FACTOR * limit);
  }

  /**
   * Private chats carry no username among these finds, so a person's name is not recognised here
   * and is still asked of Telegram.
   */
  private findNamed(username: string): ChatSearchItem | undefined {
    const wanted = foldText(username);
    return [...this.chats.values()].find((found) => foldText(found.username ?? '') === wanted);
  }

  private async askForNamedChat(username: string): Promise<Loose<Td.chat> | null> {
    // Runs before the first wait, so it sees the mirror's finds alone; addNamedChat looks again
    // once the other sources are in.
    if (this.findNamed(username)) return null;
    // The catch also handles a failure that nobody waits for, when addNamedChat returns early.
    return this.send('searchPublicChat', { username }).catch(() => null); // nobody has that name
  }

  /** The answer is not awaited for a chat that another search has found. */
  private async addNamedChat(username: string, answer: Promise<Loose<Td.chat> | null>): Promise<void> {
    const known = this.findNamed(username);
    if (known) {
      // Ranks the known chat anew as an exact find. One from td_recently_found rises from 775 + 30
      // to 950 + 120 points, while a mirror find with the same name has 1000 + 120 and stays as it
      // is.
      const item = { ...known, source: 'td_public_exact', matchReason: 'exact_username' } as const;
      keepBest(this.chats, item.chatId, { ...item, rank: chatSearchScore(item, this.request.listKey) });
      return;
    }
    const chat = await answer;
    // The reason is given outright, because a private chat has no username here and matchReason
    // would see its title alone.
    if (chat) this.addChat(await describeForeignChat(this.send, chat), 'td_public_exact', 'exact_username');
  }

  /** Strangers are found by their private chats, and returned as people too. */
  private async addStrangers(): Promise<void> {
    const strangers = await Promise.all(
      [...this.chats.values()].map(async ({ chat, chatId, chatSubtype, source }) => {
        const userId = chat.chatTypeMeta?.userId;
        // This is the source of the best ranked find, so a chat for which a known source won adds
        // no person.
        const isPublic = source === 'td_public' || source === 'td_public_exact';
        if (!isPublic || chatSubtype !== 'private' || !userId) return null;
        const user = await this.send('getUser', { user_id: userId }).catch(() => null); // the chat still is a find
        return user && { user, source, chatId };
      }),
    );
    for (const stranger of strangers) {
      // A bot stays in the answer as a chat but is not repeated as a person.
      if (!stranger || stranger.user.type?._ === 'userTypeBot') continue;
      this.addUser(mapUserSummary(stranger.user), stranger.source, stranger.chatId);
    }
  }

  /**
   * Finds from each source pass through here, so the kind is checked in one place. The rank is
   * computed last, from the finished item.
   */
  private addChat(found: FoundChat, source: EntitySearchSource, reason?: EntityMatchReason): void {
    const { chat, username } = found;
    const { kind, listKey, query } = this.request;
    const chatSubtype = chatSubtypeOf(chat);
    if (!chatSubtype || !admits(kind, chatSubtype)) return;
    const item = {
      entityType: 'chat' as const,
      chatSubtype,
      chatId: chat.chatId,
      chat,
      source,
      matchReason: reason ?? matchReason(query, chat.title, username),
      username,
      isMember: isChatMember(found),
    };
    keepBest(this.chats, item.chatId, { ...item, rank: chatSearchScore(item, listKey) });
  }

  private addUser(user: UserSummary, source: EntitySearchSource, existingChatId: string): void {
    // Trimming removes the space left over when one of the names is missing.
    const name = `${user.firstName ?? ''} ${user.lastName ?? ''}`.trim();
    const item = {
      entityType: 'user' as const,
      userId: user.userId,
      user,
      source,
      matchReason: matchReason(this.request.query, name, user.username),
      existingChatId,
    };
    keepBest(this.users, item.userId, { ...item, rank: userSearchScore(item) });
  }
}

/** A search that fails finds nothing, and the others still count. */
const idsOf = (answer: Promise<{ chat_ids?: number[] }>): Promise<number[]> =>
  answer.then(
    ({ chat_ids = [] }) => chat_ids,
    () => [],
  );

/** An id keeps the place of its first find. */
function keepBest<Item extends { rank: number }>(items: Map<string, Item>, id: string, item: Item): void {
  const known = items.get(id);
  // At equal rank the earlier find stays, so the order of the sources decides.
  if (!known || item.rank > known.rank) items.set(id, item);
}

function byRank(a: TelegramEntitySearchItem, b: TelegramEntitySearchItem): number {
  // Equal ranks with a person involved give 0, and the stable sort then leaves chats before
  // people. Two chats dated 1_700_000_000 and 1_700_050_000 both earn 17_000 points for their
  // date, so the line below puts the newer one first.
  if (a.rank !== b.rank || a.entityType !== 'chat' || b.entityType !== 'chat') return b.rank - a.rank;
  return (b.chat.lastMessageDate ?? 0) - (a.chat.lastMessageDate ?? 0);
}

/** Null for a chat that no search returns, such as a secret one. */
function chatSubtypeOf({ chatType, chatTypeMeta }: ChatSummary): ChatKind | null {
  if (chatType === 'chatTypePrivate') return 'private';
  if (chatType === 'chatTypeBasicGroup') return 'group';
  // A supergroup without meta data counts as a group.
  if (chatType === 'chatTypeSupergroup') return chatTypeMeta?.isChannel ? 'channel' : 'group';
  return null;
}

/**
 * A missing kind admits the same chats as 'both'.
 */
const admits = (kind: TelegramEntitySearchRequest['kind'] | undefined, subtype: ChatKind) =>
  !kind || kind === 'both' || kind === subtype;
