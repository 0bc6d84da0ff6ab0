/*
 * Answers the page's entity channels from three sources: the local mirror, answers shared or kept
 * by Lookups, and direct requests to Telegram. Chats, groups and people are tried in the mirror
 * first, while administrators, origins and stickers go through Lookups with a time to keep them.
 * Counts and animation searches are sent each time. Requests go through the one send function
 * built in the constructor. Methods that wait several times take a guard from Lookups first and
 * check it after waiting, so reset() must be called when the account stops being active.
 */
import type { AccountStoreGuard } from '../../core/account';
import type { ChannelRegistry } from '../../core/ipc';
import type { Db } from '../../services/sqlite';
import { clamp } from '../../shared/clamp';
import { codedError } from '../../shared/coded-error';
import { type Clock, systemClock } from '../../shared/concurrency';
import { parseRecord } from '../../shared/records';
import type {
  ChatMembersPage,
  ChatMembersRequest,
  GifPage,
  GroupBotCommand,
  MessageSearchRequest,
  MigratedHistory,
  TelegramEntities,
  TelegramEntityKind,
} from '../../shared/telegram-conversations';
import { createTdUsersRepository, type Td } from '../mirror';
import { PageService, requestsOfAccount } from '../page-service';
import type { SendRequest } from '../requests';
import type { WorkspacePeople } from '../runtime';
import { CustomEmojiLoader } from './custom-emoji';
import { Lookups } from './lookups';
import { type EntitySource, fetchEntity, readFreshEntity, supergroupToldAt } from './projected-entities';

/** How long results are kept, in milliseconds. */
const KEEP_GROUP_MS = 30_000;
const KEEP_STICKERS_MS = 300_000;

/**
 * Counted before duplicates are removed, so 601 equal ids are refused too.
 */
const MAX_USER_IDS = 600;
const MAX_MEMBER_PAGE_SIZE = 200;

/** Telegram's own bot that finds animations. */
const gifBotName = 'gif';

/**
 * The page may name a user by string or number; users() hands each id back in the form it came.
 */
type Id = string | number;
type Filter = NonNullable<MessageSearchRequest['filter']>;

export interface TelegramEntityReaderOptions {
  runtime: {
    entities: EntitySource;
    invokeDirect: SendRequest;
    /**
     * Told of people whom neither the mirror nor Telegram could give.
     */
    workspacePeople: Pick<WorkspacePeople, 'lookFor'>;
  };
  account: Pick<AccountStoreGuard, 'assertActive'>;
  /**
   * A function, so that each read takes the database of that moment instead of holding on to one.
   */
  getDb: () => Db;
  /** Lets the page load the files that a Telegram object names. */
  allowEmbeddedLocalFiles: (value: unknown) => void;
  /** The local path of a still picture of the sticker, downloaded where needed; null when it has none. */
  previewSticker: (sticker: Td.sticker) => Promise<string | null>;
  clock?: Clock;
}

/** Serves the page's many small look-ups of people, groups, stickers and counts. */
export class TelegramEntityReader extends PageService {
  private readonly clock: Clock;
  private readonly startedAt: number;
  private readonly lookups: Lookups;
  private readonly send: SendRequest;
  private readonly customEmoji: CustomEmojiLoader;

  constructor(private readonly options: TelegramEntityReaderOptions) {
    super();
    const { runtime, account, allowEmbeddedLocalFiles } = options;
    this.clock = options.clock ?? systemClock;
    this.startedAt = this.clock.now();
    this.lookups = new Lookups(this.clock);
    // Wraps the raw requests with the account check and the file permission. Use this function and
    // not runtime.invokeDirect for new requests, or both are skipped.
    this.send = requestsOfAccount(runtime.invokeDirect, account, allowEmbeddedLocalFiles);
    this.customEmoji = new CustomEmojiLoader(this.send);
  }

  reset(): void {
    this.lookups.reset();
  }

  /**
   * refresh and returnLocal count only when they are exactly true, so any other value from the
   * page leaves them off. The read channel passes no refresh at all; that is left to callers
   * inside the program.
   */
  protected handleChannels(registry: ChannelRegistry) {
    return [
      registry.registerIpcHandler('entity:read', (_event, { kind, id }) => this.readEntity(kind, id)),
      registry.registerIpcHandler('entity:openDetails', (_event, { chatId }) => this.openDetails(chatId)),
      registry.registerIpcHandler('entity:members', (_event, request) => this.members(request)),
      registry.registerIpcHandler('entity:botCommands', (_event, { chatId, refresh }) =>
        this.botCommands(chatId, refresh === true),
      ),
      registry.registerIpcHandler('entity:stickerSet', (_event, setId) => this.stickerSet(setId)),
      registry.registerIpcHandler('entity:gifs', (_event, { chatId, query, offset }) =>
        this.gifs(chatId, query, offset),
      ),
      registry.registerIpcHandler('entity:customEmoji', (_event, customEmojiId) => this.emoji(customEmojiId)),
      registry.registerIpcHandler('entity:customEmojiPreview', async (_event, customEmojiId) =>
        this.options.previewSticker(await this.emoji(customEmojiId)),
      ),
      registry.registerIpcHandler('entity:mediaCounts', (_event, { chatId, filters, returnLocal }) =>
        this.mediaCounts(chatId, filters, returnLocal === true),
      ),
      registry.registerIpcHandler('entity:hydrateUsers', (_event, { userIds }) => this.users(userIds)),
      registry.registerIpcHandler('entity:user', (_event, { userId }) => this.user(userId)),
      registry.registerIpcHandler('entity:administrators', (_event, { chatId }) =>
        this.administrators(chatId),
      ),
      registry.registerIpcHandler('entity:migratedHistory', (_event, { chatId }) => this.migrated(chatId)),
    ];
  }

  // --------------------------------------------------------------------------------------- chats and groups

  /** The entity as the mirror has it, when it was stored in the last 30 seconds, else as Telegram has it now. */
  async readEntity<Kind extends TelegramEntityKind>(
    kind: Kind,
    id: number,
    refresh = false,
  ): Promise<TelegramEntities[Kind]> {
    const { account, allowEmbeddedLocalFiles, getDb, runtime } = this.options;
    const { clock, send, startedAt } = this;
    // The same bundle serves the mirror read and the request, so both judge age by the same clock
    // and use the same database.
    const source = { account, getDb, send, source: runtime.entities, clock, startedAt };
    // What the mirror already holds must not wait behind look-ups to which Telegram does not respond.
    const fresh = readFreshEntity(source, kind, id);
    // Equal reads under way share one request. The refresh flag is part of the key, so a forced
    // read cannot join an ordinary one that began earlier.
    const entity =
      (refresh ? null : fresh) ??
      (await this.lookups.query(`${kind}:${id}:${refresh}`, () => fetchEntity(source, kind, id)));
    // Needed for records from the mirror, which have not passed through send and its file
    // permission.
    allowEmbeddedLocalFiles(entity);
    return entity as TelegramEntities[Kind];
  }

  /** Makes sure that the mirror holds fresh records of the chat and its group. */
  async openDetails(chatId: number): Promise<void> {
    // The chat has to come first, because only its type tells the id of the group.
    const { type } = await this.readEntity('chat', chatId);
    // The results are dropped on purpose: what counts is that the reads have taken place. If
    // either fails, the whole call fails.
    if (type._ === 'chatTypeSupergroup') {
      await Promise.all([
        this.readEntity('supergroup', type.supergroup_id),
        this.readEntity('supergroupFullInfo', type.supergroup_id),
      ]);
    } else if (type._ === 'chatTypeBasicGroup') {
      await Promise.all([
        this.readEntity('basicGroup', type.basic_group_id),
        this.readEntity('basicGroupFullInfo', type.basic_group_id),
      ]);
    }
  }

  /**
   * Callers asking at the same moment share one request, and the answer then serves for 30 seconds
   * unless the key changes or forgetAdministrators is called.
   */
  administrators(chatId: number): Promise<Td.chatAdministrators> {
    return this.lookups.query(
      this.administratorsKey(chatId),
      () => this.send('getChatAdministrators', { chat_id: chatId }),
      KEEP_GROUP_MS,
    );
  }

  /** To be called after a member's rights have changed. */
  forgetAdministrators(chatId: number): void {
    // Covers changes made from here, which should show at once without waiting for an update about
    // the group. A request still open is forgotten too, so its late answer does not serve later
    // callers.
    this.lookups.forget(this.administratorsKey(chatId));
  }

  /** Where the history of an upgraded supergroup continues; null for any other chat. */
  migrated(chatId: number): Promise<MigratedHistory | null> {
    return this.lookups.query(`migrated:${chatId}`, () => this.findOrigin(chatId), KEEP_GROUP_MS);
  }

  async members({ chatId, offset = 0, limit, query }: ChatMembersRequest): Promise<ChatMembersPage> {
    const from = Math.max(0, offset);
    // A missing limit gives 200, 500 is cut to 200, and 0 is raised to 1.
    const pageSize = clamp(limit ?? MAX_MEMBER_PAGE_SIZE, 1, MAX_MEMBER_PAGE_SIZE);
    const found = await this.findMembers(chatId, from, pageSize, query?.trim() ?? '');
    // Members can also be chats, which have no user id. They are left out here, but stay in
    // found.members for the reckoning of hasMore.
    const people = found.members.flatMap((member) =>
      member.member_id._ === 'messageSenderUser' ? { ...member, userId: member.member_id.user_id } : [],
    );
    // Users who cannot be read are missing from the list, so it can be shorter than the page. Its
    // length must not be used to work out the next offset.
    return {
      users: await this.knownUsers(people.map(({ userId }) => userId)),
      tags: people.flatMap(({ userId, tag }): ChatMembersPage['tags'] => (tag ? [[userId, tag]] : [])),
      totalCount: found.total_count ?? people.length,
      // A page may be short in the middle of a list. Members that are chats count too.
      hasMore: found.members.length > 0 && from + found.members.length < (found.total_count ?? 0),
    };
  }

  /** The commands of all bots in a group; a channel has none. */
  async botCommands(chatId: number, refresh = false): Promise<GroupBotCommand[]> {
    const { type } = await this.readEntity('chat', chatId);
    // Only groups have members' bots to list; private chats and channels give null and so an empty
    // result.
    const info =
      type._ === 'chatTypeBasicGroup'
        ? await this.readEntity('basicGroupFullInfo', type.basic_group_id, refresh)
        : type._ === 'chatTypeSupergroup' && !type.is_channel
          ? await this.readEntity('supergroupFullInfo', type.supergroup_id, refresh)
          : null;
    // The bots' names are looked up side by side, and Promise.all keeps the commands in the order
    // of the bots.
    const commands = (info?.bot_commands ?? []).map(async (bot) => {
      const user = await this.user(bot.bot_user_id).catch(() => null); // its commands work without its name
      const bot_username = user?.usernames?.active_usernames[0];
      return bot.commands.map((command) => ({
        ...command,
        bot_user_id: bot.bot_user_id,
        ...(bot_username && { bot_username }),
      }));
    });
    return (await Promise.all(commands)).flat();
  }

  // -------------------------------------------------------------------------------------------------- users

  async user(userId: number): Promise<Td.user> {
    // Number.isSafeInteger converts nothing, so the string '5' is refused as well as 0, negatives
    // and fractions.
    if (!Number.isSafeInteger(userId) || userId <= 0) throw codedError('INVALID_USER_ID');
    const stored = createTdUsersRepository(this.options.getDb()).getById(String(userId));
    const known = parseRecord(stored?.rawJson) as Td.user | null;
    // A stored person is good enough without a photo, or with one whose file number is still
    // valid. Age plays no part.
    const isCurrent = known && (!known.profile_photo || stored?.avatarSmallFileId);
    if (!isCurrent) {
      const current = this.lookups.query(`user:${userId}`, () => this.send('getUser', { user_id: userId }));
      // without its number a photo that is not on this machine yet cannot be loaded, but the person is known
      if (!known) {
        // The catch hangs on a branch of its own: the id is passed on for a search, while the
        // caller receives the original promise and still sees the failure.
        current.catch(() => this.options.runtime.workspacePeople.lookFor(String(userId)));
        return current;
      }
      // The stored record can stand in here, so a failed request is no error, only a reason to go
      // on to the fallback below.
      const user = await current.catch(() => null);
      if (user) return user;
    }
    this.options.allowEmbeddedLocalFiles(known);
    return known;
  }

  /** Every different user once; null for one that cannot be read. */
  async users(userIds: readonly Id[]): Promise<Array<{ userId: Id; user: Td.user | null }>> {
    if (!Array.isArray(userIds) || userIds.length > MAX_USER_IDS) throw codedError('INVALID_USER_WINDOW');
    // Taken before the first wait, so that a change of account during the look-ups is noticed at
    // the end.
    const assertCurrent = this.lookups.guard();
    // The set tells '5' from 5, so both forms get an entry, but they share one look-up after the
    // conversion. An id that is no number becomes NaN, is refused by user() and ends as null.
    const users = await Promise.all(
      [...new Set<Id>(userIds)].map(async (userId) => ({
        userId,
        user: await this.user(Number(userId)).catch(() => null),
      })),
    );
    // The catch above turns every failure into null, a change of account included. Without this
    // check the page would take those nulls for people who do not exist.
    assertCurrent();
    return users;
  }

  // --------------------------------------------------------------------------- stickers, animations, counts

  stickerSet(setId: string): Promise<Td.stickerSet> {
    return this.lookups.query(
      `stickerSet:${setId}`,
      () => this.send('getStickerSet', { set_id: setId }),
      KEEP_STICKERS_MS,
    );
  }

  /**
   * Uses queryTogether because the loader gathers ids within one turn. Look-ups held back by the
   * limit on simultaneous requests would miss the batch and need requests of their own.
   */
  emoji(customEmojiId: string): Promise<Td.sticker> {
    const load = () => this.customEmoji.load(customEmojiId);
    return this.lookups.queryTogether(`emoji:${customEmojiId}`, load, KEEP_STICKERS_MS);
  }

  /** Searches animations to send to the chat. */
  async gifs(chatId: number, query: string, offset: string): Promise<GifPage> {
    const assertCurrent = this.lookups.guard();
    // The bot's id hardly changes, so it is kept for five minutes; the search itself is sent each
    // time.
    const botUserId = await this.lookups.query('gifBot', () => this.findGifBot(), KEEP_STICKERS_MS);
    // Stops before the search is sent when the account changed while the bot was being looked up.
    assertCurrent();
    const found = await this.send('getInlineQueryResults', {
      bot_user_id: botUserId,
      chat_id: chatId,
      user_location: null,
      query: query.trim(),
      offset,
    });
    assertCurrent();
    // The bot may answer with other kinds of result, which are skipped. The query id goes with
    // each animation, since sending one takes both ids. An empty nextOffset means that there is no
    // more.
    return {
      results: found.results.flatMap((result) =>
        result._ === 'inlineQueryResultAnimation'
          ? { queryId: found.inline_query_id, resultId: result.id, animation: result.animation }
          : [],
      ),
      nextOffset: found.next_offset ?? '',
    };
  }

  /** How many messages each filter finds, those from before an upgrade included. */
  async mediaCounts(
    chatId: number,
    filters: Record<string, Filter>,
    returnLocal = false,
  ): Promise<Record<string, number>> {
    const assertCurrent = this.lookups.guard();
    // Checks the account before and after each request, and refuses a count that is negative or no
    // finite number, so that a bad answer cannot slip into a sum.
    const count = async (chat_id: number, filter: Filter) => {
      assertCurrent();
      const answer = await this.send('getChatMessageCount', { chat_id, filter, return_local: returnLocal });
      assertCurrent();
      if (!Number.isFinite(answer.count) || answer.count < 0) throw codedError('INVALID_MEDIA_COUNT');
      return answer.count;
    };
    // Without a known origin only the chat itself is counted; failing to find one does not fail
    // the request.
    const origin = await this.migrated(chatId).catch(() => null);
    const countAll = async (filter: Filter) => {
      // Started before the current chat's count is awaited, so both run at once. Its failure adds
      // 0, while a failure of the current chat's count is passed on: 10 and 5 give 15, 10 and a
      // failure give 10.
      const before = origin ? count(origin.migratedFromChatId, filter).catch(() => 0) : 0;
      return (await count(chatId, filter)) + (await before);
    };
    const counts = await Promise.all(
      Object.entries(filters).map(async ([name, filter]) => [name, await countAll(filter)] as const),
    );
    // The catches above also swallow a change of account, so it is checked once more before the
    // sums are handed out.
    assertCurrent();
    return Object.fromEntries(counts);
  }

  // ------------------------------------------------------------------------------------------------ private

  /** The result is kept only until Telegram sends an update about the group. */
  private administratorsKey(chatId: number): string {
    // The part after the chat id changes with each update about the group, so the next call finds
    // no kept answer under the new key and asks again.
    return `admins:${chatId}:${supergroupToldAt(this.options.getDb(), chatId)}`;
  }

  /**
   * Goes from the chat to its supergroup, to the old group's id, and at last to the chat of that
   * group, because messages are counted by chat id: group 3 becomes chat -3.
   */
  private async findOrigin(chatId: number): Promise<MigratedHistory | null> {
    const { type } = await this.send('getChat', { chat_id: chatId });
    if (type._ !== 'chatTypeSupergroup') return null;
    const info = await this.send('getSupergroupFullInfo', { supergroup_id: type.supergroup_id });
    // Written as a negation so that a missing id ends here as well as 0.
    if (!(info.upgraded_from_basic_group_id > 0)) return null;
    const { id } = await this.send('createBasicGroupChat', {
      basic_group_id: info.upgraded_from_basic_group_id,
      force: false,
    });
    return { migratedFromChatId: id, upgradedFromMaxMessageId: info.upgraded_from_max_message_id };
  }

  private async findMembers(
    chatId: number,
    offset: number,
    limit: number,
    query: string,
  ): Promise<{ members: Td.chatMember[]; total_count?: number }> {
    const { type } = await this.readEntity('chat', chatId);
    // A basic group's record lists all its members, so offset and limit play no part. No total is
    // given, and members() therefore reports no further page.
    if (type._ === 'chatTypeBasicGroup') {
      return { members: (await this.readEntity('basicGroupFullInfo', type.basic_group_id)).members ?? [] };
    }
    // Other chats have no member list, so the page gets an empty one instead of an error.
    if (type._ !== 'chatTypeSupergroup') return { members: [] };
    return this.send('getSupergroupMembers', {
      supergroup_id: type.supergroup_id,
      filter: query ? { _: 'supergroupMembersFilterSearch', query } : { _: 'supergroupMembersFilterRecent' },
      offset,
      limit,
    });
  }

  /**
   * Keeps the order of the ids and leaves out people who cannot be read, where users() would give
   * null for them.
   */
  private async knownUsers(userIds: readonly number[]): Promise<Td.user[]> {
    const users = await Promise.all(userIds.map((userId) => this.user(userId).catch(() => null)));
    return users.filter((user) => user !== null);
  }

  private async findGifBot(): Promise<number> {
    const { type } = await this.send('searchPublicChat', { username: gifBotName });
    // Only a private chat has a user id to send the inline query to. Should the name lead to a
    // group or channel, the search fails with a code of its own.
    if (type._ !== 'chatTypePrivate') throw codedError('GIF_BOT_UNAVAILABLE');
    return type.user_id;
  }
}
