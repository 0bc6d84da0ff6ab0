/*
 * Keeps the groups and channels of the world as one account sees them: their settings, members,
 * invite links and event logs. Groups builds a Group from each story, then applies the world's
 * extra settings, adds the basic groups that came before upgraded supergroups, and links
 * discussions. A Group answers from its story as long as it can and builds its full member map on
 * first need; from then on that map decides who belongs. Status changes go through setStatus, and
 * the Td objects are made anew from the current state whenever they are asked for.
 */
import type { TelegramGroup } from '../../world/types';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { WorldIndex } from '../world-index';
import { usernamesOf } from './people';
import {
  basicGroupRights,
  creator,
  fewRights,
  hasRight,
  isInside,
  left,
  member,
  type Right,
  usualRights,
} from './rights';
import { aspect, traitsOf } from './traits';

export const MAX_BASIC_GROUP_MEMBERS = 200;

export interface Member {
  /**
   * The entry stays when somebody leaves or is banned; only this status changes. Being in the map
   * therefore does not mean being inside.
   */
  status: Td.ChatMemberStatus;
  /**
   * 0 when nobody invited the person, as for the creator.
   */
  inviterId: number;
  /** In seconds, as all of Telegram's dates. */
  joinedDate: number;
  tag: string;
}

/** The switches of a supergroup or channel, as Telegram's object names them. */
export type GroupSwitches = Pick<
  Td.supergroup,
  | 'usernames'
  | 'sign_messages'
  | 'join_to_send_messages'
  | 'join_by_request'
  | 'is_forum'
  | 'has_forum_tabs'
  | 'has_linked_chat'
>;

/** One group or channel, with the people in it. */
export class Group {
  /**
   * `usernames` is missing until a public name is set, and isPublic reads that as private. The
   * reference is fixed, but the fields are changed from outside.
   */
  readonly switches: GroupSwitches = {
    sign_messages: false,
    join_to_send_messages: false,
    join_by_request: false,
    is_forum: false,
    has_forum_tabs: false,
    has_linked_chat: false,
  };
  title: string;
  description: string;
  /**
   * In seconds; 0 means that slow mode is off.
   */
  slowModeDelay = 0;
  /** The initial rights of its administrators. */
  administratorRights = usualRights;
  isAllHistoryAvailable = true;
  /**
   * The id of the other chat, not of its group; 0 for none. Both sides must point at each other.
   */
  linkedChatId = 0;
  /** The names of the forum's initial topics; the first is the general one. */
  topicStories: string[] = [];
  /** The id of the basic group from which a supergroup was upgraded; 0 for none. */
  upgradedFromId = 0;
  /** The id of the supergroup to which a basic group was upgraded; 0 for none. */
  upgradedToId = 0;
  /** The administrators' actions, oldest first. */
  readonly events: Td.chatEvent[] = [];
  /** The links of every administrator, revoked ones included. */
  readonly inviteLinks: Td.chatInviteLink[] = [];
  /**
   * Null until something needs individual members. Once built, it replaces the story as the truth
   * about membership, because setStatus writes only here.
   */
  private everybody: Map<number, Member> | null = null;
  /**
   * The viewer's first status, remembered so that the chat list need not build the member map. It
   * is no longer read once that map exists.
   */
  private viewerStatus: Td.ChatMemberStatus | null = null;

  constructor(
    private readonly story: TelegramGroup,
    private readonly seed: number,
    private readonly viewerId: number,
    /** False for a group that was created after the start of the sandbox. */
    readonly hasPast = true,
  ) {
    this.title = story.title;
    this.description = story.description;
  }

  /** Telegram's id of the supergroup or basic group; its chat has another. */
  get id(): number {
    return Number(this.story.groupId);
  }

  get chatId(): number {
    return Number(this.story.id);
  }

  get kind(): TelegramGroup['kind'] {
    return this.story.kind;
  }

  /** Whether everybody can find it by its name. */
  get isPublic(): boolean {
    return (this.switches.usernames?.active_usernames.length ?? 0) > 0;
  }

  get createdDate(): number {
    return Math.floor(this.story.createdAtMs / 1000);
  }

  get creatorId(): number {
    return Number(this.story.creatorId);
  }

  /** Everybody with a status here, the banned included. */
  get members(): Map<number, Member> {
    // Built once and then handed out as the same map, so that later changes of status are kept.
    this.everybody ??= this.makeMembers();
    return this.everybody;
  }

  /** The first of its people, who write most of its messages. */
  writerIds(count?: number): number[] {
    // Without a count, slice returns the whole list. It reads the story and not the member map, so
    // people who joined later are missing and those who left are still named.
    return this.story.memberIds.slice(0, count).map(Number);
  }

  isMember(userId: number): boolean {
    // The viewer goes through `status`, which avoids building the member map and takes an upgrade
    // into account. Asking about anybody else builds the map.
    return userId === this.viewerId ? isInside(this.status) : isInside(this.statusOf(userId));
  }

  get memberCount(): number {
    // Until the map exists nobody can have left or been banned, so the length of the story's list
    // is the answer and the map need not be built for it.
    if (!this.everybody) return this.story.memberIds.length;
    return this.membersInside().length;
  }

  membersInside(): [id: number, member: Member][] {
    return [...this.members].filter(([, { status }]) => isInside(status));
  }

  /** The viewer's status; cheap, because the chat list reads it for every group. */
  get status(): Td.ChatMemberStatus {
    // Comes first because an upgrade closes the old basic group to the viewer, whatever the member
    // map still says.
    if (this.upgradedToId !== 0) return { _: 'chatMemberStatusBanned', banned_until_date: 0 };
    if (this.everybody) return this.statusOf(this.viewerId);
    // The story holds its ids as strings, hence the conversion. Somebody who is not listed gets
    // `left`, which is cached as well.
    this.viewerStatus ??= this.story.memberIds.includes(String(this.viewerId))
      ? this.firstStatus(String(this.viewerId))
      : left;
    return this.viewerStatus;
  }

  statusOf(userId: number): Td.ChatMemberStatus {
    return this.members.get(userId)?.status ?? left;
  }

  /** Throws the library's error when the viewer lacks the right. */
  requireRight(right: Right, refusal: string): void {
    if (!hasRight(this.status, right)) throw invalid(refusal);
  }

  /**
   * For a known person only the status changes: the inviter, the joining date and the tag stay,
   * and `date` and `inviterId` are ignored. A new person gets a full entry. Reading `members`
   * first builds the map, so the change cannot be lost to a later build.
   */
  setStatus(userId: number, status: Td.ChatMemberStatus, date: number, inviterId = 0): void {
    const known = this.members.get(userId);
    // Administrators of a basic group all have the same rights, so the rights passed in are
    // replaced. firstStatus follows the same rule.
    const isFixed = this.kind === 'basicGroup' && status._ === 'chatMemberStatusAdministrator';
    const given = isFixed ? { ...status, rights: basicGroupRights } : status;
    if (known) known.status = given;
    else this.members.set(userId, { status: given, inviterId, joinedDate: date, tag: '' });
  }

  /** Adds an entry to the event log that administrators can read. */
  log(userId: number, date: number, action: Td.ChatEventAction): void {
    // The position in the log follows the group's id: the third event of group 1900000001 gets
    // 1900000001003. Entries must stay in the list, because its length numbers the next one.
    const id = String(this.id * 1000 + this.events.length + 1);
    this.events.push({
      _: 'chatEvent',
      id,
      date,
      member_id: { _: 'messageSenderUser', user_id: userId },
      action,
    });
  }

  /** The administrator's permanent link; undefined for people who may not invite by link. */
  primaryLink(userId: number): Td.chatInviteLink | undefined {
    if (!hasRight(this.statusOf(userId), 'can_invite_users')) return undefined;
    // Revoked links are passed over, so after a revocation the next request makes a new primary
    // link.
    const existing = this.inviteLinks.find(
      (it) => it.is_primary && !it.is_revoked && it.creator_user_id === userId,
    );
    // The link is made on first request but bears the group's date of creation, as if it had
    // existed from the start.
    return existing ?? this.addLink({ creator_user_id: userId, is_primary: true, date: this.createdDate });
  }

  addLink(link: Partial<Td.chatInviteLink>): Td.chatInviteLink {
    // The address is made from the group's id and the number of links so far, written in base 36
    // and filled up to 16 characters. Revoked links have to remain in the list, as removing one
    // would give its number out again. Fields of the given link override the defaults.
    const made: Td.chatInviteLink = {
      _: 'chatInviteLink',
      invite_link: `https://t.me/+${(this.id * 97 + this.inviteLinks.length).toString(36).padStart(16, 'Zx')}`,
      name: '',
      creator_user_id: 0,
      date: 0,
      edit_date: 0,
      expiration_date: 0,
      member_limit: 0,
      member_count: 0,
      expired_member_count: 0,
      pending_join_request_count: 0,
      creates_join_request: false,
      is_primary: false,
      is_revoked: false,
      ...link,
    };
    // The list and the caller share this object, so a later change to the returned link also shows
    // in the list.
    this.inviteLinks.push(made);
    return made;
  }

  basicGroup(): Td.basicGroup {
    return {
      _: 'basicGroup',
      id: this.id,
      member_count: this.memberCount,
      status: this.status,
      is_active: this.upgradedToId === 0,
      upgraded_to_supergroup_id: this.upgradedToId,
    };
  }

  supergroup(): Td.supergroup {
    return {
      _: 'supergroup',
      id: this.id,
      ...this.switches,
      date: this.createdDate,
      status: this.status,
      member_count: this.memberCount,
      boost_level: 0,
      has_automatic_translation: false,
      has_location: false,
      show_message_sender: this.switches.sign_messages,
      is_slow_mode_enabled: this.slowModeDelay > 0,
      is_channel: this.kind === 'channel',
      is_broadcast_group: false,
      is_direct_messages_group: false,
      is_administered_direct_messages_group: false,
      has_direct_messages_group: false,
      paid_message_star_count: 0,
    };
  }

  private makeMembers(): Map<number, Member> {
    // One run of draws serves all members in the order of the story, so inserting a person changes
    // the dates and tags of those who follow. Everybody joins within 30 days of the creation, and
    // about 4 in 100 members of a supergroup get a tag; in other kinds no tag is drawn.
    const traits = traitsOf(this.seed, this.id, aspect.group);
    return new Map(
      this.story.memberIds.map((id) => [
        Number(id),
        {
          status: this.firstStatus(id),
          inviterId: id === this.story.creatorId ? 0 : this.creatorId,
          joinedDate: this.createdDate + traits.between(0, 30 * 24 * 3600),
          tag: this.kind === 'supergroup' && traits.chance(0.04) ? traits.pick(tags) : '',
        },
      ]),
    );
  }

  private firstStatus(id: string): Td.ChatMemberStatus {
    // Checked before the administrators, so a creator who is also listed among them remains the
    // creator.
    if (id === this.story.creatorId) return creator;
    if (!this.story.adminIds.includes(id)) return member;
    // Only the owner may edit the others, so can_be_edited is true just when the viewer created
    // the group. The rights are read at this moment; changing administratorRights later does not
    // touch statuses already made.
    return {
      _: 'chatMemberStatusAdministrator',
      can_be_edited: this.story.creatorId === String(this.viewerId),
      rights: this.kind === 'basicGroup' ? basicGroupRights : this.administratorRights,
    };
  }
}

const tags = ['Host', 'Driver', 'Cook', 'Translator'];

/** The groups and channels of the world, as one account sees them. */
export class Groups {
  /** Ids of new groups lie above those of the world. */
  private lastId = 1_900_000_000;
  private readonly byChat = new Map<number, Group>();
  /**
   * Holds channels too, since both kinds are described by the same Td.supergroup. Basic groups
   * have a map of their own, because lookups by group id are made per type.
   */
  private readonly bySupergroup = new Map<number, Group>();
  private readonly byBasicGroup = new Map<number, Group>();

  constructor(
    index: WorldIndex,
    private readonly viewerId: number,
  ) {
    const { seed, chats, telegram, landmarks } = index.world;
    // The bots are gathered per chat first, because a Group takes its members from the story it is
    // built with. A chat named by several bots collects them all.
    const botIds = new Map([[landmarks.showcase, [landmarks.keyboardBot]]]);
    for (const { id, groupChatIds } of telegram.bots) {
      for (const chatId of groupChatIds) botIds.set(chatId, [...(botIds.get(chatId) ?? []), id]);
    }
    for (const story of chats) {
      const memberIds = [...story.memberIds, ...(botIds.get(story.id) ?? [])];
      this.add(new Group({ ...story, memberIds }, seed, viewerId));
    }
    for (const { chatId, username } of telegram.publicNames) {
      // The non-null assertions here and below rely on the world naming only chats that it
      // contains; an unknown id would stop the construction with a TypeError.
      this.ofChat(Number(chatId))!.switches.usernames = usernamesOf(username);
    }
    for (const { chatId, seconds } of telegram.slowModes)
      this.ofChat(Number(chatId))!.slowModeDelay = seconds;
    // Has to happen before anything reads this group's members, whose administrators would
    // otherwise already have the usual rights.
    this.ofChat(Number(landmarks.fewRightsGroup))!.administratorRights = fewRights;
    for (const { chatId, topics } of telegram.forums) {
      const forum = this.ofChat(Number(chatId))!;
      forum.switches.is_forum = true;
      forum.topicStories = topics;
    }
    for (const { chatId, basicGroupId } of telegram.upgradedGroups) {
      const supergroup = this.ofChat(Number(chatId))!;
      const story = { ...index.groups.get(Number(chatId))!, id: `-${basicGroupId}`, groupId: basicGroupId };
      // The creator is put first and the Set drops the second mention, so cutting the list to the
      // limit can never remove the creator.
      const memberIds = [...new Set([story.creatorId, ...story.memberIds])].slice(0, MAX_BASIC_GROUP_MEMBERS);
      const before = new Group({ ...story, memberIds, kind: 'basicGroup' }, seed, viewerId);
      // Each side stores the other's group id, not the chat id. This is also what makes the old
      // group inactive.
      before.upgradedToId = supergroup.id;
      supergroup.upgradedFromId = before.id;
      this.add(before);
    }
    for (const { channelId, groupId } of telegram.discussions) {
      const [channel, group] = [this.ofChat(Number(channelId))!, this.ofChat(Number(groupId))!];
      channel.linkedChatId = group.chatId;
      group.linkedChatId = channel.chatId;
      for (const side of [channel, group]) side.switches.has_linked_chat = true;
    }
  }

  /** Creates a new group. */
  found(wish: {
    kind: Group['kind'];
    title: string;
    creatorId: number;
    memberIds: number[];
    nowMs: number;
  }): Group {
    const { kind, title, creatorId, memberIds, nowMs } = wish;
    // Raised before use, so the first new group gets 1900000001.
    this.lastId += 1;
    const groupId = String(this.lastId);
    // The prefix of the chat id depends on the kind: with group id 1900000001, a basic group has
    // chat -1900000001, and a supergroup or channel has chat -1001900000001. The creator leads the
    // member list and appears once, even if the wish names them again.
    const story: TelegramGroup = {
      id: kind === 'basicGroup' ? `-${groupId}` : `-100${groupId}`,
      kind,
      groupId,
      title,
      description: '',
      createdAtMs: nowMs,
      creatorId: String(creatorId),
      adminIds: [],
      memberIds: [...new Set([creatorId, ...memberIds])].map(String),
    };
    const group = new Group(story, 0, this.viewerId, false);
    this.add(group);
    return group;
  }

  add(group: Group): void {
    this.byChat.set(group.chatId, group);
    // Both maps must be filled together, or a group would be found by its chat but not by its own
    // id. A group with a known id replaces the earlier one.
    (group.kind === 'basicGroup' ? this.byBasicGroup : this.bySupergroup).set(group.id, group);
  }

  all(): Iterable<Group> {
    return this.byChat.values();
  }

  ofChat(chatId: number): Group | undefined {
    return this.byChat.get(chatId);
  }

  findSupergroup(id: number): Group | undefined {
    return this.bySupergroup.get(id);
  }

  findBasicGroup(id: number): Group | undefined {
    return this.byBasicGroup.get(id);
  }

  supergroup(id: number | undefined): Group {
    // A missing id is looked up as 0, which ends in the same refusal as an unknown one. Use
    // findSupergroup where absence is not an error.
    const group = this.findSupergroup(id ?? 0);
    if (!group) throw invalid('Supergroup not found');
    return group;
  }

  basicGroup(id: number | undefined): Group {
    const group = this.findBasicGroup(id ?? 0);
    if (!group) throw invalid('Group not found');
    return group;
  }
}

export function groupUpdate(group: Group): Td.updateBasicGroup | Td.updateSupergroup {
  // Channels take the second path, as they are supergroups to Telegram.
  if (group.kind === 'basicGroup') return { _: 'updateBasicGroup', basic_group: group.basicGroup() };
  return { _: 'updateSupergroup', supergroup: group.supergroup() };
}
