/*
 * Builds the users an account can see from the people and bots of the world, and keeps them.
 * `find` makes a user at the first request and returns the same object from then on, so a change
 * such as `setStatus` lasts; `get` does the same but refuses unknown ids. Contacts and blocked
 * people start from the world's data only if the viewer is the world's main user. Changed
 * biographies, birthdates and personal chats are kept in maps beside the users.
 */
import type { Bot, Person } from '../../world/types';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { WorldIndex } from '../world-index';
import type { Files } from './files';
import { isCalled } from './name-search';
import { aspect, traitsOf } from './traits';

const minute = 60;
const day = 24 * 60 * minute;

/** All users of Telegram, as one account sees them. */
export class People {
  /**
   * Filled by `find`. Callers receive the stored objects themselves, not copies.
   */
  private readonly users = new Map<number, Td.user>();
  readonly contactIds: Set<number>;
  private readonly reluctantIds: Set<number>;
  readonly blocked: Set<number>;
  /** The biographies that were changed since the start of the sandbox. */
  readonly bios = new Map<number, string>();
  /** How many profile photos the user has set, for the ids of the next ones. */
  photoCount = 0;
  readonly birthdates = new Map<number, Td.birthdate>();
  readonly personalChats = new Map<number, number>();

  constructor(
    private readonly index: WorldIndex,
    readonly viewerId: number,
    private readonly files: Files,
    private readonly emit: (update: Td.Update) => void,
  ) {
    const { world } = index;
    this.reluctantIds = new Set(world.telegram.reluctantIds.map(Number));
    // Other accounts start with no contacts and nobody blocked, while `reluctantIds` applies to
    // whichever account is looking.
    const isUser = Number(world.userId) === viewerId;
    this.contactIds = new Set(isUser ? world.contactIds.map(Number) : []);
    this.blocked = new Set(isUser ? world.landmarks.blockedPeople.map(Number) : []);
  }

  get viewer(): Td.user {
    return this.get(this.viewerId);
  }

  /**
   * Answers from the index, without making the user.
   */
  has(id: number): boolean {
    return this.index.people.has(id) || this.index.bots.has(id);
  }

  /**
   * Unknown ids give undefined and aren't stored, so they are looked up again next time.
   */
  find(id: number): Td.user | undefined {
    let user = this.users.get(id);
    if (!user) {
      user = this.make(id);
      if (user) this.users.set(id, user);
    }
    return user;
  }

  get(id: number): Td.user {
    const user = this.find(id);
    if (!user) throw invalid('User not found');
    return user;
  }

  /**
   * Changes the stored user before the update goes out, so whoever handles it already reads the
   * new status. Throws for an unknown id, in which case nothing is emitted.
   */
  setStatus(id: number, status: Td.UserStatus): void {
    this.get(id).status = status;
    this.emit({ _: 'updateUserStatus', user_id: id, status });
  }

  /** Whether the person's privacy settings prevent adding them to groups. */
  isReluctant(id: number): boolean {
    return this.reluctantIds.has(id);
  }

  /** Whether one of the person's names begins with the text. */
  isCalled(id: number, text: string): boolean {
    const { first_name, last_name, usernames } = this.get(id);
    // First and last name are joined into one text, so that typing across both works: "ada lo"
    // finds "Ada Lovelace", and so does "lo", as a word may match too.
    return isCalled([`${first_name} ${last_name}`, ...(usernames?.active_usernames ?? [])], text);
  }

  isBot(id: number): boolean {
    return this.index.bots.has(id);
  }

  private make(id: number): Td.user | undefined {
    const person = this.index.people.get(id);
    if (person) return this.makePerson(id, person);
    const bot = this.index.bots.get(id);
    return bot && this.makeBot(id, bot);
  }

  /**
   * The properties draw from the same traits from top to bottom, so moving one or adding a draw
   * changes the generated values after it. Contact state is read once, when the user is made; a
   * later change to `contactIds` doesn't reach the stored user by itself.
   */
  private makePerson(id: number, person: Person): Td.user {
    const { seed, nowMs } = this.index.world;
    const traits = traitsOf(seed, id, aspect.person);
    const now = Math.floor(nowMs / 1000);
    const isContact = this.contactIds.has(id);
    const isViewer = id === this.viewerId;
    // The first entry must stay the offline one, as the viewer gets it by index. The time is drawn
    // even if another status is picked.
    const statuses: Td.UserStatus[] = [
      { _: 'userStatusOffline', was_online: now - traits.between(minute, 7 * day) },
      { _: 'userStatusRecently', by_my_privacy_settings: false },
      { _: 'userStatusLastWeek', by_my_privacy_settings: false },
    ];
    return {
      ...commonFields,
      id,
      first_name: person.firstName,
      last_name: person.lastName,
      usernames: person.username ? usernamesOf(person.username) : undefined,
      phone_number: isViewer || isContact ? person.phoneNumber.replace('+', '') : '',
      status: isViewer ? statuses[0]! : traits.pick(statuses),
      profile_photo: traits.chance(0.7) ? this.makePhoto(id) : undefined,
      accent_color_id: id % 7,
      is_contact: isContact,
      is_mutual_contact: isViewer || (isContact && traits.chance(0.8)),
      is_premium: traits.chance(0.1),
      type: { _: 'userTypeRegular' },
    };
  }

  /**
   * Nothing is drawn here: a bot's fields follow from its data alone. A null placeholder means
   * that the bot isn't inline, while an empty one still makes it inline.
   */
  private makeBot(id: number, bot: Bot): Td.user {
    return {
      ...commonFields,
      id,
      first_name: bot.name,
      last_name: '',
      usernames: usernamesOf(bot.username),
      phone_number: '',
      status: { _: 'userStatusEmpty' },
      profile_photo: this.makePhoto(id),
      accent_color_id: id % 7,
      is_contact: false,
      is_mutual_contact: false,
      is_premium: false,
      type: {
        _: 'userTypeBot',
        can_be_edited: false,
        can_join_groups: true,
        can_read_all_group_messages: false,
        has_main_web_app: false,
        has_topics: false,
        allows_users_to_create_topics: false,
        is_inline: bot.inlinePlaceholder !== null,
        inline_query_placeholder: bot.inlinePlaceholder ?? '',
        need_location: false,
        can_connect_to_business: false,
        can_be_added_to_attachment_menu: false,
        active_user_count: 0,
      },
    };
  }

  /**
   * The photo takes the user's id as its own, and both sizes are registered under that id too.
   */
  private makePhoto(id: number): Td.profilePhoto {
    return {
      _: 'profilePhoto',
      id: String(id),
      small: this.files.add('portrait', id),
      big: this.files.add('largePortrait', id),
      has_animation: false,
      is_personal: false,
    };
  }
}

/**
 * Spread first in both kinds of user, so that the properties after it can override a default. `as
 * const` keeps `_` the literal 'user' that the type demands.
 */
const commonFields = {
  _: 'user',
  background_custom_emoji_id: '0',
  profile_accent_color_id: -1,
  profile_background_custom_emoji_id: '0',
  is_close_friend: false,
  is_support: false,
  restricts_new_chats: false,
  paid_message_star_count: 0,
  have_access: true,
  language_code: '',
  added_to_attachment_menu: false,
} as const;

/**
 * The single name is both active and editable.
 */
export function usernamesOf(username: string): Td.usernames {
  return {
    _: 'usernames',
    active_usernames: [username],
    disabled_usernames: [],
    editable_username: username,
    collectible_usernames: [],
  };
}
