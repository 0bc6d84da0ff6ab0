/**
 * The world that the sandbox's Telegram and backend share: the people on Telegram, their
 * group chats, the Zulvo accounts and the workspaces. Plain data, always the same for the
 * same options, so that both sides are consistent.
 *
 * Telegram ids are decimal strings, as everywhere outside Telegram's own objects. Times are milliseconds.
 */
export interface World {
  seed: number;
  /** The current time in the world: everything described here happened before it. */
  nowMs: number;
  /** Telegram id of the program's user. */
  userId: string;
  /** Somebody with Telegram and without a Zulvo account, like most people here. */
  newcomerId: string;
  people: Person[];
  /** Telegram ids of the people in that person's Telegram contacts. */
  contactIds: string[];
  /** Every group and channel, whether or not a workspace manages it. */
  chats: TelegramGroup[];
  /** The user's, another person's, and one whose owner has not linked it to Telegram yet. */
  accounts: ZulvoAccount[];
  workspaces: WorkspaceDescription[];
  telegram: TelegramStory;
  landmarks: Landmarks;
}

/** The ids of chats and people that every world has, each for one test case. */
export interface Landmarks {
  /** The user's own group with a message, entity, button, link preview and logged event of every kind. */
  showcase: string;
  /** A group in slow mode, where the user is a plain member. */
  slowModeGroup: string;
  /** A channel that the user only reads. */
  readOnlyChannel: string;
  /** A group where the user is an administrator who may only invite, pin and delete. */
  fewRightsGroup: string;
  /** The user's own group with as many members as the largest workspace. */
  largeGroup: string;
  /** A bot with commands, inline buttons and a reply keyboard. */
  keyboardBot: string;
  /** A bot that the user has never written to. */
  unstartedBot: string;
  /** Private chats in which the user has left a draft. */
  draftChats: string[];
  blockedPeople: string[];
}

/** What only Telegram knows of the world. Chat ids are the user's: a private chat has the person's. */
export interface TelegramStory {
  /** The two-step verification of the user's account; null without one. */
  password: { text: string; hint: string } | null;
  /** People and bots with whom the user has written, the user included: that chat holds the saved messages. */
  privateChatIds: string[];
  bots: Bot[];
  folders: ChatFolder[];
  archivedChatIds: string[];
  /** From the top of the main list downwards. */
  pinnedChatIds: string[];
  mutedChatIds: string[];
  /** Groups and channels that everybody can find. */
  publicNames: { chatId: string; username: string }[];
  /** Supergroups whose messages are sorted into topics. */
  forums: { chatId: string; topics: string[] }[];
  /** Supergroups that began as basic groups, with the id of that group. */
  upgradedGroups: { chatId: string; basicGroupId: string }[];
  /** Channels with the group in which their posts are discussed. */
  discussions: { channelId: string; groupId: string }[];
  slowModes: { chatId: string; seconds: number }[];
  /** What the user has typed and not sent. */
  drafts: { chatId: string; text: string }[];
  /** People whose privacy settings prevent adding them to groups. */
  reluctantIds: string[];
}

export interface Bot {
  id: string;
  name: string;
  username: string;
  /** Without the leading slash. */
  commands: { command: string; description: string }[];
  /** An inline bot's placeholder, shown after its name until a query is typed; null for other bots. */
  inlinePlaceholder: string | null;
  /** Whether it answers with buttons and keyboards. */
  hasKeyboards: boolean;
  /** The groups that it is in, besides their people. */
  groupChatIds: string[];
}

export interface ChatFolder {
  id: number;
  name: string;
  icon: string;
  chatIds: string[];
  /** The kinds of chats that it includes completely. */
  kinds: ('contacts' | 'nonContacts' | 'groups' | 'channels' | 'bots')[];
}

export interface Person {
  /** Telegram user id; the private chat with the person has the same id. */
  id: string;
  firstName: string;
  /** May be empty. */
  lastName: string;
  username: string | null;
  /** In international form, with the leading plus sign. */
  phoneNumber: string;
}

export interface TelegramGroup {
  /** Telegram chat id: negative, with the prefix -100 for supergroups and channels. */
  id: string;
  kind: 'supergroup' | 'basicGroup' | 'channel';
  /** Telegram's id of the supergroup or basic group behind the chat. */
  groupId: string;
  title: string;
  description: string;
  createdAtMs: number;
  creatorId: string;
  adminIds: string[];
  /** Everybody in the chat, the creator and the administrators included. */
  memberIds: string[];
}

export interface ZulvoAccount {
  /** The identity provider's id of the account. */
  subject: string;
  /** The name under which it signs in; null for an account that was made with an e-mail address. */
  phoneNumber: string | null;
  /** The e-mail address for recovering a forgotten password; null without one. */
  email: string | null;
  password: string;
  /** The Telegram account that it is linked to, or null. */
  telegramUserId: string | null;
}

export type WorkspaceRole = 'owner' | 'admin' | 'member';
export type SubgroupRole = 'team_lead' | 'member';
export type InvitationStatus = 'accepted' | 'pending' | 'ignored';
export type ManagedChatType = 'external' | 'internal' | 'shared';

export interface WorkspaceDescription {
  id: string;
  name: string;
  creatorId: string;
  createdAtMs: number;
  avatar: AvatarDescription;
  /** Null until they are set for the first time. */
  quickLinks: QuickLink[] | null;
  /** One entry for each person, including the owner. */
  members: WorkspaceMember[];
  subgroups: SubgroupDescription[];
  chats: ManagedChat[];
}

export interface AvatarDescription {
  type: 'initials' | 'icon';
  color: string;
  icon: string;
}

export interface QuickLink {
  id: string;
  displayText: string;
  url: string;
  description: string | null;
  iconType: string | null;
  iconValue: string | null;
}

export interface WorkspaceMember {
  telegramUserId: string;
  role: WorkspaceRole;
  invitation: InvitationStatus;
  /** Null for the person who made the workspace. */
  invitedById: string | null;
  invitedAtMs: number;
  invitationNote: string | null;
  /** Null until the invitation is accepted. */
  joinedAtMs: number | null;
}

export interface SubgroupDescription {
  id: string;
  name: string;
  creatorId: string;
  createdAtMs: number;
  avatar: AvatarDescription;
  members: { telegramUserId: string; role: SubgroupRole; joinedAtMs: number }[];
}

export interface ManagedChat {
  /** The workspace's own id of the chat. */
  id: string;
  /** Names one of the world's `chats`. */
  telegramChatId: string;
  onboardedById: string;
  onboardedAtMs: number;
  type: ManagedChatType;
  subgroupId: string | null;
  /** Who put it into its subgroup; null without one. */
  subgroupAddedById: string | null;
}
