/** A limit that is higher with Premium. */
export interface PremiumLimit {
  /**
   * Tells the two members of the `PremiumFeature` union apart; the numbers and the maxed texts can
   * be read from that union after checking for 'limit'.
   */
  kind: 'limit';
  /** The name of Telegram's option with the account's actual limit. */
  option: string;
  /**
   * Like `premium`, a fallback: a positive value of the account's option wins over both. For
   * `bio`, an option of 100 gives 100, and without one the limit is 70, or 140 with Premium.
   */
  free: number;
  premium: number;
  title: string;
  description: string;
  /** For Premium users who have reached the higher limit too. */
  maxedTitle: string;
  /**
   * Each entry repeats its `premium` number here as fixed text, so the two must change together.
   * The text does not follow the account's option.
   */
  maxedDescription: string;
}

/** A feature that requires Premium. */
interface PremiumCapability {
  kind: 'capability';
  title: string;
  description: string;
}

type PremiumFeature = PremiumLimit | PremiumCapability;

/**
 * Takes everything but the two values that are the same for all limits, so an entry cannot forget
 * its `kind` or word the title differently.
 */
function limit(texts: Omit<PremiumLimit, 'kind' | 'maxedTitle'>): PremiumLimit {
  return { kind: 'limit', maxedTitle: 'Limit Reached', ...texts };
}

/**
 * Has no type annotation on purpose of its keys: `PremiumLimitKey` is derived from them, and a
 * `Record<string, PremiumLimit>` would widen it to any string.
 */
export const PREMIUM_LIMITS = {
  pinnedChats: limit({
    option: 'pinned_chat_count_max',
    free: 5,
    premium: 10,
    title: 'Pin More Chats',
    description: 'Pin up to 10 chats in your main list with Telegram Premium.',
    maxedDescription: 'You have reached the maximum of 10 pinned chats.',
  }),
  bio: limit({
    option: 'bio_length_max',
    free: 70,
    premium: 140,
    title: 'Longer Bio',
    description: 'Write a longer bio and add links with Telegram Premium.',
    maxedDescription: 'Your bio can be at most 140 characters.',
  }),
  caption: limit({
    option: 'message_caption_length_max',
    free: 1024,
    premium: 4096,
    title: 'Longer Captions',
    description: 'Use longer captions for your photos and videos with Telegram Premium.',
    maxedDescription: 'Captions can be at most 4096 characters.',
  }),
  folders: limit({
    option: 'chat_folder_count_max',
    free: 10,
    premium: 30,
    title: 'More Folders',
    description: 'Organize your chats into up to 30 folders with Telegram Premium.',
    maxedDescription: 'You have reached the maximum of 30 folders.',
  }),
  chatsPerFolder: limit({
    option: 'chat_folder_chosen_chat_count_max',
    free: 100,
    premium: 200,
    title: 'More Chats per Folder',
    description: 'Add up to 200 chats to each folder with Telegram Premium.',
    maxedDescription: 'You have reached the maximum of 200 chats per folder.',
  }),
};

/**
 * `satisfies` checks the entries but keeps their literal keys, which `PremiumFeatureKey` needs.
 */
const PREMIUM_CAPABILITIES = {
  messagePrivacy: {
    kind: 'capability',
    title: 'Restrict Messages',
    description:
      'Limit who can message you or charge Stars for messages from strangers with Telegram Premium.',
  },
  disableSharing: {
    kind: 'capability',
    title: 'Disable Sharing',
    description:
      'Prevent forwarding, saving, and copying of your content in private chats with Telegram Premium.',
  },
  customEmoji: {
    kind: 'capability',
    title: 'Custom Emoji',
    description: 'Use animated custom emoji from any emoji pack in your messages with Telegram Premium.',
  },
} satisfies Record<string, PremiumCapability>;

export type PremiumLimitKey = keyof typeof PREMIUM_LIMITS;
export type PremiumFeatureKey = PremiumLimitKey | keyof typeof PREMIUM_CAPABILITIES;

/**
 * A key must not occur in both tables, since the later spread would replace the limit with the
 * capability.
 */
export const PREMIUM_PROMPTS: Record<PremiumFeatureKey, PremiumFeature> = {
  ...PREMIUM_LIMITS,
  ...PREMIUM_CAPABILITIES,
};
