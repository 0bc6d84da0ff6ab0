/*
 * Makes up a large Telegram account from a seeded random source and gives it to the mirror as
 * TDLib updates, so that it takes the same path as real ones. A chat's number decides its id,
 * kind, group data and list, while the random source fills in names, texts, photos and dates.
 * `fillAccount` applies users first, then chats with their groups, then folder positions, and last
 * writes the workspace rows by SQL. `madeUpdates` makes a further stream over the same ranges of
 * users and chats but only returns it. Both draw from one sequence of random values, so an added,
 * removed or moved draw changes everything made after it.
 */
import { memberPermissions } from '../sandbox/telegram/account/rights';
import { createRandom, type Random } from '../sandbox/world/random';
import { type Db, transaction } from '../src/services/sqlite';
import { createProjectionRepositories, projectTdlibUpdate } from '../src/telegram/mirror';

/** The account that the measurements run on: a busy person's, with groups of many people. */
const CHAT_COUNT = 20_000;
/**
 * Must not be smaller than CHAT_COUNT, because the even chat numbers are also user ids, nor than
 * 39,998, the highest user id that `fillWorkspace` gives to a member.
 */
const USER_COUNT = 50_000;
const FOLDER_COUNT = 200;
const CHATS_PER_FOLDER = 200;

export const workspaceId = 'workspace-1';
export const viewerId = '1';
/**
 * The chats are numbered 3, 13, 23 and so on, so 2,000 of them end at 19,993, just inside
 * CHAT_COUNT. A larger count would name chats that the mirror doesn't have.
 */
const WORKSPACE_CHAT_COUNT = 2_000;
const WORKSPACE_MEMBER_COUNT = 10_000;

const firstNames = ['Ada', 'Björn', 'Chloé', 'Иван', 'Ольга', 'Noah', 'Mei', 'Yusuf', 'Zoë', 'Priya'];
const lastNames = ['Berg', 'Иванов', 'García', 'Tanaka', 'Nguyen', 'Okafor', 'Smith', 'Çelik', 'Weber'];
const topics = [
  'General',
  'Announcements',
  'Meetups',
  'Новости',
  'Housing',
  'Reading',
  'Running',
  'Planning',
];
const words =
  'the next meeting is on Friday at the usual place and everybody who can bring a friend should'.split(' ');

/** Seconds since the epoch at which the account's newest message was written. */
const NEWEST_MESSAGE_DATE = 1_770_000_000;

/**
 * Deliberately loose: the compiler doesn't compare these fields with the types of the library, so
 * a misspelt one shows up only in what the mirror stores.
 */
type MadeObject = Record<string, unknown>;

/** Telegram objects of the size and shape in which the library sends them. */
export class ObjectMaker {
  /**
   * The source is shared with the caller, not copied. In `fillAccount` the workspace goes on
   * drawing where the maker has stopped.
   */
  constructor(private readonly random: Random) {}

  /**
   * Bots have the ids 8, 48, 88 and so on, and contacts are the multiples of 50. All of these are
   * even, so those up to CHAT_COUNT also have a private chat.
   */
  user(id: number): MadeObject {
    const { random } = this;
    return {
      _: 'user',
      id,
      first_name: random.pick(firstNames),
      last_name: random.chance(0.7) ? random.pick(lastNames) : '',
      usernames: random.chance(0.5)
        ? {
            _: 'usernames',
            active_usernames: [`user_${id}`],
            disabled_usernames: [],
            editable_username: `user_${id}`,
          }
        : undefined,
      phone_number: '',
      status: { _: 'userStatusRecently', by_my_privacy_settings: false },
      profile_photo: random.chance(0.6)
        ? {
            _: 'profilePhoto',
            id: `${id}77`,
            small: this.file(id),
            big: this.file(id + 1),
            has_animation: false,
          }
        : undefined,
      accent_color_id: 3,
      is_contact: id % 50 === 0,
      is_mutual_contact: false,
      is_premium: false,
      is_support: false,
      restricts_new_chats: false,
      have_access: true,
      type: id % 40 === 8 ? { _: 'userTypeBot', can_join_groups: true } : { _: 'userTypeRegular' },
      language_code: '',
      added_to_attachment_menu: false,
    };
  }

  /** A private chat for an even number, otherwise a group or channel. */
  chat(number: number): MadeObject {
    // `positions` stays empty here, and the callers in this module replace it when they spread the
    // chat. `permissions` is the same object in every chat, so whoever receives a chat must not
    // change it.
    const { random } = this;
    const id = chatIdOf(number);
    return {
      _: 'chat',
      id,
      type: chatTypeOf(number),
      title: isPrivate(number)
        ? `${random.pick(firstNames)} ${random.pick(lastNames)}`
        : `${random.pick(topics)} ${number}`,
      photo: random.chance(0.7)
        ? { _: 'chatPhotoInfo', small: this.file(number), big: this.file(number + 1), has_animation: false }
        : undefined,
      accent_color_id: 4,
      permissions: memberPermissions,
      last_message: this.message(id),
      positions: [],
      is_marked_as_unread: random.chance(0.02),
      can_be_deleted_for_all_users: isPrivate(number),
      unread_count: random.chance(0.2) ? random.between(1, 300) : 0,
      last_read_inbox_message_id: 5_000_000,
      last_read_outbox_message_id: 4_000_000,
      notification_settings: {
        _: 'chatNotificationSettings',
        mute_for: random.chance(0.4) ? 2_000_000_000 : 0,
      },
      available_reactions: { _: 'chatAvailableReactionsAll', max_reaction_count: 11 },
      draft_message: random.chance(0.02)
        ? {
            _: 'draftMessage',
            date: NEWEST_MESSAGE_DATE,
            input_message_text: { _: 'inputMessageText', text: 'soon' },
          }
        : undefined,
      client_data: '',
    };
  }

  /**
   * The sender is drawn from 2 upwards, so it is never user 1, the viewer. Dates reach back
   * 30,000,000 seconds, about 347 days. The highest id is about 2.1 trillion, which a number still
   * holds exactly.
   */
  message(chatId: number): MadeObject {
    const { random } = this;
    const text = Array.from({ length: random.between(2, 30) }, () => random.pick(words)).join(' ');
    return {
      _: 'message',
      id: random.between(1, 2_000_000) * 1_048_576,
      sender_id: { _: 'messageSenderUser', user_id: random.between(2, USER_COUNT) },
      chat_id: chatId,
      is_outgoing: random.chance(0.3),
      date: NEWEST_MESSAGE_DATE - random.between(0, 30_000_000),
      content: { _: 'messageText', text: { _: 'formattedText', text, entities: [] } },
    };
  }

  position(list: MadeObject, isPinned = false): MadeObject {
    // The date fills the upper part of the order and a random number below 2 ** 32 the lower, so a
    // later date always sorts higher and the lower part only separates equal dates. The result is
    // near 7.6e18, beyond what a number holds exactly, hence the BigInt and the string.
    const order = BigInt(NEWEST_MESSAGE_DATE - this.random.between(0, 30_000_000)) * 2n ** 32n;
    return {
      _: 'chatPosition',
      list,
      order: String(order + BigInt(this.random.between(0, 1e9))),
      is_pinned: isPinned,
    };
  }

  /**
   * Every third id counts as downloaded and has a path. Owners pass their own number for the small
   * picture and the next one for the big: user 3 has file 3 on disk but not file 4, which is also
   * the small picture of user 4. A chat with the same number shares these files too.
   */
  private file(id: number): MadeObject {
    return {
      _: 'file',
      id,
      size: 9_000,
      expected_size: 9_000,
      local: {
        _: 'localFile',
        path: id % 3 === 0 ? `/home/somebody/.config/zulvo/tdlib-files/profile_photos/${id}.jpg` : '',
        can_be_downloaded: true,
        is_downloading_active: false,
        is_downloading_completed: id % 3 === 0,
        downloaded_size: 0,
      },
      remote: {
        _: 'remoteFile',
        id: `AQADAgATqacxGwAC${'x'.repeat(48)}${id}`,
        unique_id: `AQADqacxGwAC${id}`,
        is_uploading_active: false,
        is_uploading_completed: true,
        uploaded_size: 9_000,
      },
    };
  }
}

const isPrivate = (number: number) => number % 2 === 0;

/** Chats are numbered from 1; even ones are private and have their user's id. */
export function chatIdOf(number: number): number {
  // For example, 4 stays 4, 11 becomes -11, and 13 becomes -1000000000013. The type and group
  // objects keep the bare number as their own id.
  if (isPrivate(number)) return number;
  return number % 10 === 1 ? -number : -1_000_000_000_000 - number;
}

/**
 * The last digit decides: 1 is a basic group, 3 a channel, and 5, 7 and 9 are other supergroups.
 * `groupOf` repeats these tests, and the two must agree, or a chat and its group would contradict
 * each other.
 */
function chatTypeOf(number: number): MadeObject {
  if (isPrivate(number)) return { _: 'chatTypePrivate', user_id: number };
  if (number % 10 === 1) return { _: 'chatTypeBasicGroup', basic_group_id: number };
  return { _: 'chatTypeSupergroup', supergroup_id: number, is_channel: number % 10 === 3 };
}

function groupOf(number: number): MadeObject | null {
  // The viewer is an administrator in 5, 105, 205 and so on. These are all supergroups, so the
  // basic groups have the viewer as a plain member.
  const status = { _: number % 100 === 5 ? 'chatMemberStatusAdministrator' : 'chatMemberStatusMember' };
  if (isPrivate(number)) return null;
  if (number % 10 === 1) {
    return { _: 'updateBasicGroup', basic_group: { _: 'basicGroup', id: number, member_count: 20, status } };
  }
  const supergroup = {
    _: 'supergroup',
    id: number,
    usernames: number % 4 === 3 ? { _: 'usernames', active_usernames: [`group_${number}`] } : undefined,
    date: 1_600_000_000,
    status,
    member_count: 500,
    is_channel: number % 10 === 3,
    is_forum: number % 10 === 9,
  };
  return { _: 'updateSupergroup', supergroup };
}

const main = { _: 'chatListMain' };
const archive = { _: 'chatListArchive' };

/** Fills the mirror and one workspace, always alike. */
export function fillAccount(db: Db): void {
  const random = createRandom(1);
  const maker = new ObjectMaker(random);
  // The clock is fixed to the date of the newest message, in milliseconds, so that nothing derived
  // from it differs between runs.
  const context = { ...createProjectionRepositories(db), now: 1_770_000_000_000 };
  const apply = (update: MadeObject) => projectTdlibUpdate(update, context);

  // About 120,000 updates share one transaction, which spares SQLite a commit for each.
  transaction(db, () => {
    for (let id = 1; id <= USER_COUNT; id++) apply({ _: 'updateUser', user: maker.user(id) });
    for (let number = 1; number <= CHAT_COUNT; number++) {
      const group = groupOf(number);
      // The group goes first, as TDLib also announces an object before another one refers to it.
      if (group) apply(group);
      const list = number % 10 === 6 ? archive : main;
      // Pins 8, 4008, 8008, 12008 and 16008. None of them ends in 6, so all five are in the main
      // list.
      const positions = [maker.position(list, number % 4_000 === 8)];
      apply({ _: 'updateNewChat', chat: { ...maker.chat(number), positions } });
    }
    for (let folder = 1; folder <= FOLDER_COUNT; folder++) {
      const list = { _: 'chatListFolder', chat_folder_id: folder };
      for (let index = 0; index < CHATS_PER_FOLDER; index++) {
        // Chats are drawn independently, so one can come up twice in a folder, which then holds
        // fewer than 200 different chats.
        const chat_id = chatIdOf(random.between(1, CHAT_COUNT));
        apply({ _: 'updateChatPosition', chat_id, position: maker.position(list) });
      }
    }
    fillWorkspace(db, random);
  });
}

/** Half of the members have a private chat with the viewer; 30 subgroups hold most of the chats. */
function fillWorkspace(db: Db, random: Random): void {
  // The three tables must exist already, since SQLite compiles a statement against the schema when
  // it is prepared.
  const subgroup = db.prepare(
    "INSERT INTO subgroups (id, organizationId, name, status) VALUES (?, ?, ?, 'active')",
  );
  for (let index = 0; index < 30; index++) subgroup.run(`subgroup-${index}`, workspaceId, `Team ${index}`);
  const chat = db.prepare(
    `INSERT INTO group_chats (id, organizationId, telegramChatId, subgroupId, type, status)
     VALUES (?, ?, ?, ?, ?, 'active')`,
  );
  for (let index = 0; index < WORKSPACE_CHAT_COUNT; index++) {
    const subgroupId = random.chance(0.8) ? `subgroup-${random.between(0, 29)}` : null;
    const type = random.pick(['internal', 'external', 'shared']);
    // Numbers ending in 3 make every workspace chat a channel with a supergroup's id.
    chat.run(`chat-${index}`, workspaceId, String(chatIdOf(index * 10 + 3)), subgroupId, type);
  }
  const member = db.prepare(
    `INSERT INTO memberships
       (id, organizationId, entityId, entityType, telegramUserId, role, invitationStatus, status)
     VALUES (?, ?, ?, 'organization', ?, 'member', 'accepted', 'active')`,
  );
  for (let index = 0; index < WORKSPACE_MEMBER_COUNT; index++) {
    // Gives 1, 6, 9, 14 and so on up to 39,998, without repeats; the first is the viewer. The even
    // ids up to 20,000 make 2,500 members with a private chat.
    const userId = index * 4 + 1 + (index % 2); // every second one up to 20,000 has a private chat
    member.run(`member-${index}`, workspaceId, workspaceId, String(userId));
  }
}

/**
 * The updates of a busy account: mostly people's statuses, new messages and the new positions of their chats.
 */
export function madeUpdates(random: Random, count: number): MadeObject[] {
  const maker = new ObjectMaker(random);
  const updates: MadeObject[] = [];
  const chatNumber = () => random.between(1, CHAT_COUNT);
  while (updates.length < count) {
    const number = chatNumber();
    const chat_id = chatIdOf(number);
    const position = () => maker.position(main);
    // One draw picks the kind, and each limit includes the shares before it: 0.5 passes 0.45 and
    // stays below 0.7, so it makes a message. That branch adds two updates, so messages make up
    // about 40 percent of the result, though only a quarter of the draws.
    const kind = random.fraction();
    if (kind < 0.25) {
      const status = { _: 'userStatusOnline', expires: NEWEST_MESSAGE_DATE };
      updates.push({ _: 'updateUserStatus', user_id: random.between(1, USER_COUNT), status });
    } else if (kind < 0.35) {
      updates.push({ _: 'updateUser', user: maker.user(random.between(1, USER_COUNT)) });
    } else if (kind < 0.45) {
      updates.push({ _: 'updateNewChat', chat: { ...maker.chat(number), positions: [position()] } });
    } else if (kind < 0.7) {
      const message = maker.message(chat_id);
      updates.push({ _: 'updateNewMessage', message });
      updates.push({ _: 'updateChatLastMessage', chat_id, last_message: message, positions: [position()] });
    } else if (kind < 0.85) {
      updates.push({ _: 'updateChatReadInbox', chat_id, unread_count: random.between(0, 9) });
    } else if (kind < 0.95) {
      updates.push({ _: 'updateChatPosition', chat_id, position: position() });
    } else {
      updates.push({ _: 'updateChatDraftMessage', chat_id, positions: [position()] });
    }
  }
  // A message as the last draw can overshoot by one. The cut keeps the exact count, and the list
  // may then end with a new message without the update of its chat.
  return updates.slice(0, count);
}
