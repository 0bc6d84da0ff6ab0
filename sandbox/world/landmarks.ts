/*
 * Appends groups, a bot, drafts and a slow mode to a world that already exists, and returns their
 * ids. The `chats` and `telegram` it receives are changed in place, so the caller finds the
 * additions there as well as through the result. The groups come into being while the returned
 * object is being built.
 */
import { createRandom } from './random';
import type { Landmarks, Person, TelegramGroup, TelegramStory } from './types';

const DAY_MS = 24 * 60 * 60 * 1000;
/** Above the ids of the generated groups, and below those of the groups that are created later. */
const FIRST_GROUP_ID = 1_850_000_000;
const SMALL_GROUP = 24;
const SLOW_MODE_SECONDS = 30;

interface Parts {
  seed: number;
  nowMs: number;
  /** The first is the user. */
  people: Person[];
  contactIds: string[];
  largeGroupSize: number;
  /** Added to. */
  chats: TelegramGroup[];
  /** Added to. */
  telegram: TelegramStory;
}

/**
 * Adds the chats and people that each exist for one test case. They are added last, so that the rest of
 * the world doesn't change.
 */
export function addLandmarks(parts: Parts): Landmarks {
  const { seed, nowMs, people, contactIds, largeGroupSize, chats, telegram } = parts;
  // A generator of its own, so that drawing members here takes no numbers from another sequence.
  const random = createRandom(seed ^ 0x1a4d);
  const userId = people[0]!.id;
  let lastGroupId = FIRST_GROUP_ID;
  // `wish` is spread last and replaces the defaults: with `creatorId: userId`, the first sampled
  // contact stays on as a plain member. Given 23 contacts or more, 23 are drawn and the user makes
  // 24.
  const addGroup = (title: string, description: string, wish: Partial<TelegramGroup> = {}) => {
    // Raised before it is used, so the first group gets 1850000001.
    lastGroupId += 1;
    const others = random.sample(contactIds, SMALL_GROUP - 1);
    chats.push({
      id: `-100${lastGroupId}`,
      kind: 'supergroup',
      groupId: String(lastGroupId),
      title,
      description,
      createdAtMs: nowMs - random.between(60, 300) * DAY_MS,
      creatorId: others[0]!,
      adminIds: [others[1]!],
      memberIds: [...others, userId],
      ...wish,
    });
    return `-100${lastGroupId}`;
  };

  // The order of the properties matters: each `addGroup` call takes the next id and the next
  // random members, so moving one changes others. `find` needs a bot with keyboards in
  // `telegram.bots` beforehand, and `draftChats` needs twelve contacts, as it takes places 10 and
  // 11.
  const landmarks: Landmarks = {
    showcase: addGroup('Show and tell', 'One message of every kind.', { creatorId: userId }),
    slowModeGroup: addGroup('Slow lane', 'Think first: one message every thirty seconds.'),
    readOnlyChannel: addGroup('City bulletin', 'News from the town hall.', { kind: 'channel' }),
    fewRightsGroup: addGroup('Tool library', 'Borrow a ladder, bring it back.', { adminIds: [userId] }),
    largeGroup: addGroup('Town square', 'Everybody is here.', {
      creatorId: userId,
      adminIds: [people[1]!.id],
      memberIds: people.slice(0, Math.max(SMALL_GROUP, largeGroupSize)).map(({ id }) => id),
    }),
    keyboardBot: telegram.bots.find(({ hasKeyboards }) => hasKeyboards)!.id,
    unstartedBot: '4070000004',
    draftChats: contactIds.slice(10, 12),
    blockedPeople: people.slice(-3).map(({ id }) => id),
  };
  // Goes into `bots` but not into `privateChatIds`, which keeps it a bot without a chat.
  telegram.bots.push({
    id: landmarks.unstartedBot,
    name: 'Weather',
    username: 'sandbox_weather_bot',
    commands: [{ command: 'start', description: 'Begin' }],
    inlinePlaceholder: null,
    hasKeyboards: false,
    groupChatIds: [],
  });
  telegram.slowModes.push({ chatId: landmarks.slowModeGroup, seconds: SLOW_MODE_SECONDS });
  telegram.drafts.push(
    { chatId: landmarks.draftChats[0]!, text: 'About Saturday: I could bring the' },
    { chatId: landmarks.draftChats[1]!, text: 'Shopping list 🛒\n- bread\n- twelve candles' },
  );
  return landmarks;
}
