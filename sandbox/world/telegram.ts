/*
 * Derives the user's view of Telegram from the people and groups of the world. The chats that the
 * user has joined and the private chats are put into one list, from which the archive, folders,
 * pins and muted chats are drawn. The user's own supergroups that aren't archived are then shared
 * out by position among forums, upgraded groups and a discussion group. One random generator
 * serves all the draws, so their order is part of the result.
 */
import { topicNames } from './names';
import { createRandom } from './random';
import type { Bot, ChatFolder, Person, TelegramGroup, TelegramStory } from './types';

const PINNED_COUNT = 3;
const FORUM_COUNT = 3;
/**
 * Upgraded groups are taken right after the forums: places 0 to 2 of `own` are forums, 3 and 4 are
 * upgraded, and place 5 is for the discussion group.
 */
const UPGRADED_COUNT = 2;

/** Uses its own random numbers, so that the rest of the world doesn't change. */
export function describeTelegram(parts: {
  seed: number;
  people: Person[];
  /**
   * Must be the same object as in `people`, because `reluctantIds` leaves the user out by
   * comparing references.
   */
  user: Person;
  contactIds: string[];
  chats: TelegramGroup[];
  /**
   * A target, not a limit: the user, the bots and all contacts but the last two are included even
   * if they exceed it.
   */
  privateChats: number;
}): TelegramStory {
  const { seed, people, user, contactIds, chats, privateChats } = parts;
  const random = createRandom(seed ^ 0x7e1e);
  const joined = chats.filter((chat) => chat.memberIds.includes(user.id));
  const ofKind = (kind: TelegramGroup['kind']) => joined.filter((chat) => chat.kind === kind);
  const supergroups = ofKind('supergroup');
  const channels = ofKind('channel');

  // A set keeps the order of insertion, so the user's own id stays first, and it ignores people
  // who are added twice. With 3 bots and 20 contacts it starts at 22; a target of 30 then adds
  // eight more from `people`, if there are enough.
  const known = new Set([user.id, ...bots.map((bot) => bot.id), ...contactIds.slice(0, -2)]);
  for (const person of people) {
    if (known.size >= privateChats) break;
    known.add(person.id);
  }
  const privateChatIds = [...known];
  const everyChat = [...privateChatIds, ...joined.map((chat) => chat.id)];
  // Skips the first entry, the chat with saved messages, so that it is never archived. The share
  // is rounded up: 46 chats give 4 archived ones.
  const archivedChatIds = random.sample(everyChat.slice(1), Math.ceil(everyChat.length / 15));
  const archived = new Set(archivedChatIds);
  const own = supergroups.filter((chat) => chat.creatorId === user.id && !archived.has(chat.id));
  // Folders, pins and muted chats draw in the order written here; swapping them changes the
  // results for the same seed.
  return {
    password: { text: 'Sandbox-Cloud-1', hint: 'Where the clouds are' },
    privateChatIds,
    // the bot with the most to say is in a group too
    bots: bots.map((bot) => ({
      ...bot,
      groupChatIds: bot.hasKeyboards ? own.slice(-1).map(({ id }) => id) : [],
    })),
    folders: makeFolders(everyChat, contactIds, (ids, count) => random.sample(ids, count)),
    archivedChatIds,
    pinnedChatIds: random.sample(
      everyChat.filter((id) => !archived.has(id)),
      PINNED_COUNT,
    ),
    mutedChatIds: everyChat.filter(() => random.chance(0.3)),
    publicNames: [...channels, ...supergroups.filter((_chat, place) => place % 5 === 2)].map(
      (chat, place) => ({
        chatId: chat.id,
        username: `${chat.title.replace(/[^A-Za-z]/g, '').toLowerCase()}_${place + 1}`,
      }),
    ),
    forums: own.slice(0, FORUM_COUNT).map((chat, place) => ({
      chatId: chat.id,
      topics: topicNames.slice(0, place === 0 ? topicNames.length : 4),
    })),
    upgradedGroups: own.slice(FORUM_COUNT, FORUM_COUNT + UPGRADED_COUNT).map((chat) => ({
      chatId: chat.id,
      basicGroupId: String(Number(chat.groupId) - 1_000_000_000),
    })),
    discussions: channels.slice(0, 1).flatMap((channel) => {
      // With fewer than six groups in `own`, the last joined supergroup steps in, even if it is
      // archived or already a forum. Without any supergroup the list stays empty.
      const group = own[FORUM_COUNT + UPGRADED_COUNT] ?? supergroups.at(-1);
      return group ? [{ channelId: channel.id, groupId: group.id }] : [];
    }),
    slowModes: [],
    drafts: [],
    reluctantIds: people.filter((person, place) => person !== user && place % 17 === 5).map(({ id }) => id),
  };
}

function makeFolders(
  everyChat: string[],
  contactIds: string[],
  sample: (ids: string[], count: number) => string[],
): ChatFolder[] {
  return [
    { id: 2, name: 'Friends', icon: 'Private', chatIds: contactIds.slice(0, 8), kinds: ['contacts'] },
    { id: 3, name: 'Groups', icon: 'Groups', chatIds: [], kinds: ['groups'] },
    { id: 4, name: 'Events', icon: 'Party', chatIds: sample(everyChat, 12), kinds: [] },
  ];
}

/**
 * `groupChatIds` is left out because it depends on the world; `describeTelegram` fills it in.
 */
const bots: Omit<Bot, 'groupChatIds'>[] = [
  {
    id: '4070000001',
    name: 'GIF',
    username: 'gif',
    commands: [],
    inlinePlaceholder: 'Search GIFs',
    hasKeyboards: false,
  },
  {
    id: '4070000002',
    name: 'Zulvo',
    username: 'zulvo_beta_sign_in_bot',
    commands: [{ command: 'start', description: 'Begin' }],
    inlinePlaceholder: null,
    hasKeyboards: false,
  },
  {
    id: '4070000003',
    name: 'Meetup Planner',
    username: 'meetup_planner_bot',
    commands: [
      { command: 'start', description: 'Begin' },
      { command: 'plan', description: 'Plan a meetup' },
      { command: 'settings', description: 'Change what I tell you' },
    ],
    inlinePlaceholder: null,
    hasKeyboards: true,
  },
];
