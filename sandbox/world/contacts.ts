import { firstNames, lastNames } from './names';
import { createRandom, type Random } from './random';
import type { Person, WorkspaceDescription, World } from './types';

export type LabelType = 'company' | 'position';
export type Visibility = 'workspace' | 'limited' | 'private';

/** The initial contact directory of one workspace. */
export interface DirectoryDescription {
  labels: { id: string; type: LabelType; name: string; isArchived: boolean }[];
  contacts: ContactDescription[];
}

export interface ContactDescription {
  /** One of the world's people, or somebody whom only colleagues know. */
  person: Omit<Person, 'phoneNumber'>;
  isAccountDeleted: boolean;
  createdAtMs: number;
  visibility: Visibility;
  ownerId: string;
  /** Besides the owner: the members who have also imported the person, and those who were given access. */
  importerIds: string[];
  grantedIds: string[];
  /** Those among them whom the person has blocked. */
  blockedIds: string[];
  labelIds: Record<LabelType, string[]>;
  subgroupId: string | null;
  notes: { authorId: string; body: string; isShared: boolean; createdAtMs: number }[];
}

const MIN_CONTACTS = 48;
const CONTACTS_PER_MEMBER = 0.6;
/** Above the ids of the world's people. */
const FIRST_STRANGER_ID = 8_100_000_000;
/** Every third of the user's Telegram contacts is in the directory; the others can be imported. */
const KNOWN_EVERY = 3;

const labelNames: Record<LabelType, string[]> = {
  company: `Harbour Authority|Northwind Logistics|Café Étoile|Open Gardens Trust|City Library|Müller & Söhne|
    Riverside Print|Blue Kite Studio|The Evening Courier|Old Mill Brewery`.split(/\|\s*/),
  position: 'Founder|Volunteer|Editor|Treasurer|Photographer|Event manager|Sponsor|Translator|Intern'.split(
    '|',
  ),
};

const noteBodies = [
  'Met at the spring fair. Happy to host a workshop.',
  'Prefers a message to a call, and answers in the evening.',
  'Can lend a van at weekends 🚐',
  'Introduced us to the printers. We owe them a thank-you.',
  'Asked to be left out of the newsletter.',
  'Follow up about the sponsorship after the summer: the budget is decided in September, and they want to see the numbers of the last two festivals first.',
  'Speaks Portuguese, Spanish and a little German.',
];

/** Always the same for the same world; its own random numbers keep the rest of the world as it is. */
export function describeContacts(
  world: World,
  workspace: WorkspaceDescription,
  count = Math.max(MIN_CONTACTS, Math.round(workspace.members.length * CONTACTS_PER_MEMBER)),
): DirectoryDescription {
  const random = createRandom(world.seed ^ (0xc0a7 + world.workspaces.indexOf(workspace)));
  const labels = (['company', 'position'] as const).flatMap((type) =>
    labelNames[type].map((name, place, names) => ({
      id: `${type}-${place + 1}`,
      type,
      name,
      isArchived: place === names.length - 1,
    })),
  );
  const labelIdsOf = (type: LabelType) => {
    const ids = labels.filter((label) => label.type === type).map(({ id }) => id);
    return random.sample(ids, random.pick([0, 1, 1, 1, 2, 3]));
  };
  const colleagueIds = workspace.members
    .filter(({ invitation, telegramUserId }) => invitation === 'accepted' && telegramUserId !== world.userId)
    .map(({ telegramUserId }) => telegramUserId);
  const somebody = (userShare: number) =>
    colleagueIds.length === 0 || random.chance(userShare) ? world.userId : random.pick(colleagueIds);
  const before = (sinceMs: number) => random.between(sinceMs, world.nowMs - 1000);

  const contacts = peopleOf(world, workspace, count, random).map((person, place): ContactDescription => {
    // Not random, so that the smallest directory has every case.
    const visibility = place % 8 === 3 ? 'private' : place % 4 === 1 ? 'limited' : 'workspace';
    const ownerId = somebody(place % 3 === 0 ? 1 : 0);
    const otherCount = { private: 0, limited: random.between(1, 4), workspace: random.between(0, 2) }[
      visibility
    ];
    const otherIds = [...new Set(Array.from({ length: otherCount }, () => somebody(0.25)))].filter(
      (id) => id !== ownerId,
    );
    const importerIds = otherIds.filter(() => visibility === 'workspace' || random.chance(0.3));
    const authorIds = [ownerId, ...otherIds, ...(visibility === 'workspace' ? [world.userId] : [])];
    const createdAtMs = before(workspace.createdAtMs);
    return {
      person,
      isAccountDeleted: place % 40 === 38,
      createdAtMs,
      visibility,
      ownerId,
      importerIds,
      grantedIds: otherIds.filter((id) => !importerIds.includes(id)),
      blockedIds: place % 30 === 24 ? [ownerId] : [],
      labelIds: { company: labelIdsOf('company'), position: labelIdsOf('position') },
      subgroupId:
        workspace.subgroups.length > 0 && random.chance(0.55) ? random.pick(workspace.subgroups).id : null,
      notes: random.sample(noteBodies, random.pick([0, 0, 1, 2, 4])).map((body) => ({
        authorId: random.pick(authorIds),
        body,
        isShared: random.chance(0.65),
        createdAtMs: before(createdAtMs),
      })),
    };
  });
  return { labels, contacts };
}

/** First some whom the user knows, then others from the world, then as many strangers as necessary. */
function peopleOf(world: World, workspace: WorkspaceDescription, count: number, random: Random) {
  const memberIds = new Set(workspace.members.map(({ telegramUserId }) => telegramUserId));
  const knownIds = new Set([...world.contactIds, ...world.telegram.privateChatIds]);
  const outsiders = world.people.filter(({ id }) => !memberIds.has(id));
  const people: ContactDescription['person'][] = [
    ...outsiders.filter(({ id }) => knownIds.has(id)).filter((_, place) => place % KNOWN_EVERY === 0),
    ...outsiders.filter(({ id }) => !knownIds.has(id)),
  ].slice(0, count);
  while (people.length < count) {
    people.push({
      id: String(FIRST_STRANGER_ID + people.length),
      firstName: random.pick(firstNames),
      lastName: random.pick(lastNames),
      username: random.chance(0.6) ? `neighbour_${people.length}` : null,
    });
  }
  return people;
}
