/*
 * Searches messages and chats. For messages, the request becomes a single test of filter, topic,
 * sender and text, which the chat's history applies while it builds a page. Chats are matched by
 * title and active usernames in the account's own lists, or looked up by username in its
 * publicity. Two pieces of state outlive a request: the account's recently found chats, and the
 * device's record of which message counts it has already asked for.
 */
import type { Account } from '../account';
import type { Chat } from '../account/chats';
import { isCalled } from '../account/name-search';
import type { Device } from '../device';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';
import { isInThread, pageOf } from './messages';
import { topicOf } from './sending';

type Test = (message: Td.message) => boolean;
type Filter = NonNullable<Td.SearchMessagesFilter$Input>['_'];

/**
 * Builds a test that passes when the content is one of the given kinds.
 */
const isOf =
  (...kinds: Td.MessageContent['_'][]): Test =>
  ({ content }) =>
    kinds.includes(content._);

/**
 * Looks at entities in the text or caption, both bare addresses and linked words; content with
 * neither text nor caption doesn't match.
 */
const hasLink: Test = ({ content }) =>
  textOf(content)?.entities.some(
    ({ type }) => type._ === 'textEntityTypeUrl' || type._ === 'textEntityTypeTextUrl',
  ) ?? false;

/** Which messages match each filter of a search. */
const filters: Partial<Record<Filter, Test>> = {
  searchMessagesFilterEmpty: () => true,
  searchMessagesFilterAnimation: isOf('messageAnimation'),
  searchMessagesFilterAudio: isOf('messageAudio'),
  searchMessagesFilterDocument: isOf('messageDocument'),
  searchMessagesFilterPhoto: isOf('messagePhoto'),
  searchMessagesFilterVideo: isOf('messageVideo'),
  searchMessagesFilterVoiceNote: isOf('messageVoiceNote'),
  searchMessagesFilterPhotoAndVideo: isOf('messagePhoto', 'messageVideo'),
  searchMessagesFilterUrl: hasLink,
  searchMessagesFilterChatPhoto: isOf('messageChatChangePhoto'),
  searchMessagesFilterVideoNote: isOf('messageVideoNote'),
  searchMessagesFilterVoiceAndVideoNote: isOf('messageVoiceNote', 'messageVideoNote'),
  // The tests from here on read the state of the message itself, not its content.
  searchMessagesFilterPinned: ({ is_pinned }) => is_pinned,
  searchMessagesFilterFailedToSend: ({ sending_state }) => sending_state?._ === 'messageSendingStateFailed',
  searchMessagesFilterMention: ({ contains_unread_mention }) => contains_unread_mention,
  searchMessagesFilterUnreadMention: ({ contains_unread_mention }) => contains_unread_mention,
  searchMessagesFilterUnreadReaction: ({ unread_reactions }) => unread_reactions.length > 0,
};

/**
 * Gives the text that a query is compared with. Content with neither text nor caption gives
 * undefined, so such a message can't match a query that isn't blank.
 */
function textOf(content: Td.MessageContent): Td.formattedText | undefined {
  if (content._ === 'messageText') return content.text;
  return 'caption' in content ? content.caption : undefined;
}

interface Search {
  readonly query?: string;
  readonly sender_id?: Td.MessageSender$Input | null;
  readonly filter?: Td.SearchMessagesFilter$Input | null;
}

/**
 * Does the work that is the same for all messages once, such as choosing the filter and finding
 * the topic, and returns a test that runs per message. Bad filters therefore throw before any
 * history is read.
 */
function testOf(device: Device, chat: Chat, request: Search): Test {
  const { query = '', sender_id, filter } = request;
  // A request without a filter is treated as one with the empty filter. The table is partial, so a
  // filter with no entry ends in the refusal below.
  const passes = filters[filter?._ ?? 'searchMessagesFilterEmpty'];
  if (!passes) throw invalid('Unsupported filter specified');
  const wanted = query.trim().toLowerCase();
  // The topic fields aren't declared in Search; topicOf accepts any object and reads them itself.
  const topic = topicOf(chat, request);
  const isHere: Test =
    topic?._ === 'messageTopicForum'
      ? device.account.topics.messagesOf(topic.forum_topic_id)
      : topic?._ === 'messageTopicThread'
        ? isInThread(topic.message_thread_id)
        : () => true;
  const senderId = sender_id?._ === 'messageSenderUser' ? sender_id.user_id : sender_id?.chat_id;
  return (message) => {
    if (!passes(message) || !isHere(message)) return false;
    // Compares the second value of the sender object, whether that is a user or a chat id. This
    // holds only while stored senders have their tag first and the id second, so keep that order
    // where they are built.
    if (senderId && Object.values(message.sender_id)[1] !== senderId) return false;
    // A blank query accepts messages without text too. Otherwise case and outer spaces don't
    // matter: " Hello " finds "Say hello".
    return wanted === '' || (textOf(message.content)?.text.toLowerCase().includes(wanted) ?? false);
  };
}

/**
 * A page as large as the history, for callers that need all matches and not just a screenful.
 */
const everything = (chat: Chat) => ({ fromId: 0, offset: 0, limit: chat.history.size });

/** Whether a chat matches the query: by its title, a word of it, or its username. */
function matches(account: Account, chat: Chat, query: string): boolean {
  const { group } = chat;
  // Without a group, the chat's id is looked up as the id of a user, whose usernames then count.
  const user = group ? undefined : account.people.get(chat.id);
  const names = (group?.switches.usernames ?? user?.usernames)?.active_usernames ?? [];
  return isCalled([account.titleOf(chat), ...names], query);
}

/**
 * The total is taken before the cut, so 30 chats with a limit of 10 give a total of 30 and 10 ids.
 */
function found(chats: Chat[], limit: number): Td.chats {
  return { _: 'chats', total_count: chats.length, chat_ids: chats.slice(0, limit).map(({ id }) => id) };
}

/** The user's chats that the query finds, the most recent ones first. */
function findOwnChats(account: Account, query: string): Chat[] {
  // The archive is appended to the main list, so archived chats follow all main ones however
  // recent they are.
  const chats = [...account.lists.of('main'), ...account.lists.of('archive')];
  return query.trim() === '' ? chats : chats.filter((chat) => matches(account, chat, query.trim()));
}

const MAX_PUBLIC_CHATS = 10;
const MIN_PUBLIC_QUERY_LENGTH = 4;

export const searchRequests = {
  searchChatMessages(request, device) {
    const chat = device.chat(request.chat_id);
    const page = pageOf(request);
    const test = testOf(device, chat, request);
    const messages = chat.history.page(page, test);
    // Counts matches in the whole history, wherever the requested page starts.
    const total_count = chat.history.page(everything(chat), test).length;
    // A page shorter than the limit is the last one, and 0 says so. With a limit of 20, 13
    // messages give 0, while 20 give the id of the last of them, even if no further match follows.
    const next = messages.length < page.limit ? 0 : (messages.at(-1)?.id ?? 0);
    return { _: 'foundChatMessages', total_count, messages, next_from_message_id: next };
  },

  getChatMessageCount(request, device) {
    const chat = device.chat(request.chat_id);
    if (!request.filter || request.filter._ === 'searchMessagesFilterEmpty')
      throw invalid("Can't use searchMessagesFilterEmpty");
    // Counts are remembered per chat and filter, so asking for photos doesn't make the count of
    // videos known locally.
    const counted = `${chat.id} ${request.filter._}`;
    // A local request answers -1 until the same count has been asked for without return_local;
    // after that it gets the real number.
    if (!request.return_local) device.countedMessages.add(counted);
    else if (!device.countedMessages.has(counted)) return { _: 'count', count: -1 };
    return { _: 'count', count: chat.history.page(everything(chat), testOf(device, chat, request)).length };
  },

  getChatMessageCalendar(request, device) {
    const chat = device.chat(request.chat_id);
    const { from_message_id = 0 } = request;
    const messages = chat.history.page(
      { ...everything(chat), fromId: from_message_id },
      testOf(device, chat, request),
    );
    const days = new Map<number, Td.messageCalendarDay>();
    for (const message of messages) {
      // Days are whole days since 1970 in UTC: a date of 1700000000 falls on day 19675.
      const day = Math.floor(message.date / 86_400);
      const total_count = (days.get(day)?.total_count ?? 0) + 1;
      // Each message replaces the one stored before it, so a day ends up with the last of its
      // messages in page order. The map keeps the days in the order in which they were first met.
      days.set(day, { _: 'messageCalendarDay', total_count, message });
    }
    // The total covers all matching messages, including those of days cut off after the first 100.
    return { _: 'messageCalendar', total_count: messages.length, days: [...days.values()].slice(0, 100) };
  },

  searchMessages(request, device) {
    const { account } = device;
    const { chat_list, offset = '', limit = 0, min_date = 0, max_date = 0 } = request;
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // Without a chat list, both the main list and the archive are searched.
    const lists = chat_list ? [account.lists.keyOf(chat_list)] : (['main', 'archive'] as const);
    // Matches from all chats are merged before sorting, since each history is ordered only within
    // itself. Both date bounds are inclusive, and a max_date of 0 means no upper bound.
    const messages = lists
      .flatMap((key) => account.lists.of(key))
      .flatMap((chat) => chat.history.page({ fromId: 0, offset: 0, limit }, testOf(device, chat, request)))
      .filter(({ date }) => date >= min_date && (max_date === 0 || date <= max_date))
      .sort((one, other) => other.date - one.date);
    const start = Number(offset || 0);
    const page = messages.slice(start, start + limit);
    // The offset is a position in the merged list, sent as a string. With 45 merged matches and a
    // limit of 20, the pages start at 0, 20 and 40, and the last one returns an empty offset to
    // end the paging.
    const next_offset = start + page.length < messages.length ? String(start + page.length) : '';
    return { _: 'foundMessages', total_count: messages.length, messages: page, next_offset };
  },

  searchChats({ query = '', limit = 0 }, { account }) {
    if (limit <= 0) throw invalid('Limit must be positive');
    // A blank query lists the recently found chats here, whereas searchChatsOnServer answers it
    // with the user's own chats.
    if (query.trim() === '')
      return found(
        account.recentlyFound.map((id) => account.chats.get(id)),
        limit,
      );
    return found(findOwnChats(account, query), limit);
  },

  searchChatsOnServer({ query = '', limit = 0 }, { account }) {
    if (limit <= 0) throw invalid('Limit must be positive');
    return found(findOwnChats(account, query), limit);
  },

  searchRecentlyFoundChats({ query = '', limit = 0 }, { account }) {
    const chats = account.recentlyFound.map((id) => account.chats.get(id));
    const wanted = query.trim();
    return found(wanted === '' ? chats : chats.filter((chat) => matches(account, chat, wanted)), limit);
  },

  addRecentlyFoundChat({ chat_id }, device) {
    const { account } = device;
    const { id } = device.chat(chat_id);
    // Adding a chat again moves it to the front instead of listing it twice: 9 added to 5, 7, 9
    // gives 9, 5, 7. Beyond 50 the oldest entries fall off.
    account.recentlyFound = [id, ...account.recentlyFound.filter((other) => other !== id)].slice(0, 50);
    return ok;
  },

  removeRecentlyFoundChat({ chat_id }, { account }) {
    // An id that isn't in the list leaves its contents as they were.
    account.recentlyFound = account.recentlyFound.filter((id) => id !== chat_id);
    return ok;
  },

  clearRecentlyFoundChats(_request, { account }) {
    account.recentlyFound = [];
    return ok;
  },

  searchPublicChat({ username = '' }, device) {
    const { account } = device;
    const id = account.publicity.find(username.replace(/^@/, ''));
    // The chat is opened only when the username was found; an unknown name ends in the refusal
    // below.
    const chat = id === undefined ? undefined : account.chats.open(id);
    if (!chat) throw invalid('USERNAME_NOT_OCCUPIED');
    return device.briefing.chatObject(chat);
  },

  searchPublicChats({ query = '' }, { account }) {
    const wanted = query.trim().replace(/^@/, '').toLowerCase();
    if (wanted.length < MIN_PUBLIC_QUERY_LENGTH) return found([], 0);
    const ids = account.publicity.search(wanted, MAX_PUBLIC_CHATS);
    return found(
      ids.map((id) => account.chats.open(id)!),
      MAX_PUBLIC_CHATS,
    );
  },
} satisfies Handlers;
