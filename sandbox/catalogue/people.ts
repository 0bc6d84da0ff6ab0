/*
 * Supplies ten sample people with fixed ids, longer lists derived from them, and a lookup on
 * `window` that answers from the ten.
 */
import type { AvatarUser } from '../../src/frontend/foundation/avatars';

/** People that the specimens show. */
export interface Person {
  id: number;
  name: string;
  detail: string;
  user: AvatarUser;
}

/**
 * The first word becomes the first name and the rest the last name: "Marta Okafor 11" gives
 * "Marta" and "Okafor 11".
 */
function describe(id: number, name: string, detail: string): Person {
  const [first_name, ...rest] = name.split(' ');
  return { id, name, detail, user: { id, first_name, last_name: rest.join(' ') } };
}

export const people: readonly Person[] = (
  [
    ['Marta Okafor', 'Community lead, Lagos'],
    ['Élodie Durand', 'Last seen recently'],
    ['Дмитрий Соколов', 'Online'],
    ['Jun Watanabe', 'Last seen 3 hours ago'],
    ['Ana-Sofía Ribeiro', 'Last seen yesterday'],
    ['Tomasz Wiśniewski', 'Online'],
    ['Νίκος Παπαδάκης', 'Last seen within a week'],
    ['Priya Raman', 'Last seen 20 minutes ago'],
    ['Harbour Bot', 'Has a rather long description that does not fit into one line of a narrow column'],
    ['Lukas Brandt', 'Last seen within a month'],
  ] as const
).map(([name, detail], index) => describe(4_100_000 + index * 7919, name, detail));

/** As many people as a large list holds. */
export function manyPeople(count: number): Person[] {
  // The ten repeat with a number added, so index 10 is "Marta Okafor 11" with id 4100010. The base
  // ids lie 7919 apart, so adding the index keeps ids distinct for up to 7920 people.
  return Array.from({ length: count }, (_, index) => {
    const { id, name, detail } = people[index % people.length]!;
    return describe(id + index, `${name} ${index + 1}`, detail);
  });
}

/** Answers the page's requests for people, so that avatars with only an id can be shown. */
export function installPeople(): void {
  // Knows just the ten in `people` and answers null for other ids. `Number` lets an id that
  // arrives as text match too.
  const getUser = async ({ userId }: { userId: number }) =>
    people.find(({ id }) => id === Number(userId))?.user ?? null;
  Object.assign(window, { zulvo: { chats: { lookup: { getUser } } } });
}
