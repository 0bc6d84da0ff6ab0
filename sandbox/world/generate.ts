import { addLandmarks } from './landmarks';
import {
  avatarColors,
  avatarIcons,
  chatTopics,
  districts,
  firstNames,
  invitationNotes,
  lastNames,
  subgroupNames,
  workspaceNames,
} from './names';
import { createRandom, type Random } from './random';
import { describeTelegram } from './telegram';
import type {
  AvatarDescription,
  InvitationStatus,
  ManagedChat,
  ManagedChatType,
  Person,
  QuickLink,
  SubgroupDescription,
  TelegramGroup,
  WorkspaceDescription,
  WorkspaceMember,
  WorkspaceRole,
  World,
  ZulvoAccount,
} from './types';

export interface WorldOptions {
  /** The same seed gives the same world. */
  seed?: number;
  /**
   * How many members each workspace has, invited people included; one workspace an entry. The user owns the first, is a
   * plain member of the third, is invited to the fourth, and is an administrator of all others.
   */
  workspaceSizes?: number[];
  /** The current time in the world; by default now. */
  nowMs?: number;
  /** How many chats the user's Telegram has at least, of every kind; by default what the workspaces need. */
  chats?: number;
}

const DAY_MS = 24 * 60 * 60 * 1000;
/** The workspaces grew over this time. */
const HISTORY_MS = 400 * DAY_MS;
/** Groups of the user that no workspace manages yet, for onboarding. */
const UNMANAGED_CHAT_COUNT = 24;
const CONTACT_COUNT = 30;
/** People and bots with whom the user has written; with a wished number of chats, this share of them. */
const PRIVATE_CHAT_COUNT = 42;
const PRIVATE_SHARE = 0.6;
/** The number of members in groups that only fill the chat list. */
const SMALL_GROUP = 30;
const MAX_SUBGROUP_MEMBERS = 200;
/** The size of the largest group; the real limit is far higher and would only cost memory here. */
const MAX_CHAT_MEMBERS = 800;
const MAX_BASIC_GROUP_MEMBERS = 200;

type Seat = Pick<WorkspaceMember, 'role' | 'invitation'>;
const adminSeat: Seat = { role: 'admin', invitation: 'accepted' };
/** The user's roles in the first workspaces. */
const userSeats: Seat[] = [
  { role: 'owner', invitation: 'accepted' },
  adminSeat,
  { role: 'member', invitation: 'accepted' },
  { role: 'member', invitation: 'pending' },
];

export function generateWorld(options: WorldOptions = {}): World {
  const {
    seed = 1,
    workspaceSizes = [40, 5000, 24, 16],
    nowMs = Date.now(),
    chats: wishedChats = 0,
  } = options;
  const random = createRandom(seed);
  const privateChats = Math.max(PRIVATE_CHAT_COUNT, Math.floor(wishedChats * PRIVATE_SHARE));
  const people = makePeople(random, Math.max(...workspaceSizes, CONTACT_COUNT, privateChats) + 200);
  const user = people[0]!;
  const chats: TelegramGroup[] = [];
  const builder: Builder = {
    random,
    nowMs,
    people,
    user,
    chats,
    titles: new Map(),
    nextChat: 1,
    nextSubgroup: 1,
  };
  const workspaces = workspaceSizes.map((size, index) => makeWorkspace(builder, index, size));
  for (let index = 0; index < UNMANAGED_CHAT_COUNT; index += 1) {
    makeGroup(builder, {
      title: random.pick(chatTopics),
      candidates: people,
      kind: index === 0 ? 'channel' : index % 4 === 1 ? 'basicGroup' : 'supergroup',
      // the user owns groups of every kind, and is a member of others
      creator: index % 2 === 0 || index % 8 === 1 ? user : random.pick(people),
      withUser: true,
    });
  }
  const contactIds = random.sample(people.slice(1), CONTACT_COUNT).map((person) => person.id);
  for (let index = chats.length + privateChats; index < wishedChats; index += 1) {
    const neighbours = random.between(0, people.length - SMALL_GROUP);
    makeGroup(builder, {
      title: random.pick(chatTopics),
      candidates: people.slice(neighbours, neighbours + SMALL_GROUP),
      kind: index % 5 === 0 ? 'channel' : index % 5 === 1 ? 'basicGroup' : 'supergroup',
      creator: people[neighbours]!,
      withUser: true,
    });
  }
  const telegram = describeTelegram({ seed, people, user, contactIds, chats, privateChats });
  const largeGroupSize = Math.max(0, ...workspaceSizes);
  const landmarks = addLandmarks({ seed, nowMs, people, contactIds, largeGroupSize, chats, telegram });
  return {
    seed,
    nowMs,
    userId: user.id,
    newcomerId: people[3]!.id,
    people,
    contactIds,
    chats,
    accounts: makeAccounts(people),
    workspaces,
    telegram,
    landmarks,
  };
}

/** Shared by the functions that generate the parts of the world. */
interface Builder {
  random: Random;
  nowMs: number;
  people: Person[];
  user: Person;
  chats: TelegramGroup[];
  /** How many groups have wanted each title. */
  titles: Map<string, number>;
  nextChat: number;
  nextSubgroup: number;
}

function makePeople(random: Random, count: number): Person[] {
  const people: Person[] = [];
  let id = 90_000_000;
  for (let index = 0; index < count; index += 1) {
    // Ids of eight to ten digits, some beyond 32 bits, as Telegram hands them out.
    id += random.between(1, index % 50 === 49 ? 60_000_000 : 400);
    const firstName = random.pick(firstNames);
    const lastName = random.chance(0.12) ? '' : random.pick(lastNames);
    const handle = `${firstName}${lastName}`.normalize('NFD').replace(/[^A-Za-z]/g, '');
    people.push({
      id: String(id),
      firstName,
      lastName,
      username: handle.length > 3 && random.chance(0.7) ? `${handle.toLowerCase()}_${index}` : null,
      phoneNumber: fictionalPhoneNumber(index),
    });
  }
  return people;
}

/** North American area codes, without the service codes (N11) and the reserved ones (N9X). */
const areaCodes = Array.from({ length: 799 }, (_, place) => String(201 + place)).filter(
  (code) => !/^.(11|9.)$/.test(code),
);

/** In every area code, the hundred numbers from 555-0100 are set aside for fiction. */
function fictionalPhoneNumber(index: number): string {
  const areaCode = areaCodes[Math.floor(index / 100) % areaCodes.length];
  return `+1${areaCode}55501${String(index % 100).padStart(2, '0')}`;
}

function makeAccounts(people: Person[]): ZulvoAccount[] {
  return people.slice(0, 3).map(({ id, phoneNumber }, place) => ({
    subject: `5a4dbb0e-0000-4000-8000-00000000000${place + 1}`,
    phoneNumber,
    email: place === 0 ? 'user@sandbox.zulvo.invalid' : null,
    password: `Sandbox-Pass-${place + 1}`,
    telegramUserId: place < 2 ? id : null,
  }));
}

function makeWorkspace(builder: Builder, index: number, size: number): WorkspaceDescription {
  const { random, nowMs, people, user } = builder;
  const createdAtMs = nowMs - HISTORY_MS + index * DAY_MS;
  const others = random.sample(people.slice(1), size - 1);
  const userSeat = userSeats[index] ?? adminSeat;
  const owner = userSeat.role === 'owner' ? user : others[0]!;
  const members = [owner, ...[user, ...others].filter((person) => person !== owner)].map((person, place) =>
    makeMember(builder, { person, place, owner, createdAtMs, given: person === user ? userSeat : null }),
  );
  const accepted = members.filter((member) => member.invitation === 'accepted');
  const subgroups = makeSubgroups(builder, { size, accepted, owner, createdAtMs });
  const chats = makeManagedChats(builder, { index, size, accepted, subgroups, createdAtMs, userSeat });
  return {
    id: `workspace-${index + 1}`,
    name: workspaceNames[index] ?? `Workspace ${index + 1}`,
    creatorId: owner.id,
    createdAtMs,
    avatar: makeAvatar(random),
    quickLinks: index % 2 === 0 ? makeQuickLinks() : null,
    members,
    subgroups,
    chats,
  };
}

function makeMember(
  { random, nowMs }: Builder,
  seat: { person: Person; place: number; owner: Person; createdAtMs: number; given: Seat | null },
): WorkspaceMember {
  const { person, place, owner, createdAtMs, given } = seat;
  const isOwner = place === 0;
  const role: WorkspaceRole = given?.role ?? (isOwner ? 'owner' : place % 25 === 3 ? 'admin' : 'member');
  // Not random, so that even the smallest workspace has every kind of invitation.
  const counted: InvitationStatus = place % 14 === 7 ? 'pending' : place % 40 === 30 ? 'ignored' : 'accepted';
  const invitation = given?.invitation ?? (role === 'member' ? counted : 'accepted');
  const invitedAtMs = isOwner ? createdAtMs : random.between(createdAtMs + DAY_MS, nowMs - DAY_MS);
  return {
    telegramUserId: person.id,
    role,
    invitation,
    invitedById: isOwner ? null : owner.id,
    invitedAtMs,
    invitationNote: !isOwner && random.chance(0.2) ? random.pick(invitationNotes) : null,
    joinedAtMs:
      invitation === 'accepted' ? Math.min(invitedAtMs + random.between(0, DAY_MS), nowMs - 1000) : null,
  };
}

function makeSubgroups(
  builder: Builder,
  from: { size: number; accepted: WorkspaceMember[]; owner: Person; createdAtMs: number },
): SubgroupDescription[] {
  const { random, nowMs } = builder;
  const count = Math.min(subgroupNames.length, Math.max(3, Math.round(Math.sqrt(from.size) / 2.5)));
  return subgroupNames.slice(0, count).map((name, index) => {
    const createdAtMs = random.between(from.createdAtMs + DAY_MS, nowMs - 30 * DAY_MS);
    // The last subgroup stays empty, because screens show empty ones differently.
    const people =
      index === count - 1
        ? []
        : random.sample(from.accepted, random.between(3, Math.min(MAX_SUBGROUP_MEMBERS, 4 + from.size / 10)));
    const subgroup = {
      id: `subgroup-${builder.nextSubgroup}`,
      name,
      creatorId: from.owner.id,
      createdAtMs,
      avatar: makeAvatar(random),
      members: people.map((member, place) => ({
        telegramUserId: member.telegramUserId,
        // Only plain members lead subgroups: owners and administrators have the rights anyway.
        role: place < 2 && member.role === 'member' ? ('team_lead' as const) : ('member' as const),
        joinedAtMs: random.between(Math.max(createdAtMs, member.joinedAtMs ?? 0), nowMs - 1000),
      })),
    };
    builder.nextSubgroup += 1;
    return subgroup;
  });
}

function makeManagedChats(
  builder: Builder,
  from: {
    index: number;
    size: number;
    accepted: WorkspaceMember[];
    subgroups: SubgroupDescription[];
    createdAtMs: number;
    userSeat: Seat;
  },
): ManagedChat[] {
  const { random, nowMs, people } = builder;
  const memberIds = new Set(from.accepted.map((member) => member.telegramUserId));
  const members = people.filter((person) => memberIds.has(person.id));
  const count = Math.min(80, Math.max(8, Math.round(Math.sqrt(from.size))));
  const types: ManagedChatType[] = ['external', 'external', 'internal', 'shared'];
  return Array.from({ length: count }, (_, place) => {
    const group = makeGroup(builder, {
      title: `${workspaceNames[from.index] ?? 'Workspace'} · ${chatTopics[place % chatTopics.length]}`,
      candidates: members,
      kind: place % 9 === 5 ? 'basicGroup' : 'supergroup',
      creator: place % 3 === 0 && from.userSeat.role !== 'member' ? builder.user : random.pick(members),
      withUser: place % 7 !== 6 && from.userSeat.invitation === 'accepted',
    });
    const subgroup = random.chance(0.7) ? random.pick(from.subgroups) : null;
    const onboardedById = random.pick(from.accepted).telegramUserId;
    return {
      id: `chat-${builder.nextChat++}`,
      telegramChatId: group.id,
      onboardedById,
      onboardedAtMs: random.between(Math.max(group.createdAtMs, from.createdAtMs + DAY_MS), nowMs - DAY_MS),
      type: random.pick(types),
      subgroupId: subgroup?.id ?? null,
      subgroupAddedById: subgroup ? onboardedById : null,
    };
  });
}

function makeGroup(
  builder: Builder,
  wish: {
    title: string;
    candidates: Person[];
    kind: TelegramGroup['kind'];
    creator: Person;
    withUser: boolean;
  },
): TelegramGroup {
  const { random, nowMs, user, chats } = builder;
  const number = 1_500_000_000 + chats.length * 7_919;
  const size = random.between(4, Math.min(MAX_CHAT_MEMBERS, Math.max(8, wish.candidates.length)));
  const creator = wish.withUser || wish.creator !== user ? wish.creator : wish.candidates.at(-1)!;
  // with room for the creator and the user
  const room = wish.kind === 'basicGroup' ? MAX_BASIC_GROUP_MEMBERS - 2 : size;
  const memberIds = new Set(
    random
      .sample(wish.candidates, size)
      .slice(0, room)
      .map((person) => person.id),
  );
  const title = distinctTitle(builder, wish.title);
  memberIds.add(creator.id);
  if (wish.withUser) memberIds.add(user.id);
  else memberIds.delete(user.id);
  const group: TelegramGroup = {
    id: wish.kind === 'basicGroup' ? `-${number}` : `-100${number}`,
    kind: wish.kind,
    groupId: String(number),
    title,
    description: random.chance(0.5) ? `Everything about ${title}.` : '',
    createdAtMs: random.between(nowMs - 2 * HISTORY_MS, nowMs - 40 * DAY_MS),
    creatorId: creator.id,
    adminIds: random
      .sample([...memberIds], 3)
      .filter((id) => id !== creator.id)
      .concat(wish.withUser && creator !== user && random.chance(0.5) ? [user.id] : [])
      .filter((id, place, ids) => ids.indexOf(id) === place),
    memberIds: [...memberIds],
  };
  chats.push(group);
  return group;
}

/** "Running", then "Running North", and when the districts are used up, "Running North 2". */
function distinctTitle({ titles }: Builder, wished: string): string {
  const earlier = titles.get(wished) ?? 0;
  titles.set(wished, earlier + 1);
  if (earlier === 0) return wished;
  const round = Math.ceil(earlier / districts.length);
  return `${wished} ${districts[(earlier - 1) % districts.length]}${round > 1 ? ` ${round}` : ''}`;
}

function makeAvatar(random: Random): AvatarDescription {
  return {
    type: random.chance(0.5) ? 'initials' : 'icon',
    color: random.pick(avatarColors),
    icon: random.pick(avatarIcons),
  };
}

function makeQuickLinks(): QuickLink[] {
  return [
    {
      id: 'link-1',
      displayText: 'Handbook',
      url: 'https://handbook.sandbox.invalid/start',
      description: 'How we work together',
      iconType: 'emoji',
      iconValue: '📘',
    },
    {
      id: 'link-2',
      displayText: 'Calendar',
      url: 'https://calendar.sandbox.invalid/',
      description: null,
      iconType: 'favicon',
      iconValue: null,
    },
  ];
}
